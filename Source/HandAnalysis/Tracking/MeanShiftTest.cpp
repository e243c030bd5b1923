#include "HandAnalysis/Tracking/MeanShift.h"

#include <gtest/gtest.h>

#include "HandAnalysis/TestDepthScene.h"

namespace {

// A flat hand in front of a wall: 60 mm to every side of its middle.
class MeanShiftTest : public testing::Test {
protected:
  static constexpr XnPoint3D Middle = {0, 0, 1500};

  MeanShiftTest() {
    const Rect2D pixels = {149, 109, 171, 131};  // of 5.2 mm
    scene.Depth().Fill(pixels, 1500);
    probability.Fill(pixels, 1000);
    settings.maxIterations = 20;
    settings.convergenceDistance = 1;
    settings.search = {{-45, -45, -45, 45, 45, 45}, {-120, -120, -120, 120, 120, 120}};
    hand.position = Middle;
    hand.mapBox = Rect2D::Whole(320, 240);
  }
  int Run(const XnVector3D& direction) {
    const ZoDepthMapContainer frame = scene.Frame(1);
    hand.region = ComputeSearchRegion(frame, hand.position, 33, Middle, settings.search);
    return Converge(frame, probability, settings, 33, Middle, direction, hand);
  }

  TestDepthScene scene{320, 240};
  Array2D<int32_t> probability{240, 320, 0};
  MeanShiftSettings settings;
  HandSearch hand;
};

TEST_F(MeanShiftTest, IsDrawnToTheTipOfTheHand) {
  // From there the weights on both sides are even: the integral of x * (0.5 + x / 300)^2 from -60 - p to 60 - p is 0.
  constexpr float Tip = 17;
  for (const XnVector3D& direction : {XnVector3D{0, 1, 0}, {0, -1, 0}, {1, 0, 0}, {-1, 0, 0}, {0, 0, -1}}) {
    hand.position = Middle;
    EXPECT_GT(Run(direction), 0);
    EXPECT_NEAR(hand.position.X, Tip * direction.X, 4) << direction;
    EXPECT_NEAR(hand.position.Y, Tip * direction.Y, 4) << direction;
  }
}

TEST_F(MeanShiftTest, LosesAHandThatIsNotThere) {
  hand.position = {500, 0, 1500};
  EXPECT_EQ(Run({0, 1, 0}), -1);
  hand.position = {0, 0, -10};
  EXPECT_EQ(Run({0, 1, 0}), -1);
}

TEST_F(MeanShiftTest, MeasuresTheHandEvenWithoutASearch) {
  settings.maxIterations = 0;
  EXPECT_EQ(Run({0, 1, 0}), 0);
  EXPECT_EQ(hand.position, Middle);
  EXPECT_TRUE(hand.handBounds.Contains(Middle));
}

}  // namespace
