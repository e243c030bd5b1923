/*
 * Checks the crossing, exchange and overlap decisions on poses built joint by joint. The leg cases
 * are given in the torso's frame and repeated for three headings, which must not change an answer.
 * The overlap cases set only the fixed-point joints, since nothing else is read there.
 */
#include "Research/NewFeatureExtraction/BodyParts/LimbOverlap.h"

#include <gtest/gtest.h>

#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

TEST(LimbOverlapTest, BothMethodsTellCrossedLegsInTheTorsosOwnFrame) {
  const struct {
    XnPoint3D leftKnee;  // the right one is at (0, -650, 0)
    float leftFootX;     // the right one is at 0
    bool thighsCross, kneesExchanged;
  } cases[] = {{{-150, -650, 0}, -150, false, false}, {{80, -650, 20}, 100, true, false},
               {{90, -650, 20}, 100, true, true},     {{90, -650, 20}, -10, false, true},
               {{120, -650, -250}, 100, true, false}, {{115, -400, 0}, 100, true, true},
               {{-10, -650, 0}, 100, false, false}};
  for (const float heading : {0.0f, 1.5707964f, 3.1415927f}) {
    for (const auto& c : cases) {
      SkeletonPose pose;
      pose.torso = {{100, 0, 2500}, RotationAboutAxis({0, 1, 0}, heading)};
      pose.PlaceShouldersAndHips({.hipWidth = 300});
      pose.legs[LeftSide].middle = pose.torso.ToWorld(c.leftKnee);
      pose.legs[LeftSide].end = pose.torso.ToWorld({c.leftFootX, -1100, 0});
      pose.legs[RightSide].middle = pose.torso.ToWorld({0, -650, 0});
      pose.legs[RightSide].end = pose.torso.ToWorld({0, -1100, 0});
      // The joints above were set as floats; without this call both functions would read old
      // fixed-point values.
      pose.UpdateFixedPoint();
      EXPECT_EQ(DoThighsCross(pose), c.thighsCross) << &c - cases;
      // The limit is 90 mm here, so a left knee at 80 is not exchanged and one at 90 is. The knee
      // at z = -250 has changed sides, but its thigh is too far from the other.
      EXPECT_EQ(AreKneesExchanged(pose, 300), c.kneesExchanged) << &c - cases;
    }
  }
}

TEST(LimbOverlapTest, LimbsOverlapWhenTheyAreNearInSpaceAndAlikeInThePicture) {
  const WorldPointConverter converter(160, 120, 0.1042f, 120, 10000);
  const auto limb = [](const Vector3DFP& middle, const Vector3DFP& end) {
    LimbPose pose;
    pose.middleFP = middle;
    pose.endFP = end;
    return pose;
  };
  const LimbPose upright = limb({0, 0, 2000}, {0, 300, 2000});
  // The limb 200 mm behind fails in space, the one at a right angle fails in the picture although
  // they share a joint, and the last has a mean depth of 0.
  const struct {
    LimbPose other;
    bool overlaps;
  } cases[] = {{limb({60, 0, 2000}, {60, 300, 2000}), true},  {limb({60, 300, 2000}, {60, 0, 2400}), true},
               {limb({0, 100, 2000}, {30, 200, 2000}), true}, {limb({0, 0, 2200}, {0, 300, 2200}), false},
               {limb({0, 0, 2000}, {300, 0, 2000}), false},   {limb({200, 0, 2000}, {200, 300, 2000}), false},
               {limb({0, 0, 2000}, {0, 0, -2000}), false}};
  for (const auto& c : cases) {
    EXPECT_EQ(DoLowerLimbsOverlap(converter, upright, c.other, 150), c.overlaps) << &c - cases;
    // Swapping the limbs must not change the answer.
    EXPECT_EQ(DoLowerLimbsOverlap(converter, c.other, upright, 150), c.overlaps) << &c - cases;
  }
}

}  // namespace
