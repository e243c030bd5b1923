#pragma once

#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/Model/PoseCandidate.h"
#include "Research/NewFeatureExtraction/Model/TrackedHead.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"

// Puts every head of the frame on every torso; a detected head at the tracked one's place counts as one with it. A
// torso that was turned upside down gets only the head above it, or an assumed one.
class PartialPoses {
public:
  PartialPoses();

  // The heads include the tracked one. The result holds until the next call.
  std::span<const PartialPose> Update(const TrackerFrame& frame, std::span<const TorsoCandidate> torsos,
                                      std::span<const HeadCandidate> heads, const TrackedHead& trackedHead);

private:
  std::vector<PartialPose> m_poses;
};
