#pragma once

#include <XnTypes.h>

#include "Research/NewFeatureExtraction/LearnedSearch/LbsSlot.h"

// A joint on its way through the steps of a frame. Until a step has run, what it writes is the last frame's.
struct LbsJointState {
  static constexpr int FullConfidence = 512;

  // Written by the search.
  XnPoint3D position{0, 0, 0};  // mm, real
  int confidence = 0;
  int smoothedConfidence = 0;

  // Written by the check against the user's pixels.
  bool onUser = false;
  bool rejected = false;   // far outside the picture
  bool stable = false;     // on the user, and well voted for
  bool wasStable = false;  // in the last frame
};

using LbsJointStates = PerSlot<LbsJointState>;
