#pragma once

#include <array>

#include "SensorUtilities/Geometry/Matrix3x3.h"

// A symmetric matrix by the elements on and above its diagonal.
struct SymmetricMatrix3x3 {
  float xx = 0, xy = 0, xz = 0, yy = 0, yz = 0, zz = 0;
};

// The eigenvalues of a matrix with their eigenvectors.
struct EigenSystem3x3 {
  std::array<float, 3> values;  // the largest first
  XnMatrix3X3 vectors;          // a unit vector for each, in columns that make a right-handed frame
};

// Householder's reduction to a tridiagonal matrix, and then the QL algorithm with implicit shifts.
EigenSystem3x3 EigenSymmetric3x3(const SymmetricMatrix3x3& matrix);
