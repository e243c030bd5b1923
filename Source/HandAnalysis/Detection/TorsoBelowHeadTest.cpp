/*
 * Builds people from balls and limbs, then checks that the torso's direction follows their lean
 * and that a single limb is not taken for a torso. The direction found in the first step is the
 * input of the search for the row, as in the detector.
 */
#include "HandAnalysis/Detection/TorsoBelowHead.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "HandAnalysis/TestDepthScene.h"

namespace {

constexpr XnPoint3D Head = {0, 350, 1800};
constexpr float Degrees = std::numbers::pi_v<float> / 180;

// A head, a neck and a trunk of this half width that lean to the side of larger x.
void AddLeaningPerson(TestDepthScene& scene, float tilt, float halfWidth) {
  const XnVector3D down = {std::sin(tilt), -std::cos(tilt), 0};
  const XnVector3D across = {std::cos(tilt), std::sin(tilt), 0};
  scene.AddBall(Head, 100);
  scene.AddLimb(Head, Head + down * 200, 60);
  // Limbs 40 mm apart overlap, so the trunk's front is almost flat; a half width of 0 leaves a
  // single limb.
  for (float x = -halfWidth; x <= halfWidth; x += 40)
    scene.AddLimb(Head + down * 250 + across * x, Head + down * 700 + across * x, 90);
}

TEST(TorsoBelowHeadTest, LiesWhereTheBodyLeans) {
  for (const float tilt : {-40.0f, 0.0f, 25.0f}) {
    TestDepthScene scene(320, 240);
    AddLeaningPerson(scene, tilt * Degrees, 160);
    const ZoDepthMapContainer frame = scene.Frame(1);
    // The front of the trunk is 90 mm before its axis, at 1710 mm.
    const XnPoint3D front = Head - XnVector3D{0, 0, 90};
    const std::optional<TorsoDirection> direction = FindTorsoDirection(frame, front);
    ASSERT_TRUE(direction) << tilt;
    // Angles grow from the right over the bottom to the left, so a lean of 25 degrees to the right
    // gives 65.
    EXPECT_NEAR(direction->angle / Degrees, 90 - tilt, 6);

    const std::optional<TorsoRow> torso = FindTorsoRow(frame, front, direction->angle);
    ASSERT_TRUE(torso) << tilt;
    const XnPoint3D middle = ToWorld(frame, torso->middle, torso->row, torso->depth);
    // 400 mm is the first distance tried, and the trunk reaches that far.
    EXPECT_NEAR(Distance3(middle, front), 400, 20) << tilt;
    EXPECT_NEAR(torso->depth, 1710, 20);
    EXPECT_LT(torso->left, torso->middle);
    EXPECT_GT(torso->right, torso->middle);
  }
}

TEST(TorsoBelowHeadTest, IsWiderThanAnArm) {
  TestDepthScene scene(320, 240);
  AddLeaningPerson(scene, 0, 0);
  EXPECT_TRUE(FindTorsoDirection(scene.Frame(1), Head));
  // The limb reaches 90 mm to each side, less than the 125 mm that a torso needs.
  EXPECT_FALSE(FindTorsoRow(scene.Frame(1), Head, 90 * Degrees));
}

}  // namespace
