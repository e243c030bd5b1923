#pragma once

#include "Research/NewFeatureExtraction/BodyParts/JointLimitTable.h"

// For tests: the tables as a user gets them.
inline const JointLimits& ShippedJointLimits() {
  static const JointLimits limits = JointLimits::Load(ULV_CONFIG_DIR).value();
  return limits;
}
