/*
 * Feeds the predictor poses of a figure in steady motion and compares its guess with the pose the
 * figure really has one frame later. Other tests lower single confidences or coordinates, to see
 * when the predictor becomes ready and which joints it leaves alone.
 */
#include "Research/NewFeatureExtraction/Pose/JointLinearPredictor.h"

#include "Research/NewFeatureExtraction/Pose/TestPoses.h"

using namespace TestPoses;

namespace {

// A constant step per frame, so a straight line is the exact answer: frame 5 has its origin at
// (200, 55, 2350).
SkeletonPose WalkerAt(int frame) {
  return TPose(XnPoint3D{100, 50, 2500} + XnVector3D{20, 1, -30} * static_cast<float>(frame), Yaw(25));
}

TEST(JointLinearPredictorTest, SteadyMotionIsPredictedHoweverLongTheCameraHasRun) {
  // The third start lies beyond 2^24, where a float no longer holds every whole number. The last
  // makes the ids wrap round: 0xFFFFFFFE, 0xFFFFFFFF, 2.
  for (const uint32_t start : {1u, 3000u, 20000000u, 0xFFFFFFFEu}) {
    JointLinearPredictor predictor;
    // The gaps are uneven, so the line must be drawn over frame ids and not over the count of
    // poses. One frame after the newest is frame 5.
    for (const int frame : {0, 1, 4})
      predictor.AddPose(WalkerAt(frame), start + frame);
    ASSERT_TRUE(predictor.IsReady());
    const SkeletonPose predicted = predictor.PredictPose(), truth = WalkerAt(5);
    EXPECT_TRUE(IsNear(predicted.torso.origin, truth.torso.origin)) << start;
    EXPECT_TRUE(IsNear(predicted.torso.orientation, truth.torso.orientation));
    EXPECT_TRUE(IsNear(predicted.head, truth.head));
    EXPECT_TRUE(IsNear(predicted.arms[LeftSide].end, truth.arms[LeftSide].end));
    EXPECT_TRUE(IsNear(predicted.legs[RightSide].middle, truth.legs[RightSide].middle));
  }
}

TEST(JointLinearPredictorTest, ItWaitsForThreeSureElbowsAndThenStaysReady) {
  JointLinearPredictor predictor;
  std::vector<bool> ready;
  // The 0.5 breaks the first run, so only the sixth pose completes three in a row. The final 0
  // does not take readiness back.
  for (const float confidence : {1.0f, 1.0f, 0.5f, 1.0f, 1.0f, 1.0f, 0.0f}) {
    SkeletonPose pose = TPose();
    pose.arms[RightSide].middleConfidence = confidence;
    predictor.AddPose(pose, static_cast<uint32_t>(ready.size()));
    ready.push_back(predictor.IsReady());
  }
  EXPECT_EQ(ready, (std::vector{false, false, false, false, false, true, true}));
}

TEST(JointLinearPredictorTest, WhatCannotBePredictedIsAsInTheNewestPose) {
  JointLinearPredictor predictor;
  SkeletonPose pose;
  for (int frame = 0; frame < 3; ++frame) {
    pose = WalkerAt(frame);
    pose.arms[LeftSide].endConfidence = frame == 2 ? 0.5f : 0;   // one sample
    pose.arms[RightSide].endConfidence = frame == 0 ? 0 : 0.5f;  // two
    // The whole head is then expected to stay, though Y and Z alone would have given a line.
    pose.head.X = 0;                                             // none, of one coordinate
    // The root survives the loss, so it is still predicted while the rest of the leg is not.
    if (frame == 2) Lose(pose.legs[LeftSide]);
    predictor.AddPose(pose, frame);
  }
  const SkeletonPose predicted = predictor.PredictPose(), next = WalkerAt(3);
  EXPECT_TRUE(IsNear(predicted.arms[LeftSide].end, pose.arms[LeftSide].end));
  EXPECT_EQ(predicted.arms[LeftSide].endConfidence, 0.5f);
  EXPECT_TRUE(IsNear(predicted.arms[RightSide].end, next.arms[RightSide].end));
  EXPECT_TRUE(IsNear(predicted.head, pose.head));
  EXPECT_FALSE(predicted.legs[LeftSide].present);
  EXPECT_EQ(predicted.legs[LeftSide].endConfidence, 0);
  EXPECT_TRUE(IsNear(predicted.legs[LeftSide].root, next.legs[LeftSide].root));
}

}  // namespace
