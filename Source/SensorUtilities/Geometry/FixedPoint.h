#pragma once

#include <XnTypes.h>

#include <algorithm>
#include <cmath>
#include <cstdint>

// Whole numbers that stand for fractions: a value with n fraction bits is the number times 2^n.

// Takes fraction bits away: (value + half) >> bits, which is rounded to whole units, halves up.
template <class T = int>
constexpr T RoundShift(int64_t value, int bits) {
  return static_cast<T>(bits < 1 ? value : (value + (int64_t{1} << (bits - 1))) >> bits);
}

// The quotient, rounded to the nearest whole number, halves away from zero.
constexpr int64_t DivideRounded(int64_t numerator, int64_t divisor) {
  const int64_t half = (divisor < 0 ? -divisor : divisor) / 2;
  return (numerator > 0 ? numerator + half : numerator - half) / divisor;
}

// What a float can become at most, so that a few such numbers can be added in 32 bits and multiplied in 64.
inline constexpr int32_t MaxWholeNumber = 1 << 29;

// The float's whole part, rounded towards zero. Safe for every float: what is not a number becomes the lowest value.
constexpr int32_t Truncate(float value) {
  constexpr float Limit = MaxWholeNumber;
  return static_cast<int32_t>(std::min(std::max(-Limit, value), Limit));
}

// The nearest value with so many fraction bits, halves rounded up. Safe for every float.
inline int32_t ToFixedPoint(float value, int fractionBits) {
  return Truncate(std::floor(value * static_cast<float>(1 << fractionBits) + 0.5f));
}

// A vector or point of whole numbers.
struct Vector3DFP {
  int32_t X = 0;
  int32_t Y = 0;
  int32_t Z = 0;
  constexpr bool operator==(const Vector3DFP&) const = default;
};

constexpr Vector3DFP operator+(const Vector3DFP& a, const Vector3DFP& b) {
  return {a.X + b.X, a.Y + b.Y, a.Z + b.Z};
}
constexpr Vector3DFP operator-(const Vector3DFP& a, const Vector3DFP& b) {
  return {a.X - b.X, a.Y - b.Y, a.Z - b.Z};
}
constexpr Vector3DFP operator-(const Vector3DFP& a) {
  return {-a.X, -a.Y, -a.Z};
}
constexpr Vector3DFP operator*(const Vector3DFP& a, int32_t k) {
  return {a.X * k, a.Y * k, a.Z * k};
}
// Each component is rounded towards zero.
constexpr Vector3DFP operator/(const Vector3DFP& a, int32_t k) {
  return {a.X / k, a.Y / k, a.Z / k};
}
constexpr Vector3DFP& operator+=(Vector3DFP& a, const Vector3DFP& b) {
  return a = a + b;
}
constexpr Vector3DFP& operator-=(Vector3DFP& a, const Vector3DFP& b) {
  return a = a - b;
}

constexpr int64_t Dot(const Vector3DFP& a, const Vector3DFP& b) {
  return int64_t{a.X} * b.X + int64_t{a.Y} * b.Y + int64_t{a.Z} * b.Z;
}

constexpr int64_t SquaredLength(const Vector3DFP& a) {
  return Dot(a, a);
}
constexpr int64_t SquaredDistance3(const Vector3DFP& a, const Vector3DFP& b) {
  return SquaredLength(a - b);
}

inline int32_t RoundedLength(const Vector3DFP& a) {
  return Truncate(std::sqrt(static_cast<float>(SquaredLength(a))) + 0.5f);
}
// The unit vector with so many fraction bits, by the rounded length and towards zero. A zero vector stays zero.
inline Vector3DFP UnitVector(const Vector3DFP& a, int bits) {
  const int64_t length = std::max(RoundedLength(a), 1);
  const auto scale = [&](int64_t component) { return static_cast<int32_t>((component << bits) / length); };
  return {scale(a.X), scale(a.Y), scale(a.Z)};
}

// These multiply in 64 bits and round the last bits away.
constexpr Vector3DFP ScaleAndShift(const Vector3DFP& a, int64_t k, int bits) {
  return {RoundShift(a.X * k, bits), RoundShift(a.Y * k, bits), RoundShift(a.Z * k, bits)};
}
constexpr Vector3DFP RoundShift(const Vector3DFP& a, int bits) {
  return ScaleAndShift(a, 1, bits);
}
constexpr Vector3DFP CrossAndShift(const Vector3DFP& a, const Vector3DFP& b, int bits) {
  return {RoundShift(int64_t{a.Y} * b.Z - int64_t{a.Z} * b.Y, bits),
          RoundShift(int64_t{a.Z} * b.X - int64_t{a.X} * b.Z, bits),
          RoundShift(int64_t{a.X} * b.Y - int64_t{a.Y} * b.X, bits)};
}

constexpr XnVector3D ToFloat(const Vector3DFP& v, int fractionBits = 0) {
  const float unit = 1 / static_cast<float>(1 << fractionBits);
  return {static_cast<float>(v.X) * unit, static_cast<float>(v.Y) * unit, static_cast<float>(v.Z) * unit};
}
constexpr Vector3DFP Truncate(const XnVector3D& v) {
  return {Truncate(v.X), Truncate(v.Y), Truncate(v.Z)};
}
inline Vector3DFP ToFixedPoint(const XnVector3D& v, int fractionBits) {
  return {ToFixedPoint(v.X, fractionBits), ToFixedPoint(v.Y, fractionBits), ToFixedPoint(v.Z, fractionBits)};
}
