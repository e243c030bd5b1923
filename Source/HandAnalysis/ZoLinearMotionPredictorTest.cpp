/*
 * Checks the line that the predictor draws through its last two samples, and the radius that grows
 * with the time since the last one.
 */
#include "HandAnalysis/ZoLinearMotionPredictor.h"

#include <gtest/gtest.h>

namespace {

constexpr int64_t Frame = 33333;

TEST(ZoLinearMotionPredictorTest, FollowsTheLineThroughTheLastTwoPositions) {
  ZoLinearMotionPredictor predictor;
  predictor.Reset({0, 0, 1000}, Frame);
  predictor.Update({10, -20, 1005}, 2 * Frame);
  // Frame 4 is three steps after the first sample, so 10 becomes 30. It is two frames after the
  // last, which at 1000 mm/s makes 66.7 mm.
  const auto [position, radius] = predictor.Predict(4 * Frame);
  EXPECT_NEAR(position.X, 30, 0.01);
  EXPECT_NEAR(position.Y, -60, 0.01);
  EXPECT_NEAR(position.Z, 1015, 0.01);
  EXPECT_NEAR(radius, 66.7, 0.1);
}

TEST(ZoLinearMotionPredictorTest, StaysWhereThereIsNoMotion) {
  ZoLinearMotionPredictor predictor;
  // The last time is still NoTime, so the elapsed time comes out negative and the minimum of one
  // frame counts.
  EXPECT_NEAR(predictor.Predict(5 * Frame).radius, 33.3, 0.1) << "nothing is known yet";
  predictor.Reset({10, 20, 1000}, 5 * Frame);
  EXPECT_EQ(predictor.Predict(5 * Frame).position.X, 10);
  EXPECT_NEAR(predictor.Predict(5 * Frame).radius, 33.3, 0.1) << "never less than a hand's path in one frame";
  EXPECT_NEAR(predictor.Predict(5 * Frame + 500000).radius, 500, 0.1);
  predictor.Update({30, 20, 1000}, 5 * Frame);
  EXPECT_EQ(predictor.Predict(6 * Frame).position.X, 30) << "two positions at one time";
}

}  // namespace
