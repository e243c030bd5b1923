#pragma once

#include <array>

#include "SensorUtilities/Geometry/Line3D.h"

// A sphere in the world, in millimetres.
struct Sphere3D {
  XnPoint3D center{0, 0, 0};
  float radius = 0;
};

// Where a line meets a sphere.
struct SphereIntersections {
  int count = 0;                      // -1 for a line without a direction whose origin lies on the sphere
  std::array<XnPoint3D, 2> points{};  // in the order in which the line meets them
};

// The line's direction may have any length.
SphereIntersections IntersectLineWithSphere(const Sphere3D& sphere, const Line3D<float>& line);
