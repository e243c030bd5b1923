/*
 * Checks what a clear takes from a trajectory and what it leaves. Points, progress, the lost flag
 * and the analysis must go and the id must grow, while the hand's sizes stay. The second test also
 * pins the size estimate to exact numbers.
 */
#include "HandAnalysis/Gestures/ZorFocusGestureTrajectory.h"

#include <gtest/gtest.h>

namespace {

// A hand that is still followed after a gesture must not count as the newest of two.
TEST(ZorFocusGestureTrajectoryTest, StartsAnewAfterAClear) {
  ZorFocusGestureTrajectory trajectory(true);
  // The frames are added newest first, and StartFrame must still give 20, the first one added.
  for (const uint32_t frameId : {20, 19, 18})
    trajectory.AddPoint({0, 0, 1000}, frameId, frameId * 40000);
  trajectory.SetLastFrame(20);
  EXPECT_EQ(trajectory.StartFrame(), 20u);
  trajectory.Progress(GestureType::Wave).turns = 3;
  trajectory.SetLost();
  const uint32_t id = trajectory.TrajectoryId();

  trajectory.Clear();
  EXPECT_GT(trajectory.TrajectoryId(), id);
  EXPECT_EQ(trajectory.LastFrame(), ZoTrajectory::NoFrame);
  EXPECT_EQ(trajectory.Progress(GestureType::Wave).turns, 0);
  EXPECT_FALSE(trajectory.IsLost());
  EXPECT_TRUE(trajectory.Analysis().Window().empty());
  for (const uint32_t frameId : {30, 31})
    trajectory.AddPoint({0, 0, 1000}, frameId, frameId * 40000);
  EXPECT_EQ(trajectory.StartFrame(), 30u);
}

TEST(ZorFocusGestureTrajectoryTest, HandSizeIsThe70thPercentileAndOutlivesAClear) {
  ZorFocusGestureTrajectory trajectory(false);
  EXPECT_EQ(trajectory.GetHandSize().height, 0);
  for (uint32_t frameId = 1; frameId <= 100; ++frameId)  // the first ten are forgotten: 11 to 100 remain
    trajectory.AddHandExtents(
        frameId, {frameId % 2 ? 1.0f : static_cast<float>(frameId), frameId % 2 ? static_cast<float>(frameId) : 1.0f});
  trajectory.Clear();
  // Sorted, the 90 sizes run from 11 to 100, and index 90 * 0.7 = 63 holds 74. The width is
  // derived from it as 59.2.
  EXPECT_EQ(trajectory.GetHandSize().height, 11 + 63);
  EXPECT_FLOAT_EQ(trajectory.GetHandSize().width, 0.8f * (11 + 63));
}

}  // namespace
