/*
 * Puts the line into the sphere's equation and solves the quadratic for the position along the
 * line. Positions may be negative, so hits behind the origin count too.
 */
#include "SensorUtilities/Geometry/Sphere3D.h"

#include <algorithm>
#include <cmath>

SphereIntersections IntersectLineWithSphere(const Sphere3D& sphere, const Line3D<float>& line) {
  const XnVector3D offset = line.origin - sphere.center;
  const float a = SquaredLength(line.direction);
  const float b = 2 * Dot(line.direction, offset);
  const float c = SquaredLength(offset) - sphere.radius * sphere.radius;
  if (a == 0) return {.count = c == 0 ? -1 : 0};

  const float discriminant = b * b - 4 * a * c;
  if (discriminant < 0) return {};
  if (discriminant == 0) return {1, {line.GetPoint(-b / (2 * a))}};

  // This form never subtracts two numbers that are nearly equal.
  const float q = b > 0 ? -(b + std::sqrt(discriminant)) : std::sqrt(discriminant) - b;
  const float one = 2 * c / q, other = q / (2 * a);
  // As a is positive, a smaller position is met earlier along the direction.
  return {2, {line.GetPoint(std::min(one, other)), line.GetPoint(std::max(one, other))}};
}
