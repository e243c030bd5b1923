#pragma once

#include <vector>

#include "Research/NewFeatureExtraction/Model/HandFilterResult.h"
#include "Research/NewFeatureExtraction/Model/SkeletonInterface.h"
#include "Research/NewFeatureExtraction/Model/TorsoDetection.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "Research/NewFeatureExtraction/Settings/ResolutionSettings.h"

// Finds a rough torso in every frame afresh, after the hand filter. A user without pixels leaves the last position,
// mask and box.
class TorsoDetector {
public:
  explicit TorsoDetector(const ResolutionSettings& resolutions) : m_nResolution(resolutions.handFilterRes) {}

  // The torso is what is not narrow, from the top down for the length of a torso with its head.
  void DetectFromSilhouette(const TrackerFrame& frame, const HandFilterResult& narrowParts);
  // With the learned search: what lies around the skeleton's shoulders and hips and belongs to none of its limbs.
  void DetectFromSkeleton(const TrackerFrame& frame, const HandFilterResult& narrowParts,
                          const SkeletonInterface& skeleton);

  // Gives the frame half a turn about its first axis when its front, negative z, looks away from this direction.
  void FixFacing(const XnVector3D& facing);

  const TorsoDetection& Result() const { return m_result; }

private:
  int m_nResolution;
  std::vector<int> m_columnCounts;
  TorsoDetection m_result;
};
