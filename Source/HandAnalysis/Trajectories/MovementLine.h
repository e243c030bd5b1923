#pragma once

#include <array>
#include <optional>

#include "SensorUtilities/Geometry/Line3D.h"
#include "SensorUtilities/Geometry/LineFit.h"

// The line along which positions are spread most, and their variance along it and across.
struct MovementLine {
  Line3D<float> line;
  std::array<float, 3> variances{};  // mm^2, the largest first

  // Whether the spread along the line is that many times those across it, of which the second is the smaller one.
  bool IsStraight(float minLengthToWidth, float minLengthToThickness) const;
};

// Without points the direction is (0, 0, 0).
MovementLine FitLine(const LineFitAccumulator& points);

// Where a line meets the plane through the sensor, z = 0.
std::optional<XnPoint3D> IntersectSensorPlane(const Line3D<float>& line);
