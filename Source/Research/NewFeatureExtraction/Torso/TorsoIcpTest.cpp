/*
 * Checks the torso fit against a test scene: a torso is shown at a known frame, its depth is
 * sampled, and the fit starts from Home, so that the frame found can be compared with the one
 * shown. The last test makes its own model and samples instead. The fixture's angle threshold of 0
 * keeps runs from stopping early; tests that assign the settings as a whole get the default
 * thresholds back.
 */
#include "Research/NewFeatureExtraction/Torso/TorsoIcp.h"

#include <gtest/gtest.h>

#include <random>

#include "Research/NewFeatureExtraction/Torso/CenterOfMassConstraint.h"
#include "Research/NewFeatureExtraction/Torso/DepthNormals.h"
#include "Research/NewFeatureExtraction/Torso/TestFittingScene.h"

namespace {

constexpr Frame3D Home = TestFittingScene::Home;

class TorsoIcpTest : public testing::Test {
protected:
  // Only the orientation of the moved frame is used. Hanging it below Home's head gives the
  // origin, so the truth is one that a turn about the head can reach.
  Frame3D SwungAboutHead(float twistDeg, float leanDeg) const {
    return HangBelowHead(TestFittingScene::Moved({0, 0, 0}, twistDeg, leanDeg).orientation,
                         HeadAboveTorso(Home, test.body), test.body);
  }

  DepthSampleArray Samples() const {
    const TorsoFittingInput input = test.Input();
    DepthSampleArray samples;
    // The mask is laid around Home, where the fit starts, and not around the torso shown.
    ComputeMaskedDepthSamples({input, QQVGA, Home, test.head}, {}, samples);
    ComputeDepthMapNormals(input.frame.levels[QQVGA], TestTrackerScene::UserId, samples);
    return samples;
  }

  std::optional<Frame3D> Run(const DepthSampleArray& samples, IcpType type) const {
    return TorsoIcp(settings, {}).RunICP({test.Input(), test.head, {}}, Home, {samples, type});
  }
  std::optional<Frame3D> RunStaggered(const DepthSampleArray& samples) const {
    return TorsoIcp(settings, {})
        .RunStaggeredICP({test.Input(), test.head, {}}, Home, {samples, IcpType::FreeBend},
                         {samples, IcpType::FreeTwist});
  }

  TestFittingScene test;
  TorsoFittingSettings settings{.MaxICPIterations = 40, .ICPStopAngleThresholdDeg = 0};
};

TEST_F(TorsoIcpTest, EachTypeFindsTheMotionThatItMayMake) {
  const struct {
    IcpType type;
    Frame3D truth;
  } cases[] = {{IcpType::FullTransformation, TestFittingScene::Moved({30, 0, -30}, 15, 8)},
               {IcpType::FullRotation, SwungAboutHead(15, 8)},
               {IcpType::BendOnly, SwungAboutHead(0, -8)},
               {IcpType::TwistOnly, SwungAboutHead(-20, 0)},
               {IcpType::FreeTwist, TestFittingScene::Moved({30, 0, -30}, 20)},
               {IcpType::FreeBend, TestFittingScene::Moved({30, 0, 0}, 0, 10)}};
  for (const auto& c : cases) {
    SCOPED_TRACE(IcpTypeNames[static_cast<int>(c.type)]);
    test.Show(c.truth);
    const Frame3D found = Run(Samples(), c.type).value();
    // Nothing but a head constraint would hold a torso of one width at its height.
    const XnVector3D error = c.truth.ToLocal(found.origin);
    EXPECT_LT(std::hypot(error.X, error.Z), 12);
    EXPECT_LT(TestFittingScene::DegreesBetween(found, c.truth), 4);
  }
}

TEST_F(TorsoIcpTest, NoTypeMakesAnotherMotion) {
  test.Show(TestFittingScene::Moved({30, 20, -30}, 15, 8));
  const DepthSampleArray samples = Samples();
  settings.MaxICPIterations = 1;
  for (const IcpType type : {IcpType::FullRotation, IcpType::BendOnly, IcpType::TwistOnly})
    EXPECT_LT(Distance3(HeadAboveTorso(Run(samples, type).value(), test.body), test.head), 0.5);
  // A twist about the up axis leaves that axis upright.
  for (const IcpType type : {IcpType::TwistOnly, IcpType::FreeTwist})
    EXPECT_NEAR(Run(samples, type)->Axis(1).Y, 1, 1e-6);
  // The vector part of a quaternion lies along the rotation axis, so a bend about a level axis has
  // no Y in it.
  for (const IcpType type : {IcpType::BendOnly, IcpType::FreeBend})
    EXPECT_NEAR(MatrixToQuaternion(Run(samples, type)->orientation).xyz.Y, 0, 1e-6);
  EXPECT_NEAR(Run(samples, IcpType::FreeTwist)->origin.Y, Home.origin.Y, 1e-3);
}

TEST_F(TorsoIcpTest, OnlyTheStaggeredRunFailsWithoutAStep) {
  EXPECT_FALSE(Run({}, IcpType::FreeBend));
  EXPECT_FALSE(RunStaggered({}));

  settings.AddPointCorrespondenceFromModelPointsOutsideSilhouette = false;
  // These samples are meant to find no partner, so that a step fails. RunICP then answers with its
  // start, while the staggered run has no finished round to show. Fifty samples at stride 3 would
  // be 16, fewer than 30, so even the coarse pass takes them all.
  const DepthSampleArray farAway(50, {{}, {0, 0, 500}});
  EXPECT_EQ(Run(farAway, IcpType::FreeBend).value().origin, Home.origin);
  EXPECT_FALSE(RunStaggered(farAway));
}

TEST_F(TorsoIcpTest, OnlyAPassThatCameToRestIsRefinedWithAllSamples) {
  // The coarse pass sees every third sample; the others lie 30 mm in front of them.
  settings = {.AddPointCorrespondenceFromModelPointsOutsideSilhouette = false};
  DepthSampleArray samples = Samples();
  for (size_t i = 0; i < samples.size(); ++i)
    if (i % 3 != 0) samples[i].world.Z -= 30;
  // Two thirds of the samples lie 30 mm nearer, which is 20 mm on average, and the fine pass
  // follows them.
  EXPECT_LT(RunStaggered(samples).value().origin.Z, Home.origin.Z - 12);
  // With this threshold at 0 the coarse pass cannot converge. It uses up its rounds, the fine pass
  // is left out, and the torso stays with the samples that were not moved.
  settings.ICPStopDisplacementThreshold = 0;
  EXPECT_NEAR(RunStaggered(samples).value().origin.Z, Home.origin.Z, 6);
}

TEST_F(TorsoIcpTest, TheCenterOfMassOverrulesTheSamples) {
  const DepthSampleArray samples = Samples();
  // The samples hold the torso at Home, where this point has an X of 260. An X of at most 200
  // shows that the constraint has shifted or turned the torso towards it.
  test.detection.position = Home.ToWorld({260, 0, 0});
  settings.ConstrainTorsoToContainApproximateCOM = true;
  for (const std::optional<Frame3D>& found : {Run(samples, IcpType::FreeBend), RunStaggered(samples)})
    EXPECT_LE(found.value().ToLocal(test.detection.position).X, 200);
}

// Random places on the front of a chest at home, and of two level upper arms beside it.
DepthSampleArray ChestAndUpperArms(const TorsoSlice& chest, std::mt19937& random) {
  std::uniform_real_distribution<float> sideways(-220, 220), upwards(140, 220);
  DepthSampleArray samples(200);
  for (DepthSample& sample : samples) {
    const float x = sideways(random), across = x / chest.halfWidth;
    // Beyond the chest's half width the difference is negative. Held at 0, it puts the arms'
    // points at the depth of the torso's origin, with normals straight to the side: for a half
    // width of 118, x = 200 gives across = 1.69 and deep = 0.
    const float deep = std::sqrt(std::max(1 - across * across, 0.0f));
    // The gradient of the ellipse, which differs from the direction away from its center unless
    // both radii are equal.
    const XnVector3D normal{across / chest.halfWidth, 0, -deep / chest.frontRadius};
    sample.world = ToFixedPoint(Home.ToWorld({x, upwards(random), -deep * chest.frontRadius}), 0);
    sample.normalQ12 = ToFixedPoint(Normalize3(normal), ImplicitSurface::NormalBits);
  }
  return samples;
}

// At some widths the grid's cells make a box of a slim chest, which the arms would turn onto its diagonal.
TEST_F(TorsoIcpTest, RaisedArmsDoNotTurnASlimChestAside) {
  settings = {.AddPointCorrespondenceFromModelPointsOutsideSilhouette = false};
  std::mt19937 random(1);
  for (const float halfWidth : {113.0f, 118.0f, 121.0f}) {
    const TorsoSlice chest{halfWidth, 70, 100};
    TorsoModel slim;
    slim.SetSliceCount(TorsoModel::SliceCount, -210, 310);
    std::ranges::fill(slim.slices, chest);
    slim.slices[0].halfWidth = 143;  // the hips, by which the grid is laid out
    slim.ComputeBounds();
    ImplicitSurfaceBuilder({}, ImplicitSurfaceBuilder::UsualCellSizeMm).BuildAll(slim);

    TorsoIcp icp(settings, {});
    Frame3D torso = TestFittingScene::Moved({0, 0, 0}, 10);
    // Each frame starts from the result of the one before, so a small turn to the same side would
    // add up. The torso starts at 10 degrees and need not come home, but it must not drift past
    // 15.
    for (int frame = 0; frame < 60; ++frame) {
      const DepthSampleArray samples = ChestAndUpperArms(chest, random);
      torso = icp.RunICP({test.Input(slim), test.head, {}}, torso, {samples, IcpType::TwistOnly}).value();
    }
    EXPECT_LT(TestFittingScene::DegreesBetween(torso, Home), 15) << halfWidth;
  }
}

}  // namespace
