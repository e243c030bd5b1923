/*
 * Checks MotionModel with a torso and a right hand that move 10 mm and turn 0.2 rad between two
 * observations, with observations of equal time, and with a torso unseen for longer and longer.
 */
#include "Research/NewFeatureExtraction/Model/MotionModel.h"

#include <gtest/gtest.h>

#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

// In microseconds: 25 frames per second.
constexpr uint64_t FrameTime = 40'000;

// Both arms get the hand's place but just the right one is present, so the left shows whether
// absent limbs are ignored.
SkeletonPose TurnedAndMoved(float angle, float x) {
  SkeletonPose pose;
  pose.hasTorso = pose.arms[RightSide].present = true;
  pose.torso = {{x, 0, 2000}, RotationAboutAxis({0, 1, 0}, angle)};
  pose.arms[RightSide].end = pose.arms[LeftSide].end = {x, 100, 1800};
  return pose;
}

TEST(MotionModelTest, PartsGoOnAsTheyDid) {
  MotionModel model;
  model.AddObservation(TurnedAndMoved(0.1f, 0), FrameTime);
  model.AddObservation(TurnedAndMoved(0.3f, 10), 2 * FrameTime);
  // Two frames after the last observation, so the step of 10 mm is added twice: 10 + 20 = 30.
  model.Predict(4 * FrameTime);

  EXPECT_LT(Distance3(model.torso.predicted.origin, {30, 0, 2000}), 0.01f);
  EXPECT_LT(
      Distance3(GetColumn(model.torso.predicted.orientation, 0), GetColumn(RotationAboutAxis({0, 1, 0}, 0.7f), 0)),
      1e-3f);
  const JointMotion& hand = model.arms[RightSide].end;
  EXPECT_LT(Distance3(hand.segment.end, {30, 100, 1800}), 0.01f);
  EXPECT_EQ(hand.startFP, (Vector3DFP{10, 100, 1800}));
  // 1 / 0.08 s is 12.5, rounded up.
  EXPECT_EQ(hand.frameRate, 13);
  EXPECT_EQ(model.arms[LeftSide].end.dt, NoInterval) << "the poses had no left arm";
}

TEST(MotionModelTest, NothingMovesBetweenFramesOfTheSameTime) {
  MotionModel model;
  model.AddObservation(TurnedAndMoved(0.1f, 0), FrameTime);
  model.AddObservation(TurnedAndMoved(0.3f, 10), FrameTime);
  model.Predict(FrameTime);
  EXPECT_EQ(model.arms[RightSide].end.segment.length, 0);
  EXPECT_EQ(model.arms[RightSide].end.frameRate, 0);
  // No speed can be told from equal times, so the later observation stands.
  EXPECT_EQ(model.torso.predicted.origin, (XnPoint3D{10, 0, 2000}));
}

// One observation is enough here: the limit needs the time since it, not a speed. Time 0 counts as
// a time like others.
TEST(MotionModelTest, TheTorsoMayTurnFurtherTheLongerItWasNotSeen) {
  MotionModel model;
  model.AddObservation(TurnedAndMoved(0, 0), 0);
  model.Predict(FrameTime);  // 60 degrees
  EXPECT_EQ(model.torso.rotationLimitQ12, 2 * Frame3DFP::One);
  EXPECT_TRUE(model.IsRotationWithinLimit(TurnedAndMoved(1.0f, 0).torso));
  EXPECT_FALSE(model.IsRotationWithinLimit(TurnedAndMoved(1.1f, 0).torso));

  // 0.24 s allow 6.28 rad, which is cut to half a turn: 1 + 2 * -1 = -1. Uncut, the trace would be
  // back near 3.
  model.Predict(6 * FrameTime);  // a whole turn
  EXPECT_EQ(model.torso.rotationLimitQ12, -Frame3DFP::One);

  model.Reset();
  model.Predict(FrameTime);
  EXPECT_TRUE(model.IsRotationWithinLimit(TurnedAndMoved(3, 0).torso));
}

}  // namespace
