/*
 * Feeds BodyScale made-up skeletons frame by frame and checks when it fixes a user's size, what it
 * has measured by then and what keeps it from settling. Figure places the joints as shares of a
 * height, and the fixture repeats one skeleton until the sizes are fixed or a limit is reached.
 * The expected frame counts are exact, so they shift with the way lengths are gathered and judged.
 * PairLength is tested on its own at the end.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/BodyScale.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/LearnedSearch/TestLbsModel.h"

namespace {

using enum LbsSlot::Index;

// Somebody with level upper arms and raised forearms. At the usual length of these, arms and body tell the same height.
LbsJointStates Figure(float height, float armBoneShare = 1 / 6.45f) {
  LbsJointStates joints;
  const auto set = [&](int left, int right, float x, float y) {
    joints[left] = {.position = {-x * height, y * height, 3000}, .onUser = true};
    joints[right] = {.position = {x * height, y * height, 3000}, .onUser = true};
  };
  set(Head, Head, 0, 0.94f);
  set(Neck, Neck, 0, 0.81f);
  set(LeftShoulder, RightShoulder, 0.09f, 0.81f);
  set(LeftElbow, RightElbow, 0.09f + armBoneShare, 0.81f);
  set(LeftHand, RightHand, 0.09f + armBoneShare, 0.81f + armBoneShare);
  set(LeftHip, RightHip, 0.09f, 0.52f);
  set(LeftKnee, RightKnee, 0.09f, 0.28f);
  set(LeftFoot, RightFoot, 0.09f, 0.05f);
  return joints;
}

class BodyScaleTest : public testing::Test {
protected:
  static constexpr int Never = 1000;

  // Starts from a reset, so that one test can try several figures in turn. Each frame must be
  // accepted, and a result of Never means that the limit was reached.
  int FramesUntilFixed(const LbsJointStates& joints, int depth = 3000) {
    scale.Reset();
    int frames = 0;
    while (frames < Never && !scale.Sizes().fixed)
      EXPECT_TRUE(scale.EstimateBodyScale(joints, depth, ++frames));
    return frames;
  }

  BodyScale scale{LbsParameters(TestLbsParameterFile(), QQVGA), QQVGA};
};

TEST_F(BodyScaleTest, ASteadyFigureIsMeasuredAndThenNothingChanges) {
  EXPECT_EQ(FramesUntilFixed(Figure(1600)), 80);
  // The sizes are fixed by now, so a much smaller figure must leave them as they are.
  for (int frame = 100; frame < 200; ++frame)
    scale.EstimateBodyScale(Figure(1200), 3000, frame);
  const LbsBodySizes& sizes = scale.Sizes();
  EXPECT_NEAR(sizes.armHeight, 1600, 1);
  EXPECT_NEAR(sizes.bodyHeight, 1600, 10);
  EXPECT_NEAR(sizes.shoulderWidth, 0.18 * 1600, 1);
  EXPECT_NEAR(sizes.lowerLegLength, 0.23 * 1600, 1);
  EXPECT_NEAR(sizes.headToNeck, 0.13 * 1600, 1);
  EXPECT_FLOAT_EQ(scale.Factor(), 2000 / sizes.height);
  // The factor is about 2000 / 1600 = 1.25, so the forearm of 1600 / 6.45 = 248 mm becomes about
  // 310 mm.
  EXPECT_NEAR(scale.ExpectedBoneLengths()[LeftHand], 320, 10);
}

TEST_F(BodyScaleTest, WhatHoldsTheFixingUp) {
  const auto changed = [](auto change) {
    LbsJointStates joints = Figure(1600);
    change(joints);
    return joints;
  };
  // Arm bones of 0.17 * 1600 = 272 mm instead of 248 only delay the fixing.
  EXPECT_EQ(FramesUntilFixed(Figure(1600, 0.17f)), 301);
  EXPECT_EQ(FramesUntilFixed(changed([](auto& joints) { joints[LeftKnee].position = joints[LeftHip].position; })), 601);
  EXPECT_EQ(FramesUntilFixed(Figure(1600), 1300), Never);
  EXPECT_EQ(FramesUntilFixed(changed([](auto& joints) { joints[RightHand].onUser = false; })), Never);
  EXPECT_EQ(FramesUntilFixed(changed([](auto& joints) { joints[RightShoulder].position.Z += 300; })), Never);
  // The upper arm keeps a usual length of about 246 mm, but the forearm now spans about 550 mm
  // instead of 248.
  EXPECT_EQ(FramesUntilFixed(changed([](auto& joints) { joints[LeftElbow].position = {-150, 1050, 3000}; })), Never);
}

TEST_F(BodyScaleTest, AFigureThatStillGrowsIsNotFixed) {
  for (int frame = 1; frame < 200; ++frame)
    scale.EstimateBodyScale(Figure(1500 + 1.5f * static_cast<float>(frame)), 3000, frame);
  EXPECT_FALSE(scale.Sizes().fixed);
}

TEST_F(BodyScaleTest, GiantsAndDollsAreRefused) {
  for (const float height : {2600.0f, 600.0f}) {
    scale.Reset();
    EXPECT_FALSE(scale.EstimateBodyScale(Figure(height), 3000, 1));
  }
}

TEST(BoneStatisticsTest, APairsLengthComesFromTheSidesThatAreTrusted) {
  const auto bone = [](float length, int count) {
    BoneStatistics statistics;
    for (int frame = 0; frame < count; ++frame)
      statistics.Observe(length, true, 0.1f, frame);
    return statistics;
  };
  EXPECT_EQ(PairLength(bone(300, 50), bone(320, 50), 0.1f, BonePairRule::Longer), 320);
  EXPECT_EQ(PairLength(bone(300, 50), bone(320, 50), 0.1f, BonePairRule::Mean), 310);
  EXPECT_EQ(PairLength(bone(300, 50), bone(320, 49), 0.1f, BonePairRule::Longer), 300);
  // Neither side has 50 samples, so both count by their number: (30 * 300 + 10 * 320) / 40 = 305.
  EXPECT_EQ(PairLength(bone(300, 30), bone(320, 10), 0.1f, BonePairRule::Longer), 305);
  EXPECT_EQ(PairLength({}, {}, 0.1f, BonePairRule::Mean), 250);
}

}  // namespace
