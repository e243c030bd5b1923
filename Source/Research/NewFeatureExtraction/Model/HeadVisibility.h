#pragma once

#include "Research/NewFeatureExtraction/Model/PoseCandidate.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"

// Whether the head can be seen, kept from frame to frame. The head tracker says when it is lost; only a head that is
// detected anew above the torso takes that back.
struct HeadVisibility {
  bool cutByTop = false;      // it lies at the upper edge of the picture
  bool lostAfterCut = false;  // the tracker lost it while it was cut
  bool lost = false;          // the tracker lost it, and it was not detected since

  // To be called before a frame's candidates are made, with the pose of the frame before.
  void CheckHeadAboveTopEdge(const TrackerFrame& frame, const SkeletonPose& pose);
  // To be called with the frame's chosen pose.
  void CheckHeadReacquired(const PoseCandidate& chosen, const BodyParameters& body);
};
