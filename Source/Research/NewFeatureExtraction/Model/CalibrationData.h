#pragma once

#include <cstdint>

#include "Research/NewFeatureExtraction/Model/BodyParameters.h"
#include "Research/NewFeatureExtraction/Model/TorsoModel.h"

// What stands in the way of a calibration in this frame: a set of bits.
struct CalibrationFailure {
  enum : uint32_t {
    NoUser = 1 << 0,
    TopFOV = 1 << 1,
    SideFOV = 1 << 2,
    ArmProb = 1 << 3,
    HeadProb = 1 << 4,
    TorsoProb = 1 << 5,
    PoseFailure = 1 << 6,
    NonHuman = 1 << 7,
  };
};

// What a calibration learns of a user.
struct CalibrationData {
  BodyParameters body;
  TorsoModel torsoModel;
  bool valid = false;        // body and torso model are both complete
  uint32_t failureBits = 0;  // of CalibrationFailure; cleared at the start of every frame
};
