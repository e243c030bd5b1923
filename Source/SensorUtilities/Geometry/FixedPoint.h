#pragma once

#include <XnTypes.h>

#include <cmath>
#include <cstdint>

// Whole numbers that stand for fractions: a value with n fraction bits is the number times 2^n.

// (value + half) >> bits: rounded to whole units, halves up.
template <class T = int>
constexpr T RoundShift(int64_t value, int bits) {
  return static_cast<T>(bits < 1 ? value : (value + (int64_t{1} << (bits - 1))) >> bits);
}

inline int32_t ToFixedPoint(float value, int fractionBits) {
  return static_cast<int32_t>(std::floor(value * static_cast<float>(1 << fractionBits) + 0.5f));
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
constexpr int64_t Dot(const Vector3DFP& a, const Vector3DFP& b) {
  return int64_t{a.X} * b.X + int64_t{a.Y} * b.Y + int64_t{a.Z} * b.Z;
}

inline Vector3DFP ToFixedPoint(const XnVector3D& v, int fractionBits) {
  return {ToFixedPoint(v.X, fractionBits), ToFixedPoint(v.Y, fractionBits), ToFixedPoint(v.Z, fractionBits)};
}
