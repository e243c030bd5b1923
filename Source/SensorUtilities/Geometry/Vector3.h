/*
 * Gives the vector type component-wise operators, products, lengths and a few helpers built on
 * them. The compound operators go through the plain ones, and lengths and distances go through the
 * dot product, so a change to a basic function reaches the others. What needs no square root is
 * constexpr, and the squared forms spare the root where only a comparison is wanted.
 */
#pragma once

#include <XnTypes.h>

#include <cmath>
#include <ostream>

// Arithmetic on the framework's vectors and points, which are one type.

constexpr XnVector3D operator+(const XnVector3D& a, const XnVector3D& b) {
  return {a.X + b.X, a.Y + b.Y, a.Z + b.Z};
}
constexpr XnVector3D operator-(const XnVector3D& a, const XnVector3D& b) {
  return {a.X - b.X, a.Y - b.Y, a.Z - b.Z};
}
constexpr XnVector3D operator-(const XnVector3D& a) {
  return {-a.X, -a.Y, -a.Z};
}
constexpr XnVector3D operator*(const XnVector3D& a, float k) {
  return {a.X * k, a.Y * k, a.Z * k};
}
constexpr XnVector3D operator*(float k, const XnVector3D& a) {
  return a * k;
}
constexpr XnVector3D operator/(const XnVector3D& a, float k) {
  return {a.X / k, a.Y / k, a.Z / k};
}
constexpr XnVector3D& operator+=(XnVector3D& a, const XnVector3D& b) {
  return a = a + b;
}
constexpr XnVector3D& operator-=(XnVector3D& a, const XnVector3D& b) {
  return a = a - b;
}
constexpr XnVector3D& operator*=(XnVector3D& a, float k) {
  return a = a * k;
}
constexpr XnVector3D& operator/=(XnVector3D& a, float k) {
  return a = a / k;
}
// Exact, without a tolerance, so computed vectors that differ by rounding are unequal.
constexpr bool operator==(const XnVector3D& a, const XnVector3D& b) {
  return a.X == b.X && a.Y == b.Y && a.Z == b.Z;
}

constexpr float Dot(const XnVector3D& a, const XnVector3D& b) {
  return a.X * b.X + a.Y * b.Y + a.Z * b.Z;
}
// Right-handed: x cross y is z, and swapping the arguments flips the sign. The result is zero for
// parallel vectors.
constexpr XnVector3D Cross(const XnVector3D& a, const XnVector3D& b) {
  return {a.Y * b.Z - a.Z * b.Y, a.Z * b.X - a.X * b.Z, a.X * b.Y - a.Y * b.X};
}

constexpr float SquaredLength(const XnVector3D& a) {
  return Dot(a, a);
}
inline float Length(const XnVector3D& a) {
  return std::sqrt(SquaredLength(a));
}
constexpr float SquaredDistance3(const XnPoint3D& a, const XnPoint3D& b) {
  return SquaredLength(a - b);
}
inline float Distance3(const XnPoint3D& a, const XnPoint3D& b) {
  return Length(a - b);
}

// The unit vector of the same direction; (1, 0, 0) for a vector with next to no length.
[[nodiscard]] inline XnVector3D Normalize3(const XnVector3D& a) {
  // The limit keeps the division away from zero.
  const float length = Length(a);
  return length <= 1e-8f ? XnVector3D{1, 0, 0} : a * (1 / length);
}

constexpr XnPoint3D Midpoint(const XnPoint3D& a, const XnPoint3D& b) {
  return (a + b) * 0.5f;
}

// Some unit vector at a right angle to a, made of its two largest components.
inline XnVector3D Perpendicular(const XnVector3D& a) {
  // Leaving out the smallest component, swapping the other two and negating one makes the dot
  // product vanish. Using the largest ones keeps the length well above zero before it is
  // normalised. For (0, 0, 1) the second case gives (-1, 0, 0).
  const float x = std::abs(a.X), y = std::abs(a.Y), z = std::abs(a.Z);
  if (y > x && z > x) return Normalize3({0, a.Z, -a.Y});
  if (y <= x && z > y) return Normalize3({-a.Z, 0, a.X});
  return Normalize3({a.Y, -a.X, 0});
}

// "x y z"
inline std::ostream& operator<<(std::ostream& stream, const XnPoint3D& p) {
  return stream << p.X << ' ' << p.Y << ' ' << p.Z;
}
