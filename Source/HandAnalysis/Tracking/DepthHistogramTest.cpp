/*
 * Checks that FindHandDepths ends the range between a ball and the wall behind it, but keeps the
 * wall where nothing is in front.
 */
#include "HandAnalysis/Tracking/DepthHistogram.h"

#include <gtest/gtest.h>

#include "HandAnalysis/TestDepthScene.h"

namespace {

TEST(DepthHistogramTest, CutsOffTheBodyBehindTheHand) {
  constexpr int Body = 1800;
  TestDepthScene scene(320, 240, Body);
  scene.AddBall({0, 0, 1500}, 60);
  const Array2D<int32_t> probability(240, 320, 1);
  const Rect2D box = {140, 100, 180, 140};
  const DepthRange hand = FindHandDepths(scene.Frame(1), probability, box, {1380, 1900});
  // The front of the ball is at 1500 - 60 = 1440 mm.
  EXPECT_LE(hand.min, 1440);
  EXPECT_GT(hand.max, 1500);
  EXPECT_LT(hand.max, Body - 20);

  const DepthRange wall = FindHandDepths(scene.Frame(1), probability, {0, 0, 40, 40}, {1380, 1900});
  EXPECT_TRUE(wall.Contains(Body)) << "nothing is in front of it";
}

}  // namespace
