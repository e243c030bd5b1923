#pragma once

#include "SensorUtilities/Geometry/Matrix3x3.h"

// 1 for the orientation of a right-handed frame, -1 for that of a left-handed one.
constexpr float Determinant(const XnMatrix3X3& m) {
  return Dot(GetRow(m, 0), Cross(GetRow(m, 1), GetRow(m, 2)));
}
