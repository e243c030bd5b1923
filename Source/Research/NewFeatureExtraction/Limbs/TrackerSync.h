#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/Model/BodyLabels.h"
#include "Research/NewFeatureExtraction/Model/FacingState.h"
#include "Research/NewFeatureExtraction/Model/MotionModel.h"
#include "Research/NewFeatureExtraction/Model/PoseCandidate.h"
#include "Research/NewFeatureExtraction/Model/TorsoModel.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"

class ArmTracker;
class LegTracker;

// Makes the next frame start from the pose that was chosen in this one: seeds the limb trackers from it, adds it to
// the motion model and notes which way it faces.
class TrackerSync {
public:
  // To be called for a frame without a pose too; after it all limbs are lost.
  void Update(const TrackerFrame& frame, const std::optional<PoseCandidate>& chosen, const BodyLabels& labels,
              const TorsoModel& torsoModel, ArmTracker& arms, LegTracker& legs, MotionModel& motion);

  FacingState Facing() const { return m_nFacing; }
  void Reset() { m_nFacing = FacingState::Front; }

private:
  FacingState m_nFacing = FacingState::Front;
};
