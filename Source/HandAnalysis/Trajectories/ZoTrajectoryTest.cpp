/*
 * Checks on short series of frames how ZoTrajectory empties the slots of missed frames and works
 * out velocities, with See adding each point and updating its velocity before the next.
 */
#include "HandAnalysis/Trajectories/ZoTrajectory.h"

#include <gtest/gtest.h>

namespace {

constexpr int64_t FrameTime = 40000;  // microseconds

// A hand at a steady 1000 mm/s along x, seen in the given frames.
void See(ZoTrajectory& trajectory, std::initializer_list<uint32_t> frameIds) {
  for (const uint32_t frameId : frameIds) {
    // 40 mm in each frame of 40 ms make the 1000 mm/s.
    trajectory.AddPoint({static_cast<float>(frameId) * 40, 0, 1000}, frameId, frameId * FrameTime);
    trajectory.UpdateVelocity(frameId);
  }
}

TEST(ZoTrajectoryTest, SlotsOfMissedFramesAreEmpty) {
  ZoTrajectory trajectory;
  for (uint32_t frameId = 1; frameId <= 100; ++frameId)
    See(trajectory, {frameId});
  See(trajectory, {104});
  // Slot 11 held frame 11, and as 11 + 90 = 101 is not above 104, adding frame 104 empties it.
  // Frame 15 stays, since 15 + 90 = 105.
  for (const uint32_t missed : {101u, 102u, 103u})
    EXPECT_TRUE(trajectory[ZoTrajectory::SlotOf(missed)].IsEmpty()) << missed;
  EXPECT_EQ(trajectory[ZoTrajectory::SlotOf(15)].frameId, 15u);
  EXPECT_NEAR(trajectory.Newest().velocity.X, 1000, 1);
}

TEST(ZoTrajectoryTest, VelocityReachesBackOverFourMissedFrames) {
  for (const auto& [next, isKnown] : {std::pair{15u, true}, {16u, false}}) {
    ZoTrajectory trajectory;
    See(trajectory, {10, next});
    EXPECT_EQ(trajectory.Newest().HasVelocity(), isKnown) << next;
  }
}

TEST(ZoTrajectoryTest, VelocityIsSmoothedByTheNextOne) {
  ZoTrajectory trajectory;
  See(trajectory, {10, 11});
  // X stays at the 440 of frame 11, so frame 12 gets 0 and frame 11 the mean of 1000 and 0.
  trajectory.AddPoint({440, 0, 1000}, 12, 12 * FrameTime);  // stopped
  trajectory.UpdateVelocity(12);
  EXPECT_NEAR(trajectory[11].velocity.X, 500, 1);
  EXPECT_EQ(trajectory[12].velocity.X, 0);
}

TEST(ZoTrajectoryTest, VelocityIsUnknownBetweenFramesOfTheSameTime) {
  ZoTrajectory trajectory;
  See(trajectory, {10});
  trajectory.AddPoint({440, 0, 1000}, 11, 10 * FrameTime);
  trajectory.UpdateVelocity(11);
  EXPECT_FALSE(trajectory.Newest().HasVelocity());
}

}  // namespace
