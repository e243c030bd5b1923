#pragma once

#include <algorithm>
#include <array>

#include "SensorUtilities/Geometry/FixedPoint.h"
#include "SensorUtilities/Geometry/Matrix3x3.h"

// A body part's own coordinate system: where it is and how it is turned.
struct Frame3D {
  XnPoint3D origin{0, 0, 0};
  XnMatrix3X3 orientation = IdentityMatrix3x3;

  constexpr XnVector3D Axis(int k) const { return GetColumn(orientation, k); }

  constexpr XnVector3D DirectionToWorld(const XnVector3D& local) const { return orientation * local; }
  constexpr XnVector3D DirectionToLocal(const XnVector3D& world) const { return Transpose(orientation) * world; }
  constexpr XnPoint3D ToWorld(const XnPoint3D& local) const { return DirectionToWorld(local) + origin; }
  constexpr XnPoint3D ToLocal(const XnPoint3D& world) const { return DirectionToLocal(world - origin); }
};

// How a body has moved between two of its frames: ToWorld of the result takes a point that is fixed to the body from
// where it was before to where it is now.
constexpr Frame3D TransformFrameToLocal(const Frame3D& now, const Frame3D& before) {
  const XnMatrix3X3 rotation = now.orientation * Transpose(before.orientation);
  return {now.origin - rotation * before.origin, rotation};
}

// A Frame3D in whole millimetres, with a Q12 orientation. Directions that it turns keep their format.
struct Frame3DFP {
  static constexpr int OrientationBits = 12;
  static constexpr int32_t One = 1 << OrientationBits;

  Vector3DFP origin;
  std::array<int32_t, 9> orientation{One, 0, 0, 0, One, 0, 0, 0, One};

  constexpr Vector3DFP AxisQ12(int k) const { return {orientation[k], orientation[k + 3], orientation[k + 6]}; }
  constexpr Vector3DFP RowQ12(int k) const {
    return {orientation[3 * k], orientation[3 * k + 1], orientation[3 * k + 2]};
  }

  constexpr Vector3DFP DirectionToWorld(const Vector3DFP& local) const {
    return {Along(RowQ12(0), local), Along(RowQ12(1), local), Along(RowQ12(2), local)};
  }
  constexpr Vector3DFP DirectionToLocal(const Vector3DFP& world) const {
    return {Along(AxisQ12(0), world), Along(AxisQ12(1), world), Along(AxisQ12(2), world)};
  }
  constexpr Vector3DFP ToWorld(const Vector3DFP& local) const { return DirectionToWorld(local) + origin; }
  constexpr Vector3DFP ToLocal(const Vector3DFP& world) const { return DirectionToLocal(world - origin); }

private:
  static constexpr int32_t Along(const Vector3DFP& axisQ12, const Vector3DFP& v) {
    return RoundShift(Dot(axisQ12, v), OrientationBits);
  }
};

inline Frame3DFP FrameToFixedPoint(const Frame3D& frame) {
  Frame3DFP result{ToFixedPoint(frame.origin, 0), {}};
  std::ranges::transform(frame.orientation.elements, result.orientation.begin(),
                         [](float element) { return ToFixedPoint(element, Frame3DFP::OrientationBits); });
  return result;
}

// How a body has moved between two of its frames: TransformFrameToLocal in whole numbers.
constexpr Frame3DFP ComposeFramesFixedPoint(const Frame3DFP& now, const Frame3DFP& before) {
  Frame3DFP motion;
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column)
      motion.orientation[3 * row + column] =
          RoundShift(Dot(now.RowQ12(row), before.RowQ12(column)), Frame3DFP::OrientationBits);
  motion.origin = now.origin - motion.DirectionToWorld(before.origin);
  return motion;
}
