/*
 * Feeds positions along X to the smoothing and checks when the answer rests, trails or starts
 * afresh.
 */
#include "HandAnalysis/Tracking/HandSmoothing.h"

#include <gtest/gtest.h>

namespace {

TEST(HandSmoothingTest, HoldsATremblingHandStill) {
  HandSmoothing smoothing;
  smoothing.SetFactor(0.1f);
  EXPECT_EQ(smoothing.Smooth(1, {100, 0, 1000}).X, 100);
  // The means stay within 2.5 mm of 100, far less than the 10 mm allowed.
  for (const float x : {105.0f, 96.0f, 104.0f, 95.0f})
    EXPECT_EQ(smoothing.Smooth(1, {x, 0, 1000}).X, 100);
}

TEST(HandSmoothingTest, FollowsAMovingHandAtADistance) {
  HandSmoothing smoothing;
  smoothing.SetFactor(0.1f);
  float smoothed = 0;
  for (int i = 0; i < 10; ++i)
    smoothed = smoothing.Smooth(1, {30.0f * i, 0, 1000}).X;
  // 10 mm behind the mean of the last three positions, which is 30 mm behind the hand.
  EXPECT_NEAR(smoothed, 30 * 9 - 40, 0.01);
}

TEST(HandSmoothingTest, StartsAnewWithEveryHandAndAfterBeingOff) {
  HandSmoothing smoothing;
  EXPECT_EQ(smoothing.Smooth(1, {5, 0, 1000}).X, 5);
  smoothing.SetFactor(0.5f);
  smoothing.Smooth(1, {0, 0, 1000});
  EXPECT_EQ(smoothing.Smooth(2, {30, 0, 1000}).X, 30);
  // The mean of 0 and 30 is 15, within the limit of 50 mm, so hand 1 stays at 0.
  EXPECT_EQ(smoothing.Smooth(1, {30, 0, 1000}).X, 0);
  smoothing.Forget(1);
  EXPECT_EQ(smoothing.Smooth(1, {30, 0, 1000}).X, 30);
  smoothing.SetFactor(0);
  smoothing.SetFactor(0.5f);
  // Switching off dropped hand 2; otherwise the mean of 30 and 60 would leave it at 30.
  EXPECT_EQ(smoothing.Smooth(2, {60, 0, 1000}).X, 60);
}

}  // namespace
