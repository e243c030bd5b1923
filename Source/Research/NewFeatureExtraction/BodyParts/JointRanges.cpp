#include "Research/NewFeatureExtraction/BodyParts/JointRanges.h"

#include <array>

#include "Research/NewFeatureExtraction/Model/Joint.h"
#include "SensorUtilities/Geometry/Angles.h"
#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

// What a shoulder or hip can do, on the right side of a torso that is not turned.
struct JointRange {
  XnVector3D rest;              // the upper half of the limb
  XnVector3D second;            // where it swings at a bearing of 90 degrees; at 0 it swings forward
  XnVector3D bend;              // the lower half at rest
  std::array<int, 8> swingDeg;  // how far it gets from its rest, at the bearings 0, 45, ... 315 degrees
  int minTwistDeg;
  int maxTwistDeg;
};

// Wider is not better: a skeleton that is back to front turns round only when these refuse one of its arms.
constexpr JointRange Shoulder{{1, 0, 0}, {0, 1, 0}, {0, 0, -1}, {140, 125, 110, 75, 65, 100, 105, 130}, -100, 125};
constexpr JointRange Hip{{0, -1, 0}, {1, 0, 0}, {0, 0, 1}, {145, 135, 85, 60, 50, 40, 40, 85}, -55, 70};

constexpr XnVector3D Forward{0, 0, -1};
constexpr int ToleranceDeg = 10;  // beyond the range, for a tracked limb
constexpr int TwistStepDeg = 5;
constexpr JointLimitTable::Bins BinCounts{64, 32, 64};

float SwingLimitDeg(const JointRange& range, int bearingDeg) {
  constexpr int SectorDeg = 45;
  const int sector = bearingDeg / SectorDeg;
  const int from = range.swingDeg[sector], to = range.swingDeg[(sector + 1) % range.swingDeg.size()];
  return from + static_cast<float>((to - from) * (bearingDeg % SectorDeg)) / SectorDeg;
}

// Calls visit(upper, lower, value) for a limb that is bent at a right angle, all over the range and a little beyond.
template <class Visit>
void Sweep(const JointRange& range, Visit visit) {
  for (int bearing = 0; bearing < 360; ++bearing) {
    const XnVector3D axis =
        Cross(range.rest, Forward * std::cos(ToRadians(bearing)) + range.second * std::sin(ToRadians(bearing)));
    const float limit = SwingLimitDeg(range, bearing);
    for (int swing = 0; swing <= limit + ToleranceDeg; ++swing) {
      const XnVector3D upper = RotateAboutAxis(range.rest, axis, ToRadians(swing));
      const XnVector3D bend = RotateAboutAxis(range.bend, axis, ToRadians(swing));
      for (int twist = range.minTwistDeg - ToleranceDeg; twist <= range.maxTwistDeg + ToleranceDeg;
           twist += TwistStepDeg) {
        const bool isWithin = swing <= limit && range.minTwistDeg <= twist && twist <= range.maxTwistDeg;
        visit(upper, RotateAboutAxis(bend, upper, ToRadians(twist)),
              isWithin ? JointLimitTable::Allowed : JointLimitTable::Tolerated);
      }
    }
  }
}

}  // namespace

JointLimits MakeJointLimits() {
  JointLimits limits{JointLimitTable(BinCounts), JointLimitTable(BinCounts)};
  Sweep(Shoulder, [&](const XnVector3D& upperArm, const XnVector3D& forearm, int8_t value) {
    constexpr float LengthMm = 1000;  // so long that whole millimetres do not blur the direction
    const Vector3DFP elbow = ToFixedPoint(upperArm * LengthMm, 0),
                     hand = ToFixedPoint((upperArm + forearm) * LengthMm, 0);
    limits.shoulder.PermitFixedPoint(ComputeArmAnglesFixedPoint({}, {}, elbow, hand, RightSide), value);
  });
  Sweep(Hip, [&](const XnVector3D& thigh, const XnVector3D& shin, int8_t value) {
    limits.hip.Permit(ComputeLegAngles({}, thigh, shin, RightSide, false), value);
  });
  return limits;
}
