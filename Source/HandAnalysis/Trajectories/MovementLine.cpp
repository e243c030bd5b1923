/*
 * Fits a line through accumulated positions, judges by their variances how straight they lie, and
 * finds where the line meets z = 0.
 */
#include "HandAnalysis/Trajectories/MovementLine.h"

#include <cmath>

#include "SensorUtilities/Geometry/Matrix3x3.h"

bool MovementLine::IsStraight(float minLengthToWidth, float minLengthToThickness) const {
  // Variances of 900, 100 and 25 give 30 / 10 = 3 and 30 / 5 = 6. When all are 0, 0 / 0 compares
  // as false.
  return std::sqrt(variances[0]) / std::sqrt(variances[1]) >= minLengthToWidth &&
         std::sqrt(variances[0]) / std::sqrt(variances[2]) >= minLengthToThickness;
}

MovementLine FitLine(const LineFitAccumulator& points) {
  if (points.count == 0) return {{{0, 0, 0}, {0, 0, 0}}, {}};
  const ZoPrincipalAxes principal = ZoPrincipalAxes::Compute(points);
  return {{points.Mean(), GetColumn(principal.axes, 0)}, principal.variances};
}

std::optional<XnPoint3D> IntersectSensorPlane(const Line3D<float>& line) {
  constexpr float Epsilon = 1e-8f;
  // Also catches the zero direction that FitLine() gives without points.
  if (std::abs(line.direction.Z) <= Epsilon) return {};
  return line.GetPoint(-line.origin.Z / line.direction.Z);
}
