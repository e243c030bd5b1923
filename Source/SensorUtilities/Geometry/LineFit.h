#pragma once

#include <array>

#include "SensorUtilities/Geometry/Line3D.h"
#include "SensorUtilities/Geometry/Matrix3x3.h"

// First and second moments of points around an origin, for a line or a plane through them.
struct LineFitAccumulator {
  XnPoint3D origin{0, 0, 0};  // set before the first point
  int count = 0;
  double totalWeight = 0;
  std::array<double, 3> sums{};      // dx, dy, dz
  std::array<double, 6> products{};  // dx*dx, dx*dy, dx*dz, dy*dy, dy*dz, dz*dz

  // Keeps the origin.
  void Reset() { *this = {.origin = origin}; }
  void AddPoint(const XnPoint3D& p, float weight = 1);

  XnPoint3D Mean() const;  // (0, 0, 0) when empty

  // The best line of all, which runs through the mean, and the best one through a given point. The sign of a direction
  // is chance; without points it is (0, 0, 0).
  Line3D<float> FitLine() const;
  Line3D<float> FitLineThrough(const XnPoint3D& point) const;
};

// The directions in which points spread, in columns, the widest first, and their variances along each.
struct ZoPrincipalAxes {
  XnMatrix3X3 axes = IdentityMatrix3x3;
  std::array<float, 3> variances{};

  static ZoPrincipalAxes Compute(const LineFitAccumulator& points);
  // The spread around a given point instead of the mean.
  static ZoPrincipalAxes ComputeAround(const LineFitAccumulator& points, const XnPoint3D& center);
};
