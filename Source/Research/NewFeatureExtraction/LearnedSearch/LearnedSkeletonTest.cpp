/*
 * Takes the true pose of a simulated person apart into joints, has BuildLbsSkeleton put it
 * together again, and compares the two. The second test passes such rebuilt skeletons to
 * CanMeasureTorso, with stances that each break one of its conditions.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/LearnedSkeleton.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"

namespace {

using namespace Simulation;

// The reverse of BuildLbsSkeleton. All joints are sure, so a test lowers just those that it wants
// doubted.
PerJoint<LbsJoint> JointsOf(const SkeletonPose& pose) {
  PerJoint<LbsJoint> joints;
  joints[Joint::Head] = {pose.head, 1};
  for (const int side : BothSides) {
    const LimbPose &arm = pose.arms[side], &leg = pose.legs[side];
    joints[Joint::Shoulder(side)] = {arm.root, 1};
    joints[Joint::Hip(side)] = {leg.root, 1};
    joints[Joint::Elbow(side)] = {arm.middle, 1};
    joints[Joint::Knee(side)] = {leg.middle, 1};
    joints[Joint::Hand(side)] = {arm.end, 1};
    joints[Joint::Foot(side)] = {leg.end, 1};
  }
  return joints;
}

TEST(LearnedSkeletonTest, HasTheTorsoOfItsCornersAndDoubtsWhatHangsOnADoubtfulJoint) {
  // Turned, so that a torso frame that ignored the corners would not pass by chance.
  TestTrackerScene test(Person(300, 3000).Turn(40).Wait(30));
  test.Show(40);
  const SkeletonPose truth = test.TruePose();
  PerJoint<LbsJoint> joints = JointsOf(truth);
  joints[Joint::LeftShoulder].confidence = joints[Joint::RightKnee].confidence = 0;

  const SkeletonPose pose = BuildLbsSkeleton(joints);
  EXPECT_LT(Distance3(pose.torso.origin, truth.torso.origin), 0.1f);
  // The trace of a rotation is 1 + 2 cos(angle), so it is 3 only when both orientations agree. The
  // tolerance admits nearly 2 degrees.
  EXPECT_NEAR(Trace(Transpose(pose.torso.orientation) * truth.torso.orientation), 3, 1e-3f);
  const auto confidences = [](const LimbPose& limb) { return std::array{limb.middleConfidence, limb.endConfidence}; };
  // The doubtful shoulder spoils the elbow but not the hand, which depends on elbow and hand
  // alone.
  EXPECT_EQ(confidences(pose.arms[LeftSide]), (std::array{0.0f, 1.0f}));
  // The knee belongs to both pairs of its leg, so knee and foot are doubted.
  EXPECT_EQ(confidences(pose.legs[RightSide]), (std::array{0.0f, 0.0f}));
  EXPECT_EQ(confidences(pose.legs[LeftSide]), (std::array{1.0f, 1.0f}));
}

TEST(LearnedSkeletonTest, TheTorsoIsMeasuredOnlyInFullAndFrontalView) {
  Pose handOnChest = Psi();
  handOnChest.arms[Right] = {{0.5f, -0.7f, 0.5f}, {-1, 0, 0.2f}};
  // The cosines of 30 and 45 degrees, 0.87 and 0.71, lie on either side of the limit of 0.8.
  const struct {
    const char* what;
    Stance stance;
    bool measurable;
  } cases[] = {
      {"a little turned", {0, 3000, 30, Psi()}, true},
      {"turned", {0, 3000, 45, Psi()}, false},
      {"a hand before the chest", {0, 3000, 0, handOnChest}, false},
      {"a shoulder beside the picture", {1600, 3000, 0, Psi()}, false},
  };
  for (const auto& c : cases) {
    TestTrackerScene test(Person(0, 3000).Do(1, [&](Stance& stance, int) { stance = c.stance; }));
    const TrackerFrame frame = test.Show(1);
    PoseWithOrientations skeleton;
    skeleton.pose = BuildLbsSkeleton(JointsOf(test.TruePose()));
    EXPECT_EQ(CanMeasureTorso(frame, skeleton), c.measurable) << c.what;
  }
}

}  // namespace
