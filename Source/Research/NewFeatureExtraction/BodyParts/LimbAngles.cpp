#include "Research/NewFeatureExtraction/BodyParts/LimbAngles.h"

#include <cmath>
#include <cstdlib>
#include <numbers>

#include "Research/NewFeatureExtraction/Model/Joint.h"
#include "SensorUtilities/Geometry/Angles.h"

namespace {

constexpr int UnitBits = Frame3DFP::OrientationBits;

// An elbow or knee that is bent by less, or lacks less from being folded, does not tell the limb's plane.
constexpr int32_t StraightArmSineQ12 = 2048;  // 30 degrees
constexpr int32_t FoldedArmSineQ12 = 357;     // 5 degrees
constexpr float StraightLegDeg = 30;
constexpr float StraightTrackedLegDeg = 50;
constexpr float FoldedLegDeg = 5;

// Beyond these second angles the first and the third turn the arm about nearly the same axis.
constexpr int32_t UpperPoleQ12 = -4289;  // -60 degrees
constexpr int32_t LowerPoleQ12 = 5719;   // 80 degrees

// The result is not quite as long as the vector.
Vector3DFP SomePerpendicular(const Vector3DFP& v) {
  const int32_t x = std::abs(v.X), y = std::abs(v.Y), z = std::abs(v.Z);
  if (x < y && x < z) return {0, v.Z, -v.Y};
  if (x >= y && y < z) return {-v.Z, 0, v.X};
  return {v.Y, -v.X, 0};
}

// A cubic in each quadrant; good to 0.6 degrees.
int32_t Atan2Q12(int64_t y, int64_t x) {
  constexpr int32_t CubicQ12 = 804, LinearQ12 = 4021;
  const int64_t height = std::abs(y) + 1;
  const int64_t ratio = x < 0 ? ((x + height) << AngleBits) / (height - x) : ((x - height) << AngleBits) / (x + height);
  const int32_t slope = RoundShift(RoundShift(ratio * ratio, AngleBits) * CubicQ12, AngleBits) - LinearQ12;
  const int32_t angle = (x < 0 ? 3 * PiQ12 / 4 : PiQ12 / 4) + RoundShift(ratio * slope, AngleBits);
  return y < 0 ? -angle : angle;
}

// The Euler angles of the rotation with these columns. The second one needs no wrapping: it is an angle against a
// length.
std::array<int32_t, 3> EulerAnglesQ12(const Vector3DFP& x, const Vector3DFP& y, const Vector3DFP& z) {
  const int32_t level = RoundedLength({x.X, x.Y, 0});
  if (level > 0) return {Atan2Q12(y.Z, z.Z), Atan2Q12(-int64_t{x.Z}, level), Atan2Q12(x.Y, x.X)};
  const int32_t sign = x.Z <= 0 ? 1 : -1;
  return {sign * Atan2Q12(y.X, y.Y), sign * PiQ12 / 2, 0};
}

std::array<float, 3> EulerAngles(const XnVector3D& x, const XnVector3D& y, const XnVector3D& z) {
  const float level = std::sqrt(x.X * x.X + x.Y * x.Y);
  if (level >= 1e-14f) return {std::atan2(y.Z, z.Z), std::atan2(-x.Z, level), std::atan2(x.Y, x.X)};
  const float sign = x.Z <= 0 ? 1 : -1;
  return {sign * std::atan2(y.X, y.Y), sign * std::numbers::pi_v<float> / 2, 0};
}

int32_t WrappedQ12(int32_t angle) {
  return ((angle + PiQ12) % (2 * PiQ12) + 2 * PiQ12) % (2 * PiQ12) - PiQ12;
}

// The angle is that of an arc tangent, and so pi at most.
float Wrapped(float angle) {
  return angle >= std::numbers::pi_v<float> ? -angle : angle;
}

}  // namespace

LimbAngles<int32_t> ComputeArmAnglesFixedPoint(const Frame3DFP& torso, const Vector3DFP& shoulder,
                                               const Vector3DFP& elbow, const Vector3DFP& hand, int side) {
  if (elbow == shoulder || hand == elbow) return {.degenerate = true};
  const Vector3DFP upperArm = UnitVector(elbow - shoulder, UnitBits), forearm = UnitVector(hand - elbow, UnitBits);

  const Vector3DFP bend = CrossAndShift(upperArm, forearm, UnitBits);
  const bool degenerate = RoundedLength(bend) < (Dot(upperArm, forearm) > 0 ? StraightArmSineQ12 : FoldedArmSineQ12);
  const Vector3DFP normal = degenerate ? SomePerpendicular(upperArm) : UnitVector(bend, UnitBits);

  // A shoulder's axes are outwards, forwards, and up on the right but down on the left.
  const int32_t sign = side == LeftSide ? -1 : 1;
  const Vector3DFP outwards = torso.AxisQ12(0) * sign, forwards = -torso.AxisQ12(2), vertical = torso.AxisQ12(1) * sign;
  const auto atShoulder = [&](const Vector3DFP& v) {
    return Vector3DFP{RoundShift(Dot(outwards, v), UnitBits), RoundShift(Dot(forwards, v), UnitBits),
                      RoundShift(Dot(vertical, v), UnitBits)};
  };
  const auto euler =
      EulerAnglesQ12(atShoulder(upperArm), atShoulder(CrossAndShift(normal, upperArm, UnitBits)), atShoulder(normal));
  const int32_t twist = sign * euler[0], sinking = sign * euler[1], swing = euler[2];

  if (sinking < UpperPoleQ12) return {{WrappedQ12(twist + swing), sinking, 0}, degenerate};
  if (sinking > LowerPoleQ12) return {{WrappedQ12(twist - swing), sinking, 0}, degenerate};
  return {{WrappedQ12(twist), sinking, WrappedQ12(swing)}, degenerate};
}

LimbAngles<float> ComputeLegAngles(const Frame3D& torso, const XnVector3D& thigh, const XnVector3D& shin, int side,
                                   bool tracked) {
  const XnVector3D bend = Cross(thigh, shin);
  const float limitDeg = Dot(thigh, shin) <= 0 ? FoldedLegDeg : tracked ? StraightTrackedLegDeg : StraightLegDeg;
  const bool degenerate = Length(bend) < std::sin(ToRadians(limitDeg));
  const XnVector3D normal = degenerate ? Perpendicular(thigh) : Normalize3(bend);

  // A hip's axes are down, backwards and to the left.
  const Frame3D hip{.orientation = FromColumns(-torso.Axis(1), torso.Axis(2), -torso.Axis(0))};
  const auto euler = EulerAngles(hip.DirectionToLocal(thigh), hip.DirectionToLocal(Cross(normal, thigh)),
                                 hip.DirectionToLocal(normal));
  const float sign = side == LeftSide ? -1 : 1;
  return {{Wrapped(sign * euler[0]), sign * euler[1], Wrapped(euler[2])}, degenerate};
}

LimbAngles<float> ComputeLegAnglesOfJoints(const Frame3D& torso, const XnPoint3D& hip, const XnPoint3D& knee,
                                           const XnPoint3D& foot, int side, bool tracked) {
  if (Distance3(hip, knee) < 1 || Distance3(knee, foot) < 1) return {.degenerate = true};
  return ComputeLegAngles(torso, Normalize3(knee - hip), Normalize3(foot - knee), side, tracked);
}
