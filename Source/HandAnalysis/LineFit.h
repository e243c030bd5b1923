#pragma once

#include <XnCppWrapper.h>

#include <array>
#include <cmath>

// First and second moments of points around an origin, for a line through them.
struct LineFitAccumulator {
  XnPoint3D origin = {0, 0, 0};  // set before the first point
  int count = 0;
  std::array<float, 3> sums{};      // dx, dy, dz
  std::array<float, 6> products{};  // dx*dx, dx*dy, dx*dz, dy*dy, dy*dz, dz*dz

  // Keeps the origin.
  void Reset() {
    count = 0;
    sums = {};
    products = {};
  }
  void AddPoint(const XnPoint3D& p) {
    const float dx = p.X - origin.X, dy = p.Y - origin.Y, dz = p.Z - origin.Z;
    ++count;
    sums[0] += dx, sums[1] += dy, sums[2] += dz;
    products[0] += dx * dx, products[1] += dx * dy, products[2] += dx * dz;
    products[3] += dy * dy, products[4] += dy * dz, products[5] += dz * dz;
  }
};
