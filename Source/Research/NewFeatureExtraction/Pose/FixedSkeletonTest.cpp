/*
 * Checks where a fixed skeleton's joints stand after a reset to a rest pose, and which bone
 * lengths it takes from a pose.
 */
#include "Research/NewFeatureExtraction/Pose/FixedSkeleton.h"

#include "Research/NewFeatureExtraction/Pose/TestPoses.h"

using namespace TestPoses;

namespace {

TEST(FixedSkeletonTest, RestPosesDoNotDependOnWhatWasBefore) {
  const XnPoint3D origin{10, 20, 2000};
  FixedSkeleton skeleton;
  // Leftovers that a reset has to overwrite: a turned torso would carry the whole body with it.
  skeleton[Joint::Torso].orientation = skeleton[Joint::LeftKnee].orientation = Yaw(70);
  skeleton[Joint::Head].confidence = 1;
  // The second round starts from the result of the first, so offsets that added up would show.
  for (int round = 0; round < 2; ++round) {
    skeleton.ResetToRestPose(FixedSkeleton::RestPose::ArmsDown, {}, origin);
    EXPECT_TRUE(IsNear(skeleton.GetHand(LeftSide).position - origin, {-175, -350, 0}));
    EXPECT_TRUE(IsNear(skeleton.GetElbow(RightSide).position - origin, {175, -50, 0}));
  }
  skeleton.ResetToRestPose(FixedSkeleton::RestPose::ArmsOut, {}, origin);
  EXPECT_TRUE(IsNear(skeleton.GetHand(LeftSide).position - origin, {-775, 250, 0}));
  EXPECT_TRUE(IsNear(skeleton.GetHead().position - origin, {0, 475, 0}));
  EXPECT_TRUE(IsNear(skeleton.GetFoot(RightSide).position - origin, {125, -1150, 0}));
  EXPECT_TRUE(IsNear(skeleton.GetShinOrientation(LeftSide).orientation, IdentityMatrix3x3));
  // The reset leaves confidences alone; whoever wants them gone clears them himself.
  EXPECT_EQ(skeleton.GetHead().fConfidence, 1);
}

TEST(FixedSkeletonTest, OnlySureLimbsGiveTheirLengths) {
  PoseWithOrientations source;
  source.pose = TPose();
  for (LimbPose& arm : source.pose.arms)
    Bend(source.pose.torso, arm, {0, 250, 0}, {0, 0, 200});
  // An unsure hand disqualifies the whole arm: the right upper arm keeps its 300 although the pose
  // shows 250.
  source.pose.arms[RightSide].endConfidence = 0;
  FixedSkeleton skeleton;
  skeleton.FitBoneLengths(source, {});
  EXPECT_TRUE(IsNear(skeleton[Joint::LeftElbow].offset, {-250, 0, 0}));
  EXPECT_TRUE(IsNear(skeleton[Joint::LeftHand].offset, {-200, 0, 0}));
  EXPECT_TRUE(IsNear(skeleton[Joint::RightElbow].offset, {300, 0, 0}));
}

}  // namespace
