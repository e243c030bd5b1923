/*
 * Tests the flags and the smoothing on one joint, the head, against a flat user whose edge is
 * known. The fixture holds the picture, and each test writes a position into head, runs one step
 * and reads back what it left. Each smoothing case builds a new JointSmoothing, so that no history
 * passes from one to the next.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/JointSmoothing.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/LearnedSearch/TestLbsModel.h"

namespace {

// The user is a board at 3 m that ends in the middle of the picture, at x = 0.
class JointSmoothingTest : public testing::Test {
protected:
  // The depth is 3000 in the whole picture, so the labels alone tell the user from what lies
  // beside him.
  JointSmoothingTest() { labels.Fill(input.box, 1); }

  const LbsCamera camera{QQVGA, TestShiftTables(), 3600};
  const Array2D<uint16_t> depths{120, 160, 3000};
  Array2D<uint16_t> labels{120, 160};
  const LbsInput input{1, depths, {}, labels, {}, 1, {20, 20, 79, 100}, {}};
  LbsJointStates joints;
  LbsJointState& head = joints[LbsSlot::Head];
};

TEST_F(JointSmoothingTest, JointsAreCheckedAgainstSurfaceAndPicture) {
  LbsRandom random;
  LbsUserRegion region;
  ASSERT_TRUE(region.Measure(input, random));
  // The cases close in on the limits: 90 mm behind the surface is still on the user and 110 mm is
  // not; 25 mm beside his edge is, and 70 mm is not.
  const struct {
    XnPoint3D position;
    bool onUser, rejected;
  } cases[] = {{{-300, 0, 3090}, true, false}, {{-300, 0, 3110}, false, false}, {{25, 0, 3000}, true, false},
               {{70, 0, 3000}, false, false},  {{0, 1400, 3000}, false, false}, {{0, 1500, 3000}, false, true}};
  for (const auto& [position, onUser, rejected] : cases) {
    head.position = position;
    CheckJointsOnUser(input, region, camera, joints);
    EXPECT_EQ(head.onUser, onUser) << position.X << " " << position.Z;
    EXPECT_EQ(head.rejected, rejected) << position.Y;
  }
}

TEST_F(JointSmoothingTest, TheHistoryMeanPassesOverThreeMissesButNotFour) {
  const auto after = [&](std::initializer_list<float> places) {
    JointSmoothing smoothing;
    for (const float x : places) {
      head.position = {x, 0, 3000};
      smoothing.SmoothJointHistory(joints);
    }
    return head.position.X;
  };
  // Weights of 1, 0.9 and 0.81 for 0, 30 and 30 give 51.3 / 2.71 = 18.9: the misses neither count
  // nor lower the weights of what came before them.
  EXPECT_NEAR(after({30, 30, 500, 500, 500, 0}), 30 * 1.71 / 2.71, 0.01);
  EXPECT_EQ(after({30, 30, 500, 500, 500, 500, 0}), 0);
}

TEST_F(JointSmoothingTest, MotionIsFollowedByHowSureTheJointIs) {
  const struct {
    float from, to;
    bool stable;
    int confidence;
    float expected;
  } cases[] = {
      {-500, -415, true, 512, -450},   // a small step is damped
      {-500, -410, true, 0, -480},     // the more, the less confident
      {-500, -300, true, 512, -300},   // a large one is taken
      {-500, -100, false, 512, -450},  // unless the joint is lost
      {300, -100, false, 512, -100},   // but it does not stay beside the user
  };
  for (const auto& [from, to, stable, confidence, expected] : cases) {
    JointSmoothing smoothing;
    // The first position gives the smoothing its start; the second is the step that the case is
    // about.
    for (const float x : {from, to}) {
      head = {.position = {x, 0, 3000}, .confidence = confidence, .wasStable = stable};
      smoothing.SmoothJointMotion(joints, input, camera);
    }
    EXPECT_NEAR(smoothing.Smoothed(LbsSlot::Head).X, expected, 0.01);
  }
}

}  // namespace
