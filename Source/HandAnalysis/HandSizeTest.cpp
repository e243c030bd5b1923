/*
 * Measures a ball of 60 mm radius in front of a wall, whose outline must come out about 120 mm
 * wide and high.
 */
#include "HandAnalysis/HandSize.h"

#include <gtest/gtest.h>

#include "HandAnalysis/TestDepthScene.h"

namespace {

TEST(MeasureHandSizeTest, MeasuresUpToTheNextStepInDepth) {
  constexpr XnPoint3D Hand = {0, 0, 1500};
  TestDepthScene scene(640, 480);
  scene.AddBall(Hand, 60);
  const HandSize size = MeasureHandSize(scene.Frame(1), Hand, Rect2D::Whole(640, 480));
  EXPECT_NEAR(size.width, 120, 6);
  EXPECT_NEAR(size.height, 120, 6);
  // The bounds leave about ten columns to the left of the center.
  EXPECT_LT(MeasureHandSize(scene.Frame(1), Hand, {310, 0, 640, 480}).width, 90) << "and not beyond the bounds";
}

}  // namespace
