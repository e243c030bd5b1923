/*
 * Gives access to rows and columns of the framework's matrices and multiplies them. GetRow,
 * GetColumn, FromColumns and Trace depend on the order of the elements; Transpose and the products
 * work through them.
 */
#pragma once

#include "SensorUtilities/Geometry/Vector3.h"

// The framework's matrix holds its elements row by row. As an orientation, its columns are the axes.

inline constexpr XnMatrix3X3 IdentityMatrix3x3{{1, 0, 0, 0, 1, 0, 0, 0, 1}};

constexpr XnVector3D GetColumn(const XnMatrix3X3& m, int k) {
  return {m.elements[k], m.elements[k + 3], m.elements[k + 6]};
}

constexpr XnVector3D GetRow(const XnMatrix3X3& m, int k) {
  return {m.elements[3 * k], m.elements[3 * k + 1], m.elements[3 * k + 2]};
}

constexpr XnMatrix3X3 FromColumns(const XnVector3D& x, const XnVector3D& y, const XnVector3D& z) {
  return {{x.X, y.X, z.X, x.Y, y.Y, z.Y, x.Z, y.Z, z.Z}};
}

// The rows of the matrix are handed over as the columns of the result.
constexpr XnMatrix3X3 Transpose(const XnMatrix3X3& m) {
  return FromColumns(GetRow(m, 0), GetRow(m, 1), GetRow(m, 2));
}

constexpr XnVector3D operator*(const XnMatrix3X3& m, const XnVector3D& v) {
  return {Dot(GetRow(m, 0), v), Dot(GetRow(m, 1), v), Dot(GetRow(m, 2), v)};
}

// Each column of the product is a applied to that column of b, so b acts first on a vector.
constexpr XnMatrix3X3 operator*(const XnMatrix3X3& a, const XnMatrix3X3& b) {
  return FromColumns(a * GetColumn(b, 0), a * GetColumn(b, 1), a * GetColumn(b, 2));
}

constexpr float Trace(const XnMatrix3X3& m) {
  return m.elements[0] + m.elements[4] + m.elements[8];
}
