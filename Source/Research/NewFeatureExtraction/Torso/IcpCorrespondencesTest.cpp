/*
 * Checks how depth samples, the model's own points and the joint constraints turn into weighted
 * pairs. Samples are placed in the model's coordinates at Home and shifted into the world, while
 * the resulting pairs are read back in the coordinates of the torso frame that was passed in. The
 * fixture switches off pairs from model points outside the silhouette, and a test that needs them
 * resets the settings. Changes to the settings within a test add up and act from the next Find on.
 */
#include "Research/NewFeatureExtraction/Torso/IcpCorrespondences.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Torso/TestFittingScene.h"

namespace {

constexpr Frame3D Home = TestFittingScene::Home;
// Q12 holds 1.0 as 4096, and the camera looks along positive z, so a surface that faces it has a
// normal of -z.
constexpr Vector3DFP TowardsCamera{0, 0, -4096};

Vector3DFP InWorld(const Vector3DFP& local) {
  // Only the origin is added, so this fits a frame whose axes are parallel to the world's.
  return local + Truncate(Home.origin);
}

DepthSample SampleAt(const Vector3DFP& local, int32_t weight = 32, const Vector3DFP& normalQ12 = TowardsCamera) {
  return {{}, InWorld(local), weight, normalQ12};
}

class IcpCorrespondencesTest : public testing::Test {
protected:
  std::vector<PointCorrespondence> Find(const DepthSampleArray& samples,
                                        const std::vector<TorsoConstraint>& constraints = {},
                                        const Frame3D& torso = Home) {
    // Built anew for each call, so that it takes the settings as the test has just left them.
    IcpCorrespondences correspondences(settings, {});
    const auto pairs = correspondences.Find(test.Input(), torso, samples, 1, constraints);
    // The span points into the local object, so the pairs must be copied out before it goes.
    return {pairs.begin(), pairs.end()};
  }

  TestFittingScene test;
  TorsoFittingSettings settings{.AddPointCorrespondenceFromModelPointsOutsideSilhouette = false};
};

TEST_F(IcpCorrespondencesTest, OutsideSamplesLoseTheirWeightInTheOutlierBand) {
  ASSERT_EQ(test.model.surface.GetSignedDistance({250, 0, 0}), 45);
  const struct {
    float threshold;
    std::optional<int> weight;
  } cases[] = {{50, 32}, {49, 2}, {45, 12}, {38, 32}, {37, {}}};
  for (const auto& c : cases) {
    settings.OutlierOutsideDistanceThreshold = c.threshold;
    // The sample at x = 301 gives no pair in any of the cases, which makes the one at x = 250 the
    // second pair.
    const auto pairs = Find({SampleAt({0, 0, -110}), SampleAt({301, 0, 0}), SampleAt({250, 0, 0})});
    ASSERT_EQ(pairs.size(), c.weight ? 2 : 1) << c.threshold;
    if (!c.weight) continue;
    EXPECT_EQ(pairs[1].weight, c.weight) << c.threshold;
    EXPECT_EQ(pairs[1].data, (Vector3DFP{250, 0, 0}));
    // 250 less the signed distance of 45.
    EXPECT_NEAR(pairs[1].model.X, 205, 10);
  }
}

TEST_F(IcpCorrespondencesTest, InsideSamplesGoAlongTheirNormal) {
  const auto pairs = Find({SampleAt({5, 0, -40})});
  ASSERT_EQ(pairs.size(), 1);
  EXPECT_EQ(pairs[0].model.X, 5);
  EXPECT_NEAR(pairs[0].model.Z, -100, 10);

  // From z = 60 the ray along the normal must cross the whole body to reach the front at -100, 160
  // mm away, though the back is much closer. The ray threshold rejects that; a zero normal gives
  // no ray at all.
  const DepthSample nearBack = SampleAt({5, 0, 60});
  EXPECT_TRUE(Find({nearBack, SampleAt({5, 0, -40}, 32, {})}).empty());
  settings.applyRayIntersectionThreshold = false;
  EXPECT_NEAR(Find({nearBack}).at(0).model.Z, -100, 10);
  settings.UseRayIntersectionForPointsInside = false;
  // The signed distance is negative inside, so adding it moves the point along -z, the way the
  // normal points.
  EXPECT_EQ(Find({nearBack}).at(0).model.Z, 60 + test.model.surface.GetSignedDistance({5, 0, 60}));
  settings.OutlierInsideDistanceThreshold = 30;
  EXPECT_TRUE(Find({nearBack}).empty());
}

TEST_F(IcpCorrespondencesTest, WithoutTheHeadInsideSamplesTakeOnlyTheSideThatFacesTheCamera) {
  // Zero normals leave the samples without a direction of their own.
  const DepthSampleArray samples = {SampleAt({5, 0, -60}, 32, {}), SampleAt({5, 0, 60}, 32, {})};
  test.headVisibility.lost = true;
  const auto pairs = Find(samples);
  ASSERT_EQ(pairs.size(), 1);
  EXPECT_NEAR(pairs[0].model.Z, -105, 10);

  test.headVisibility = {};
  settings.UseDepthMapNormalsForPointsInside = false;
  EXPECT_EQ(Find(samples).size(), 2);
}

TEST_F(IcpCorrespondencesTest, ARayThatNeverLeavesTheModelEnds) {
  ImplicitSurface solid = test.model.surface;
  // Every step finds itself 5 mm inside, so tracing has to stop by itself instead of waiting for a
  // change of sign.
  std::ranges::fill(solid.Distances(), -5);
  EXPECT_FALSE(IntersectRayWithImplicitSurface(solid, {}, TowardsCamera, -5));
}

TEST_F(IcpCorrespondencesTest, PointsBesideTheSilhouetteAreDrawnToItWithFullWeight) {
  // Brings back the pairs from model points, which the fixture turned off.
  settings = {};
  // Samples that are weighted by height must not scale the others away.
  const auto pairs =
      Find({SampleAt({0, 0, -110}, 4096), SampleAt({0, 0, -110}, 2048)}, {}, TestFittingScene::Moved({120, 0, 0}));
  ASSERT_GT(pairs.size(), 20);
  // The sample weights are scaled together and keep their ratio: 4096 and 2048 become 32 and 16.
  EXPECT_EQ(pairs[0].weight, 32);
  EXPECT_EQ(pairs[1].weight, 16);
  int atTheEdge = 0;
  for (const PointCorrespondence& pair : std::span(pairs).subspan(2)) {
    EXPECT_EQ(pair.weight, 32);
    EXPECT_EQ(pair.data.Z, pair.model.Z);
    if (std::abs(pair.model.Y) > 200) continue;
    ++atTheEdge;
    // The silhouette ends at x = 200 in Home's coordinates, which is 80 in a frame moved by 120.
    EXPECT_NEAR(pair.data.X, 200 - 120, 40);
    EXPECT_EQ(pair.data.Y, pair.model.Y);
  }
  EXPECT_GE(atTheEdge, 15);

  test.detection.mask.Fill(0);
  EXPECT_TRUE(Find({}, {}, TestFittingScene::Moved({120, 0, 0})).empty()) << "not to what is no torso";
}

TEST_F(IcpCorrespondencesTest, PointsBehindSomethingElseAreLeftAlone) {
  settings = {};
  std::ranges::replace(test.depth, 0, 2000);
  test.ShowPicture();
  EXPECT_TRUE(Find({}, {}, TestFittingScene::Moved({120, 0, 0})).empty());
}

TEST_F(IcpCorrespondencesTest, CloserPointsGoToTheSurfaceThatTheirPixelShows) {
  settings.AddPointCorrespondenceFromCloserModelPoints = true;
  const auto pairs = Find({}, {}, TestFittingScene::Moved({0, 0, -60}));
  ASSERT_GT(pairs.size(), 25);
  for (const PointCorrespondence& pair : pairs) {
    EXPECT_GE(pair.data.Z, pair.model.Z) << "the back stays behind the surface";
    EXPECT_LT(pair.data.Z, pair.model.Z + 100);
    // The frame stands 60 mm closer than Home, so a seen front at z = -100 reads as -40 there;
    // taking off 60 leads back to the coordinates of the surface.
    EXPECT_LT(std::abs(test.model.surface.GetSignedDistance(ToFloat(pair.data) - XnVector3D{0, 0, 60})), 30);
  }
}

TEST_F(IcpCorrespondencesTest, TheHeadWeighsAsMuchAsAllSamplesUpToALimit) {
  const TorsoConstraint head{TorsoConstraint::Type::Head, InWorld({30, 435, 0}), {0, 475, 0}};
  // Ten samples of weight 32 give 320; 200 would give 6400, which the limit cuts to 4096.
  for (const auto& [count, weight] : {std::pair{10, 320}, {200, 4096}}) {
    const PointCorrespondence pair = Find(DepthSampleArray(count, SampleAt({0, 0, -110})), {head}).back();
    EXPECT_EQ(pair.weight, weight);
    EXPECT_EQ(pair.data, (Vector3DFP{30, 435, 0}));
  }
}

TEST_F(IcpCorrespondencesTest, AnElbowKeepsItsShoulderWithinRangeAsFarAsTheDepthAllows) {
  // The visible surface is at z = -100.
  const Vector3DFP shoulder{0, 100, 0};
  const struct {
    int elbowZ;
    int targetZ;
    // The target is the shoulder moved along the line to the elbow until their distance is within
    // 250 to 300: an elbow at -350 pulls it to -50, one at -200 pushes it to 50. The weight is
    // half of the samples' 50 * 32. It depends on how far the target lies before the visible
    // surface: full at 40 mm, a tenth at 50 and no pair at 61.
    std::optional<int> weight;
  } cases[] = {{-350, -50, 800}, {-300, 0, 800},  {-280, 0, 800}, {-200, 50, 800},
               {110, -140, 800}, {100, -150, 80}, {89, -161, {}}};
  const DepthSampleArray samples(50, SampleAt({0, 0, -110}));
  for (const auto& c : cases) {
    SCOPED_TRACE(c.elbowZ);
    const auto pairs = Find(samples, {{TorsoConstraint::Type::Elbow, InWorld({0, 100, c.elbowZ}), shoulder, 250, 300}});
    ASSERT_EQ(pairs.size(), samples.size() + c.weight.has_value());
    if (!c.weight) continue;
    EXPECT_EQ(pairs.back().model, shoulder);
    EXPECT_EQ(pairs.back().data, (Vector3DFP{0, 100, c.targetZ}));
    EXPECT_EQ(pairs.back().weight, c.weight);
  }
}

}  // namespace
