/*
 * Builds unit quaternions from axes, vector pairs and matrices, and applies, converts and blends
 * them. A quaternion holds the cosine of half the angle in w and the axis times the sine of half
 * the angle in xyz. The functions rely on unit length and do not restore it, so an input that is
 * not normalised gives a scaled or skewed result.
 */
#include "SensorUtilities/Geometry/Quaternion.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float MinSlerpAngle = 0.001f;  // below it the arc is taken for straight

Quaternion WeightedSum(const Quaternion& a, float aWeight, const Quaternion& b, float bWeight) {
  return {a.w * aWeight + b.w * bWeight, a.xyz * aWeight + b.xyz * bWeight};
}

}  // namespace

Quaternion QuaternionFromAxisAngle(const XnVector3D& axis, float angle) {
  return {std::cos(angle / 2), axis * std::sin(angle / 2)};
}

XnMatrix3X3 RotationAboutAxis(const XnVector3D& axis, float angle) {
  return QuaternionToMatrix(QuaternionFromAxisAngle(axis, angle));
}

XnVector3D RotateAboutAxis(const XnVector3D& v, const XnVector3D& axis, float angle) {
  const float cosine = std::cos(angle);
  // Rodrigues' formula: the part of v along the axis stays, the rest turns in the plane across it.
  return v * cosine + Cross(axis, v) * std::sin(angle) + axis * (Dot(axis, v) * (1 - cosine));
}

Quaternion RotationBetweenVectors(const XnVector3D& from, const XnVector3D& to) {
  // Rounding can push the dot product of unit vectors just past 1, which would make 1 - squaredW
  // negative and its root NaN.
  const float cosine = std::clamp(Dot(from, to), -1.0f, 1.0f);
  const XnVector3D normal = Cross(from, to);
  const float sine = Length(normal);
  // Parallel vectors leave no normal to turn about. Equal ones need no turn, opposite ones a half
  // turn about any axis across them, for which w is 0.
  if (sine == 0) return cosine > 0 ? Quaternion{} : Quaternion{0, Perpendicular(from)};
  const float squaredW = (1 + cosine) * 0.5f;
  return {std::sqrt(squaredW), normal * (std::sqrt(1 - squaredW) / sine)};
}

XnVector3D QuaternionRotateVector(const Quaternion& q, const XnVector3D& v) {
  // The vector part of q * v. The next line multiplies by the conjugate, where the scalar part,
  // -Dot(q.xyz, v), comes in as the middle term.
  const XnVector3D halfway = v * q.w + Cross(q.xyz, v);
  return halfway * q.w + q.xyz * Dot(q.xyz, v) + Cross(q.xyz, halfway);
}

XnMatrix3X3 QuaternionToMatrix(const Quaternion& q) {
  const float w = q.w, x = q.xyz.X, y = q.xyz.Y, z = q.xyz.Z;
  return {{1 - 2 * (y * y + z * z), 2 * (x * y - z * w), 2 * (x * z + y * w),  //
           2 * (x * y + z * w), 1 - 2 * (x * x + z * z), 2 * (y * z - x * w),  //
           2 * (x * z - y * w), 2 * (y * z + x * w), 1 - 2 * (x * x + y * y)}};
}

Quaternion MatrixToQuaternion(const XnMatrix3X3& rotation) {
  const auto& m = rotation.elements;
  // One component that is sure to be large comes from the diagonal, the others are divided by it.
  if (Trace(rotation) + 1 > 1) {
    // The trace plus 1 is 4w², and m[7] - m[5] is 4xw, so a factor of 1 / (4w) leaves x.
    const float w = std::sqrt(Trace(rotation) + 1) / 2, scale = 0.25f / w;
    return {w, {(m[7] - m[5]) * scale, (m[2] - m[6]) * scale, (m[3] - m[1]) * scale}};
  }
  // Here w is at most about 1/2, so the largest of x, y and z is at least about 1/2 in size. The
  // largest diagonal element tells which one it is.
  if (m[0] > m[4] && m[0] > m[8]) {
    const float x = std::sqrt(1 + m[0] - m[4] - m[8]) / 2, scale = 0.25f / x;
    return {(m[7] - m[5]) * scale, {x, (m[3] + m[1]) * scale, (m[2] + m[6]) * scale}};
  }
  if (m[4] > m[8]) {
    const float y = std::sqrt(1 - m[0] + m[4] - m[8]) / 2, scale = 0.25f / y;
    return {(m[2] - m[6]) * scale, {(m[3] + m[1]) * scale, y, (m[7] + m[5]) * scale}};
  }
  const float z = std::sqrt(1 - m[0] - m[4] + m[8]) / 2, scale = 0.25f / z;
  return {(m[3] - m[1]) * scale, {(m[2] + m[6]) * scale, (m[7] + m[5]) * scale, z}};
}

Quaternion QuaternionSlerp(const Quaternion& from, const Quaternion& to, float fraction) {
  const float dot = from.w * to.w + Dot(from.xyz, to.xyz);
  // q and -q are the same rotation. Flipping one of them when the dot product is negative gives
  // the shorter path.
  const float sign = dot < 0 ? -1 : 1;
  const float cosine = std::min(std::abs(dot), 1.0f);
  const float angle = std::acos(cosine);
  if (angle < MinSlerpAngle) return WeightedSum(from, sign * (1 - fraction), to, fraction);

  const float sine = std::sqrt(1 - cosine * cosine);
  const float partSine = std::sin(angle * fraction);
  // The angle is at most 90 degrees, so for fractions from 0 to 1 the positive root is the right
  // cosine.
  const float partCosine = std::sqrt(std::max(0.0f, 1 - partSine * partSine));
  // The first weight is sin((1 - fraction) * angle) / sine, written out by the subtraction
  // formula.
  return WeightedSum(from, sign * (partCosine * sine - cosine * partSine) / sine, to, partSine / sine);
}
