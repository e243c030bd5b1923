#pragma once

#include <optional>
#include <vector>

#include "Research/NewFeatureExtraction/Model/BodyLabels.h"
#include "Research/NewFeatureExtraction/Model/HeadVisibility.h"
#include "Research/NewFeatureExtraction/Model/MotionModel.h"
#include "Research/NewFeatureExtraction/Model/TrackedHead.h"
#include "Research/NewFeatureExtraction/Settings/HeadTrackerSettings.h"

// Follows the head of the last chosen pose into this frame by fitting an ellipse to its outline. Where that fails it
// offers the head that the torso suggests.
class HeadTracker {
public:
  // Without "useTrackedCandidates" it only tells when the head is lost.
  HeadTracker(const HeadTrackerSettings& settings, bool useTrackedCandidates)
      : m_settings(settings), m_bUseTrackedCandidates(useTrackedCandidates) {}

  // A valid result is also appended to the frame's heads.
  TrackedHead Update(const TrackerFrame& frame, const PoseCandidate& previous, const MotionModel& motion,
                     const BodyLabels& labels, HeadVisibility& visibility, std::vector<HeadCandidate>& heads);

private:
  std::optional<HeadCandidate> Follow(const TrackerFrame& frame, const PoseCandidate& previous,
                                      const MotionModel& motion, const BodyLabels& labels,
                                      const HeadVisibility& visibility) const;

  HeadTrackerSettings m_settings;
  bool m_bUseTrackedCandidates;

  bool m_bHasGuessed = false;  // in any frame so far
};
