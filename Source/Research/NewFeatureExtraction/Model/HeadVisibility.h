#pragma once

#include "Research/NewFeatureExtraction/Model/PoseCandidate.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"

// Whether the head can be seen, kept from frame to frame. The head tracker says when it is lost; only a head that is
// detected anew above the torso takes that back.
struct HeadVisibility {
  bool cutByTop = false;      // at the upper edge of the picture
  bool lostAfterCut = false;  // while it was cut
  bool lost = false;          // since it was last detected

  // Before a frame's candidates are made, with the pose of the frame before.
  void CheckHeadAboveTopEdge(const TrackerFrame& frame, const SkeletonPose& pose);
  // With the frame's chosen pose.
  void CheckHeadReacquired(const PoseCandidate& chosen, const BodyParameters& body);
};
