/*
 * Gives OpenNI points vector arithmetic: sums, scaling, products, length and direction.
 */
#pragma once

#include <XnTypes.h>

#include <cmath>

namespace Simulation {

constexpr float Degrees = 3.14159265f / 180;  // radians

constexpr XnPoint3D operator+(XnPoint3D a, XnPoint3D b) {
  return {a.X + b.X, a.Y + b.Y, a.Z + b.Z};
}
constexpr XnPoint3D operator-(XnPoint3D a, XnPoint3D b) {
  return {a.X - b.X, a.Y - b.Y, a.Z - b.Z};
}
constexpr XnPoint3D operator*(XnPoint3D a, float f) {
  return {a.X * f, a.Y * f, a.Z * f};
}
constexpr float Dot(XnPoint3D a, XnPoint3D b) {
  return a.X * b.X + a.Y * b.Y + a.Z * b.Z;
}
// Follows the right-hand rule: (1, 0, 0) with (0, 1, 0) gives (0, 0, 1), and swapping them flips
// the sign.
constexpr XnPoint3D Cross(XnPoint3D a, XnPoint3D b) {
  return {a.Y * b.Z - a.Z * b.Y, a.Z * b.X - a.X * b.Z, a.X * b.Y - a.Y * b.X};
}
inline float Length(XnPoint3D a) {
  return std::sqrt(Dot(a, a));
}
// Needs a length above zero, since it divides by it.
inline XnPoint3D Unit(XnPoint3D a) {
  return a * (1 / Length(a));
}

}  // namespace Simulation
