/*
 * Checks the angles of arms and legs against hand-worked directions, and the bends at which a limb
 * stops telling its twist. Each direction is written once for a right limb, then mirrored for the
 * left and turned with the torso, so one set of expected degrees must hold for both sides and for
 * every torso pose. Arms go through fixed point and legs through floating point, which is why
 * their tolerances differ.
 */
#include "Research/NewFeatureExtraction/BodyParts/LimbAngles.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Model/Joint.h"
#include "SensorUtilities/Geometry/Angles.h"
#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

// Directions are those of a right limb in the torso's own coordinates.
struct AngleCase {
  const char* name;
  XnVector3D upper, lower;
  std::array<float, 3> degrees;
};

// The second torso is moved and turned by 2 radians about a tilted unit axis, so an angle measured
// in world axes instead of the torso's would fail.
const Frame3D Torsos[] = {{}, {{300, 100, 2500}, RotationAboutAxis({0.6f, 0.8f, 0}, 2)}};

XnVector3D InWorld(const Frame3D& torso, const XnVector3D& v, int side) {
  return torso.DirectionToWorld(Normalize3({side == LeftSide ? -v.X : v.X, v.Y, v.Z}));
}

TEST(LimbAnglesTest, OfAnArm) {
  // In the last three cases the upper arm is beyond a pole, at 84 or -73 degrees against limits of
  // 80 and -60, so the third angle is 0 and the first takes up its turning. With the forearm
  // outwards, a twist of 180 less a swing of 90 gives 90.
  const AngleCase cases[] = {{"sideways, forearm forward", {1, 0, 0}, {0, 0, -1}, {0, 0, 0}},
                             {"sideways, forearm up", {1, 0, 0}, {0, 1, 0}, {90, 0, 0}},
                             {"forward, forearm inwards", {0, 0, -1}, {-1, 0, 0}, {0, 0, 90}},
                             {"hanging, forearm forward", {0.1f, -1, 0}, {0, 0, -1}, {0, 84, 0}},
                             {"hanging, forearm outwards", {0, -1, -0.1f}, {1, 0, 0}, {90, 84, 0}},
                             {"raised, forearm inwards", {0, 1, -0.3f}, {-1, 0, 0}, {90, -73, 0}}};
  for (const AngleCase& c : cases)
    for (const Frame3D& torso : Torsos)
      for (const int side : BothSides) {
        const XnVector3D elbow = InWorld(torso, c.upper, side) * 300,
                         hand = elbow + InWorld(torso, c.lower, side) * 300;
        const auto arm =
            ComputeArmAnglesFixedPoint(FrameToFixedPoint(torso), {}, Truncate(elbow), Truncate(hand), side);
        EXPECT_FALSE(arm.degenerate);
        // In Q12 a right angle is 6434, which this scale turns into 90. The 3 degrees of room
        // cover joints cut to whole millimetres, the approximate arc tangent and expected values
        // that are themselves rounded.
        for (int k = 0; k < 3; ++k)
          EXPECT_NEAR(arm.angles[k] * 180.0 / PiQ12, c.degrees[k], 3) << c.name << ", side " << side << ", angle " << k;
      }
}

TEST(LimbAnglesTest, OfALeg) {
  const AngleCase cases[] = {{"hanging, shin back", {0, -1, 0}, {0, 0, 1}, {0, 0, 0}},
                             {"sitting", {0, 0, -1}, {0, -1, 0}, {0, 0, -90}},
                             {"outwards, shin back", {0.5f, -0.866f, 0}, {0, 0, 1}, {0, 30, 0}}};
  for (const AngleCase& c : cases)
    for (const Frame3D& torso : Torsos)
      for (const int side : BothSides) {
        const auto leg =
            ComputeLegAngles(torso, InWorld(torso, c.upper, side), InWorld(torso, c.lower, side), side, false);
        EXPECT_FALSE(leg.degenerate);
        for (int k = 0; k < 3; ++k)
          EXPECT_NEAR(ToDegrees(leg.angles[k]), c.degrees[k], 0.01) << c.name << ", side " << side << ", angle " << k;
      }
}

TEST(LimbAnglesTest, AStraightOrFoldedLimbIsDegenerate) {
  // The first flag is for an arm and an untracked leg, which count as straight below 30 degrees;
  // the second is for a tracked leg, where the limit is 50. So 32 degrees differs between them.
  // Near folding all share a limit of 5: 173 lacks 7 and passes, 177 lacks 3 and does not.
  const struct {
    float bendDeg;
    bool degenerate, whenTracked;
  } cases[] = {{0, true, true},    {28, true, true},    {32, false, true},
               {52, false, false}, {173, false, false}, {177, true, true}};
  for (const auto& [bendDeg, degenerate, whenTracked] : cases) {
    const XnVector3D upper{0, -1, 0}, lower = RotateAboutAxis(upper, {1, 0, 0}, ToRadians(bendDeg));
    EXPECT_EQ(
        ComputeArmAnglesFixedPoint({}, {}, Truncate(upper * 300), Truncate((upper + lower) * 300), LeftSide).degenerate,
        degenerate)
        << bendDeg;
    EXPECT_EQ(ComputeLegAngles({}, upper, lower, LeftSide, false).degenerate, degenerate) << bendDeg;
    EXPECT_EQ(ComputeLegAngles({}, upper, lower, LeftSide, true).degenerate, whenTracked) << bendDeg;
  }
  EXPECT_TRUE(ComputeArmAnglesFixedPoint({}, {}, {}, {0, 300, 0}, LeftSide).degenerate);
  // The shin is half a millimetre long, below the 1 mm that is needed before its direction is
  // computed.
  EXPECT_TRUE(ComputeLegAnglesOfJoints({}, {}, {0, -400, 0}, {0, -400, 0.5f}, LeftSide, false).degenerate);
}

}  // namespace
