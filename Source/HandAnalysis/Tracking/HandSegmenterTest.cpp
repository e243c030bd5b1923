/*
 * Checks the pointing direction and the step from elbow to hand on drawn scenes, with a ball as
 * the hand and a limb as the forearm. Each test feeds a new segmenter one or two frames without a
 * partition.
 */
#include "HandAnalysis/Tracking/HandSegmenter.h"

#include <gtest/gtest.h>

#include "HandAnalysis/TestDepthScene.h"

namespace {

constexpr XnPoint3D Hand = {0, 0, 1500};

// A hand at the end of a forearm that comes from this direction.
void AddArm(TestDepthScene& scene, const XnVector3D& from) {
  scene.AddBall(Hand, 60);
  scene.AddLimb(Hand, Hand + from * 400, 35);
}

TEST(HandSegmenterTest, PointsAwayFromTheArm) {
  for (const XnVector3D& from : {XnVector3D{0, -1, 0}, {1, 0, 0}, {-1, 0, 0}, {0.7f, -0.7f, 0}}) {
    TestDepthScene scene;
    AddArm(scene, from);
    HandSegmenter segmenter;
    segmenter.Track(scene.Frame(1), nullptr, Hand, 1);
    // A dot product above 0.95 lets the direction be off by about 18 degrees.
    EXPECT_GT(Dot(segmenter.Direction(), -from), 0.95f) << from;
  }
}

TEST(HandSegmenterTest, PointsAtTheCameraWithTheArmBehind) {
  TestDepthScene scene;
  AddArm(scene, {0, -0.5f, 0.86f});
  HandSegmenter segmenter;
  segmenter.Track(scene.Frame(1), nullptr, Hand, 1);
  EXPECT_LT(segmenter.Direction().Z, -0.5f) << segmenter.Direction();
}

TEST(HandSegmenterTest, TurnsByThirtyDegreesAFrame) {
  TestDepthScene scene;
  AddArm(scene, {0, -1, 0});
  HandSegmenter segmenter;
  segmenter.Track(scene.Frame(1), nullptr, Hand, 1);
  const XnVector3D up = segmenter.Direction();
  scene.Clear();
  AddArm(scene, {1, 0, 0});
  segmenter.Track(scene.Frame(2), nullptr, Hand, 1);
  // The arm has swung by 90 degrees, so one frame covers only a third of the way; 0.05 rad is
  // about 3 degrees.
  EXPECT_NEAR(std::acos(Dot(segmenter.Direction(), up)), 30 * M_PI / 180, 0.05);
}

TEST(HandSegmenterTest, MovesFromTheElbowUpToTheHand) {
  TestDepthScene scene;
  // The followed position, at height 0, is near the lower end of this limb, so the longer part
  // goes up from it.
  scene.AddLimb({0, 300, 1500}, {0, -90, 1500}, 40);
  HandSegmenter segmenter;
  const std::optional<XnPoint3D> moved = segmenter.Track(scene.Frame(1), nullptr, Hand, 1);
  ASSERT_TRUE(moved);
  EXPECT_NEAR(moved->X, 0, 15);
  // The limb's axis ends at 300 and its radius adds 40; the hand is expected 100 mm below that
  // top.
  EXPECT_NEAR(moved->Y, 340 - 100, 15);
  EXPECT_GT(segmenter.Direction().Y, 0.95f);
}

TEST(HandSegmenterTest, FindsNoArmOnAWall) {
  TestDepthScene scene;
  HandSegmenter segmenter;
  EXPECT_FALSE(segmenter.Track(scene.Frame(1), nullptr, {0, 0, 2500}, 1));
  EXPECT_EQ(segmenter.Direction().Z, -1);
}

}  // namespace
