#pragma once

#include "SensorUtilities/Geometry/Vector3.h"

// The framework's matrix holds its elements row by row. As an orientation, its columns are the axes.

inline constexpr XnMatrix3X3 IdentityMatrix3x3{{1, 0, 0, 0, 1, 0, 0, 0, 1}};

constexpr XnVector3D GetColumn(const XnMatrix3X3& m, int k) {
  return {m.elements[k], m.elements[k + 3], m.elements[k + 6]};
}

constexpr XnMatrix3X3 FromColumns(const XnVector3D& x, const XnVector3D& y, const XnVector3D& z) {
  return {{x.X, y.X, z.X, x.Y, y.Y, z.Y, x.Z, y.Z, z.Z}};
}
