#include "Gestures/ZorFocusGestureTrajectory.h"

#include <gtest/gtest.h>

#include "Geometry/Vector3.h"

namespace {

constexpr int64_t FrameTime = 40000;  // microseconds

// A hand at a steady 1000 mm/s along x, seen in the given frames.
void See(ZorFocusGestureTrajectory& trajectory, std::initializer_list<uint32_t> frameIds) {
  for (const uint32_t frameId : frameIds) {
    trajectory.AddPoint({static_cast<float>(frameId) * 40, 0, 1000}, frameId, frameId * FrameTime);
    trajectory.UpdateVelocity(frameId);
  }
}

TEST(ZoTrajectoryTest, SlotsOfMissedFramesAreEmpty) {
  ZorFocusGestureTrajectory trajectory(false);
  for (uint32_t frameId = 1; frameId <= 100; ++frameId)
    See(trajectory, {frameId});
  See(trajectory, {104});
  for (const uint32_t missed : {101u, 102u, 103u})
    EXPECT_TRUE(trajectory[ZoTrajectory::SlotOf(missed)].IsEmpty()) << missed;
  EXPECT_EQ(trajectory[ZoTrajectory::SlotOf(15)].frameId, 15u);
  EXPECT_NEAR(trajectory.Newest().velocity.X, 1000, 1);
}

TEST(ZoTrajectoryTest, VelocityReachesBackOverFourMissedFrames) {
  for (const auto& [next, isKnown] : {std::pair{15u, true}, {16u, false}}) {
    ZorFocusGestureTrajectory trajectory(false);
    See(trajectory, {10, next});
    EXPECT_EQ(trajectory.Newest().HasVelocity(), isKnown) << next;
  }
}

TEST(ZoTrajectoryTest, VelocityIsSmoothedByTheNextOne) {
  ZorFocusGestureTrajectory trajectory(false);
  See(trajectory, {10, 11});
  trajectory.AddPoint({440, 0, 1000}, 12, 12 * FrameTime);  // stopped
  trajectory.UpdateVelocity(12);
  EXPECT_NEAR(trajectory[11].velocity.X, 500, 1);
  EXPECT_EQ(trajectory[12].velocity.X, 0);
}

// A hand that is still followed after a gesture must not count as the newest of two.
TEST(ZorFocusGestureTrajectoryTest, StartsAnewAfterAClear) {
  ZorFocusGestureTrajectory trajectory(true);
  See(trajectory, {20, 19, 18});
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
  See(trajectory, {30, 31});
  EXPECT_EQ(trajectory.StartFrame(), 30u);
}

TEST(ZorFocusGestureTrajectoryTest, HandSizeIsThe70thPercentileAndOutlivesAClear) {
  ZorFocusGestureTrajectory trajectory(false);
  EXPECT_EQ(trajectory.GetHandSize().height, 0);
  for (uint32_t frameId = 1; frameId <= 100; ++frameId)  // the first ten are forgotten: 11 to 100 remain
    trajectory.AddHandExtents(
        frameId, {frameId % 2 ? 1.0f : static_cast<float>(frameId), frameId % 2 ? static_cast<float>(frameId) : 1.0f});
  trajectory.Clear();
  EXPECT_EQ(trajectory.GetHandSize().height, 11 + 63);
  EXPECT_FLOAT_EQ(trajectory.GetHandSize().width, 0.8f * (11 + 63));
}

}  // namespace
