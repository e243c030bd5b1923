/*
 * Scores single hand-made candidates, first in a simulated scene whose true pose is known and then
 * in front of a flat wall, where each cost can be worked out by hand. The fixture holds the frame,
 * a made-up torso and the settings; a test changes these and then scores again.
 */
#include "Research/NewFeatureExtraction/Pose/PoseScoring.h"

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"
#include "Research/NewFeatureExtraction/Pose/TestPoses.h"

namespace {

// A slab with round edges.
TorsoModel MakeTorso() {
  TorsoModel model;
  // Cells of 20 mm along each axis.
  const CellGrid grid({-300, -400, -200, 300, 400, 200}, {30, 40, 20});
  model.surface.ResizeGrid(grid);
  for (int x = 0; x < 30; ++x) {
    for (int y = 0; y < 40; ++y) {
      for (int z = 0; z < 20; ++z) {
        const XnPoint3D p = grid.CellCenter({x, y, z});
        // The nearest point of a flat rectangle in the plane Z = 0. Taking 100 off the distance to
        // it gives a surface 160 mm to either side, 300 mm up and down and 100 mm to front and
        // back, with negative values inside.
        const XnPoint3D core{std::clamp(p.X, -60.0f, 60.0f), std::clamp(p.Y, -200.0f, 200.0f), 0};
        model.surface.Distances()[grid.Index({x, y, z})] = ToFixedPoint(Distance3(p, core) - 100, 0);
      }
    }
  }
  return model;
}

class PoseScoringTest : public testing::Test {
protected:
  // The pose is taken by value because its fixed-point twins must be renewed before scoring. A new
  // scorer for each call lets changed settings take effect, and the result is copied out before
  // that scorer and its span are gone.
  PoseScores Score(SkeletonPose pose, const SkeletonPose* previous = nullptr) {
    PoseCandidate candidate;
    pose.UpdateFixedPoint();
    candidate.pose = pose;
    candidate.valid = true;
    return PoseScoring(settings, choice).Update(frame, torso, tips, previous, {&candidate, 1})[0];
  }

  // Nothing but one limb, all of it at one point.
  static SkeletonPose LimbAt(PerSide<LimbPose> SkeletonPose::*limbs, const XnPoint3D& point) {
    // With all three joints in one place every sample costs the same, so the mean is the cost of a
    // single sample. Head and torso are absent and explain nothing.
    SkeletonPose pose;
    (pose.*limbs)[LeftSide] = {true, point, point, point, {}, {}, {}, 1, 1};
    return pose;
  }
  // 5000 is twice the square of a deviation of 50 mm.
  static float LikelihoodOfCost(float costMm) { return -costMm * costMm / 5000; }

  // Must stay ahead of the frame, which is made from it: members are initialised in the order of
  // their declaration.
  TestTrackerScene test{Simulation::Person(0, 3000).Take(Simulation::Psi(), 30)};
  const TrackerFrame frame = test.Show(25);
  const TorsoModel torso = MakeTorso();
  PoseScoringSettings settings;
  PoseChoiceSettings choice;
  std::vector<XnPoint3D> tips;
};

TEST_F(PoseScoringTest, TheTruePoseBeatsItsRivals) {
  const SkeletonPose truth = test.TruePose();
  const PoseScores best = Score(truth, &truth);
  EXPECT_GT(best.imageLikelihood, -0.25f);
  EXPECT_GT(best.depthCoverage, -0.4f);

  SkeletonPose armInTheAir = truth;
  armInTheAir.arms[LeftSide].middle.Y -= 250;
  armInTheAir.arms[LeftSide].end.X -= 300;
  const PoseScores misplaced = Score(armInTheAir, &truth);
  EXPECT_LT(misplaced.imageLikelihood, best.imageLikelihood - 1);
  EXPECT_LT(misplaced.transition, best.transition - 2);

  // The depth samples on the real arm are now far from any part of the body, so coverage pays for
  // what the limb samples cannot notice.
  SkeletonPose armless = truth;
  TestPoses::Lose(armless.arms[LeftSide]);
  EXPECT_LT(Score(armless).depthCoverage, best.depthCoverage - 0.5f);
}

TEST_F(PoseScoringTest, WhatALimbPaysForItsPlace) {
  // A wall at 2000 with the user as a square in its middle.
  std::vector<uint16_t> depth(320 * 240, 2000), labels(320 * 240, 0);
  // An 80 by 80 pixel square, x from 120 and y from 80, which is the centre of the picture.
  for (int y = 80; y < 160; ++y)
    std::fill_n(&labels[y * 320 + 120], 80, TestTrackerScene::UserId);
  // The result is not needed: the fixture's frame shows the new picture, as the costs below
  // require.
  test.Show(depth, labels);

  const auto cost = [&](auto limbs, const XnPoint3D& point) { return Score(LimbAt(limbs, point)).imageLikelihood; };
  constexpr auto Arm = &SkeletonPose::arms, Leg = &SkeletonPose::legs;
  EXPECT_EQ(cost(Arm, {0, 0, 2000}), 0);
  // 100 mm before the wall costs 100^2 / 50 = 200.
  EXPECT_EQ(cost(Arm, {0, 0, 1900}), LikelihoodOfCost(200)) << "floating";
  // The surface point is 40 mm from the arm's axis, within its radius of 50.
  EXPECT_EQ(cost(Arm, {0, 0, 2040}), 0) << "hidden by its own flesh";
  EXPECT_EQ(cost(Arm, {0, 0, 2130}), LikelihoodOfCost(120)) << "hidden by something else";
  EXPECT_EQ(cost(Leg, {700, 0, 2000}), LikelihoodOfCost(500)) << "beside the user";
  EXPECT_EQ(cost(Arm, {5000, 0, 2000}), LikelihoodOfCost(500)) << "out of the picture";
  // All the samples are skipped, and a mean over none is 0.
  EXPECT_EQ(cost(Leg, {5000, 0, 2000}), 0) << "out of the picture";
  EXPECT_EQ(cost(Leg, {0, 0, -5}), LikelihoodOfCost(500)) << "behind the camera";

  // The end floats a metre before the wall, but without confidence the lower half is not sampled.
  SkeletonPose unsure = LimbAt(Arm, {0, 0, 2000});
  unsure.arms[LeftSide].end.Z = 1000;
  unsure.arms[LeftSide].endConfidence = 0;
  EXPECT_EQ(Score(unsure).imageLikelihood, 0);

  settings.useDilatedMapForImageLikelihood = false;
  EXPECT_EQ(cost(Leg, {700, 0, 2000}), 0) << "the plain map has the wall";
  settings.imageLikelihoodIgnoreLegs = true;
  EXPECT_EQ(cost(Leg, {0, 0, 1900}), 0);
}

TEST_F(PoseScoringTest, CoverageIsTheMeanSquaredDistanceOfTheSamples) {
  choice.addDownsampledDepthToDepthMapPointSamples = 0;
  const SkeletonPose arm = LimbAt(&SkeletonPose::arms, {0, 0, 2000});
  tips = {{0, 30, 2000}, {150, 0, 2000}};  // inside, and 150^2 - 50^2 away
  EXPECT_EQ(Score(arm).depthCoverage, 0) << "no samples";
  choice.addExtremePointsToDepthMapPointSamples = true;
  // The distances are 0 and 20000, so the mean is 10000, and divided by 5000 that gives -2.
  EXPECT_EQ(Score(arm).depthCoverage, -2);
  // Without any part to measure from, the distance is the largest 32-bit value, and the cap
  // decides the score.
  EXPECT_NEAR(Score({}).depthCoverage, -524288.0f / 5000, 0.001f) << "no body";
}

}  // namespace
