/*
 * Runs made-up poses through the smoothing and checks positions, rotations and the side axes of
 * the limbs. Most tests call it once to set a starting state, since parts that appear are taken as
 * they are, and then again with the pose that matters.
 */
#include "Research/NewFeatureExtraction/Pose/PoseSmoothing.h"

#include <random>

#include "Research/NewFeatureExtraction/Pose/TestPoses.h"

using namespace TestPoses;

namespace {

// The weight of 0.5 has no effect on a first pose. Straight limbs have no plane of their own, so
// their side axes come from the default bend directions here.
TEST(PoseSmoothingTest, ATPoseHasTheIdentityAtEveryJoint) {
  PoseWithOrientations smoothed;
  SmoothOutputPose(smoothed, TPose(), 0.5f);
  EXPECT_TRUE(IsNear(smoothed.GetHead().position, TPose().head));
  EXPECT_TRUE(IsNear(smoothed.GetHeadOrientation().orientation, IdentityMatrix3x3));
  for (const int side : BothSides)
    for (const auto& bone : {smoothed.GetUpperArmOrientation(side), smoothed.GetForearmOrientation(side),
                             smoothed.GetThighOrientation(side), smoothed.GetShinOrientation(side)})
      EXPECT_TRUE(IsNear(bone.orientation, IdentityMatrix3x3));
}

TEST(PoseSmoothingTest, TheWeightIsThatOfThePast) {
  const SkeletonPose from = TPose({0, 0, 2000}, Yaw(10));
  SkeletonPose to = TPose({100, 0, 2000}, Yaw(90));
  // Confidence must follow at once, even with weight 1, where the positions do not move at all.
  to.arms[LeftSide].endConfidence = 0;
  for (const float weight : {0.0f, 0.25f, 1.0f}) {
    PoseWithOrientations smoothed;
    SmoothOutputPose(smoothed, from, weight);
    SmoothOutputPose(smoothed, to, weight);
    const SkeletonPose& pose = smoothed.pose;
    EXPECT_TRUE(IsNear(pose.torso.origin, {100 * (1 - weight), 0, 2000}));
    // The turn goes by angle: with weight 0.25 the yaw is 70 degrees, three quarters of the way
    // from 10 to 90. Joints are blended along straight lines instead, so during a turn they do not
    // lie exactly where the smoothed torso would carry them.
    EXPECT_TRUE(IsNear(pose.torso.orientation, Yaw(90 - 80 * weight)));
    EXPECT_TRUE(IsNear(pose.head, from.head * weight + to.head * (1 - weight)));
    EXPECT_TRUE(
        IsNear(pose.arms[LeftSide].end, from.arms[LeftSide].end * weight + to.arms[LeftSide].end * (1 - weight)));
    EXPECT_EQ(pose.arms[LeftSide].endConfidence, 0);
  }
}

TEST(PoseSmoothingTest, ALostLimbGoesAlongWithTheTorso) {
  PoseWithOrientations smoothed;
  SkeletonPose first = TPose();
  Lose(first.legs[RightSide]);
  SmoothOutputPose(smoothed, first, 0);

  const SkeletonPose moved = TPose({400, 0, 2000}, Yaw(50));
  SkeletonPose output = moved;
  Lose(output.arms[LeftSide]);
  Lose(output.legs[RightSide]);
  SmoothOutputPose(smoothed, output, 0);
  // The lost arm keeps its shape relative to the torso, so it ends where the arm of a T pose with
  // the new torso would be.
  EXPECT_TRUE(IsNear(smoothed.GetHand(LeftSide).position, moved.arms[LeftSide].end, 0.5f));
  EXPECT_EQ(smoothed.GetHand(LeftSide).fConfidence, 0);
  EXPECT_FALSE(smoothed.pose.legs[RightSide].present) << "it was never there";
  // The output's root is used even for a limb never seen, so the hip still follows the body.
  EXPECT_TRUE(IsNear(smoothed.GetHip(RightSide).position, moved.legs[RightSide].root));
}

TEST(PoseSmoothingTest, AnArmThatIsStraightenedKeepsThePlaneItWasBentIn) {
  PoseWithOrientations smoothed;
  SkeletonPose pose = TPose();
  // The halves point along X and Y, so the normal is X cross Y = Z.
  Bend(pose.torso, pose.arms[RightSide], {300, 0, 0}, {0, 300, 0});
  SmoothOutputPose(smoothed, pose, 0);
  EXPECT_FALSE(smoothed.armFrames[RightSide].straight);
  EXPECT_TRUE(IsNear(smoothed.armFrames[RightSide].sideAxis, {0, 0, 1}, 0.001f));

  // Meanwhile the body turns, and the arm swings forwards with a slight bend in another plane.
  pose = TPose(pose.torso.origin, Yaw(30));
  // The lower half is off by about 20 degrees, with a sine of 0.34, which is below the 0.5 that
  // counts as bent. Its own normal would lie along the torso's Y axis.
  Bend(pose.torso, pose.arms[RightSide], {0, 0, -300}, {100, 0, -280});
  SmoothOutputPose(smoothed, pose, 0);
  EXPECT_TRUE(smoothed.armFrames[RightSide].straight);
  // The swing takes the arm from X to -Z, a quarter turn about Y, and the same turn takes the old
  // normal from Z to X.
  EXPECT_TRUE(IsNear(smoothed.armFrames[RightSide].sideAxis, pose.torso.Axis(0), 0.002f));
}

TEST(PoseSmoothingTest, LegsThatStayStraightForAnHourDoNotTwist) {
  std::mt19937 random(1);
  std::normal_distribution<float> noise;
  PoseWithOrientations smoothed;
  SmoothOutputPose(smoothed, TPose(), 0.5f);
  // An hour at 30 frames a second. The legs stay straight throughout, so each frame's side axis is
  // carried over from the last and errors could add up.
  for (int frame = 0; frame < 30 * 3600; ++frame) {
    const XnVector3D axis = Normalize3(XnVector3D{noise(random), noise(random), noise(random)});
    // Small random tilts of about 1.7 degrees, around a new axis each time. The fixed seed keeps
    // the run repeatable.
    SmoothOutputPose(smoothed, TPose({0, 0, 2500}, RotationAboutAxis(axis, 0.03f * noise(random))), 0.5f);
  }
  const XnVector3D across = GetColumn(smoothed.GetThighOrientation(LeftSide).orientation, 0);
  // A tolerance of 0.1 between unit vectors allows a twist of nearly 6 degrees.
  EXPECT_TRUE(IsNear(across, smoothed.pose.torso.Axis(0), 0.1f));
}

}  // namespace
