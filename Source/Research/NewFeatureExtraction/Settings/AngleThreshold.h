#pragma once

#include <cmath>
#include <cstdint>

#include "SensorUtilities/Geometry/Angles.h"
#include "SensorUtilities/Geometry/FixedPoint.h"

// Settings give angles in degrees; the stages compare cosines.
inline float CosineOfDegrees(float degrees) {
  return std::cos(ToRadians(degrees));
}

// A threshold angle with its hysteresis.
struct AngleThreshold {
  AngleThreshold(float thresholdDeg, float hysteresisDeg)
      : innerCosine(CosineOfDegrees(thresholdDeg - hysteresisDeg)),
        outerCosine(CosineOfDegrees(thresholdDeg + hysteresisDeg)),
        innerCosineQ15(ToFixedPoint(innerCosine, 15)),
        outerCosineQ15(ToFixedPoint(outerCosine, 15)) {}

  float innerCosine;  // of the smaller angle
  float outerCosine;  // of the larger angle
  int32_t innerCosineQ15;
  int32_t outerCosineQ15;
};
