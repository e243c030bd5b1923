#pragma once

#include "Research/NewFeatureExtraction/BodyParts/JointLimitTable.h"

// The tables as a user gets them, for tests.
inline const JointLimits& ShippedJointLimits() {
  static const JointLimits limits = JointLimits::Load(ULV_CONFIG_DIR).value();
  return limits;
}
