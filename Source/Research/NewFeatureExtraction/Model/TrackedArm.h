#pragma once

#include "Research/NewFeatureExtraction/Model/TrackedLimb.h"

// One side of the arm tracker: root, middle and end are shoulder, elbow and hand.
struct TrackedArm : TrackedLimb {
  bool elbowConstraintActive = false;  // the elbow is certain enough to tie the torso's shoulder to it
  bool middleFromTracking = false;     // the last chosen pose took the elbow that had been followed
  bool forearmFacingSensor = false;
  LimbVisibility middleVisibility = LimbVisibility::Unknown;
  LimbVisibility upperArmVisibility = LimbVisibility::Unknown;
  LimbVisibility forearmVisibility = LimbVisibility::Unknown;

  // The confidence with which the tracker offers this arm.
  float Confidence() const { return state != LimbState::Tracked ? 0 : endTracked ? 1 : 0.75f; }

  void MarkLost() {
    TrackedLimb::MarkLost();
    elbowConstraintActive = middleFromTracking = false;
    middleVisibility = upperArmVisibility = forearmVisibility = LimbVisibility::Unknown;
  }
};

using TrackedArms = PerSide<TrackedArm>;
