#pragma once

#include <array>

#include "Research/NewFeatureExtraction/Model/TrackedLimb.h"

// One side of the arm tracker: root, middle and end are shoulder, elbow and hand.
struct TrackedArm : TrackedLimb {
  bool elbowConstraintActive = false;  // the elbow is certain enough to tie the torso's shoulder to it
  bool forearmFacingSensor = false;
  LimbVisibility upperArmVisibility = LimbVisibility::Unknown;
  LimbVisibility forearmVisibility = LimbVisibility::Unknown;

  // Of an arm that is offered.
  float Confidence() const { return state != LimbState::Tracked ? 0 : endTracked ? 1 : 0.75f; }

  void MarkLost() {
    TrackedLimb::MarkLost();
    elbowConstraintActive = false;
    upperArmVisibility = forearmVisibility = LimbVisibility::Unknown;
  }
};

using TrackedArms = std::array<TrackedArm, 2>;  // by side
