/*
 * Pins the cost of single changes to exact numbers. Most cases start from two equal T poses, alter
 * one thing and compare the sum, so a change in rounding, caps or spreads shows up here. The
 * overlap of the arms, which does not depend on the previous pose, is switched off except in its
 * own test.
 */
#include "Research/NewFeatureExtraction/Pose/TransitionCost.h"

#include "Research/NewFeatureExtraction/Pose/TestPoses.h"

using namespace TestPoses;

namespace {

constexpr int64_t Ln2 = 709;
// A deviation of 0 makes the overlap cost 0, which leaves just the price of the change.
const PoseScoringSettings NoOverlap{.handOverlapStdDev = 0};

TEST(TransitionCostTest, EachChangeHasItsPrice) {
  using Pose = SkeletonPose;
  // A move by one deviation costs d^2 / (2 d^2) = 1/2, which is 512, and a move by two costs four
  // times that, 2048. The foot's cap lies at twice the hand's cost: 520000 * 1024 / (180000 / 8) =
  // 23666.
  const struct {
    const char* name;
    void (*change)(Pose& before, Pose& now);
    int64_t costQ10;
  } cases[] = {
      {"nothing", [](Pose&, Pose&) {}, 0},
      {"torso by one deviation", [](Pose&, Pose& now) { now.torso.origin.X += 30; }, 512},
      {"head by one", [](Pose&, Pose& now) { now.head.Y += 120; }, 512},
      {"hand by one", [](Pose&, Pose& now) { now.arms[LeftSide].end.Y += 150; }, 512},
      {"elbow by one", [](Pose&, Pose& now) { now.arms[RightSide].middle.Y += 200; }, 512},
      {"foot by one", [](Pose&, Pose& now) { now.legs[LeftSide].end.Z += 300; }, 512},
      {"knee by two", [](Pose&, Pose& now) { now.legs[RightSide].middle.Z += 600; }, 2048},
      {"hand beyond the cap", [](Pose&, Pose& now) { now.arms[LeftSide].end.Y += 5000; }, 11833},
      {"foot beyond its wider cap", [](Pose&, Pose& now) { now.legs[LeftSide].end.Y += 5000; }, 23666},
      {"quarter turn", [](Pose&, Pose& now) { now.torso.orientation = Yaw(90); }, 1608},
      {"turn away from the camera", [](Pose&, Pose& now) { now.torso.orientation = Yaw(180); }, 3217},
      {"unsure head",
       [](Pose&, Pose& now) {
         now.head.Y += 120;
         now.headConfidence = 0.9f;
       },
       0},
      {"arm that became surer",
       [](Pose& before, Pose& now) {
         before.arms[LeftSide].endConfidence = 0.5f;
         now.arms[LeftSide].end.Y += 500;
       },
       0},
      {"arm found", [](Pose& before, Pose&) { Lose(before.arms[LeftSide]); }, 0},
      {"arm lost", [](Pose&, Pose& now) { Lose(now.arms[LeftSide]); }, Ln2},
      {"only arm changes side",
       [](Pose& before, Pose& now) {
         Lose(before.arms[LeftSide]);
         Lose(now.arms[RightSide]);
       },
       2 * Ln2},
      {"only leg changes side",
       [](Pose& before, Pose& now) {
         Lose(before.legs[LeftSide]);
         Lose(now.legs[RightSide]);
       },
       2 * Ln2},
      {"flip to face the camera, which exchanges the sides",
       [](Pose& before, Pose& now) { before = TPose(now.torso.origin, Yaw(180)); }, 0},
      {"flip to upright",
       [](Pose& before, Pose&) {
         // 140 degrees about x point the torso's y axis down, as cos 140 is -0.77 and thus below
         // -0.71. The yaw and the lower head show that neither turning nor head movement is
         // charged in this flip.
         before.torso.orientation = RotationAboutAxis({1, 0, 0}, ToRadians(140));
         before.torso.orientation = before.torso.orientation * Yaw(60);
         before.head.Y -= 900;
       },
       0},
  };
  for (const auto& c : cases) {
    Pose before = TPose(), now = TPose();
    c.change(before, now);
    EXPECT_EQ(TransitionCost(NoOverlap).ComputeQ10(before, now), c.costQ10) << c.name;
  }
}

TEST(TransitionCostTest, ArmsInOnePlaceCostWhicheverWayTheyPoint) {
  SkeletonPose pose = TPose();
  LimbPose &left = pose.arms[LeftSide], &right = pose.arms[RightSide];
  // Both joints are 100 apart, so the squared distance is 10000 and the cost 409 * 20000 / 10000 =
  // 818.
  const XnVector3D gap{0, 100, 0};
  right.middle = left.middle + gap;
  right.end = left.end + gap;
  EXPECT_EQ(TransitionCost({}).ComputeQ10(pose, pose), 818);
  // With elbow and hand exchanged, the opposed pairing finds the same distance.
  std::swap(right.middle, right.end);
  EXPECT_EQ(TransitionCost({}).ComputeQ10(pose, pose), 818);
  // Coinciding arms have a distance of 0, which is raised to 1.
  right = left;
  EXPECT_EQ(TransitionCost({}).ComputeQ10(pose, pose), 409 * 20000);
  // A huge deviation must still give a large positive cost instead of overflowing.
  EXPECT_GT(TransitionCost({.handOverlapStdDev = 1e30f}).ComputeQ10(pose, pose), 409 * 20000);
}

TEST(TransitionCostTest, LegsCanBeIgnoredAndTheScoreBounded) {
  SkeletonPose before = TPose(), now = TPose();
  Lose(before.legs[LeftSide]);
  Lose(now.legs[RightSide]);
  now.torso.origin.X += 30;
  PoseScoringSettings settings = NoOverlap;
  settings.poseTransitionIgnoreLegs = true;
  // The leg that changes side adds nothing, so the torso's 512 / 1024 is all that remains.
  EXPECT_EQ(TransitionCost(settings).Score(&before, now), -0.5f);
  EXPECT_EQ(TransitionCost(settings).Score(nullptr, now), 0);
  settings.poseTransitionMinProbability = -2;
  EXPECT_EQ(TransitionCost(settings).Score(&before, now), -2);
}

}  // namespace
