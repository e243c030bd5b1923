#include "Research/NewFeatureExtraction/Torso/TorsoSamples.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Torso/TestFittingScene.h"

namespace {

constexpr Frame3D Home = TestFittingScene::Home;

// The box around the samples, in the coordinates of the torso.
Box3D<float> BoundsOf(const DepthSampleArray& samples) {
  Box3D<float> box;
  for (const DepthSample& sample : samples) {
    const XnPoint3D local = Home.ToLocal(ToFloat(sample.world));
    box.Add(local.X, local.Y, local.Z);
  }
  return box;
}

class TorsoSamplesTest : public testing::Test {
protected:
  void Sample(const Frame3D& torso = Home) {
    ComputeDepthMapPointSamples({test.Input(), QQVGA, torso, test.head}, {}, whole, upper);
  }
  DepthSampleArray Masked(const TorsoFittingSettings& settings, const Frame3D& torso = Home) const {
    DepthSampleArray samples;
    ComputeMaskedDepthSamples({test.Input(), QQVGA, torso, test.head}, settings, samples);
    return samples;
  }

  TestFittingScene test;
  DepthSampleArray whole, upper;
};

TEST_F(TorsoSamplesTest, WithAHeadTheyLieInShellsAroundIt) {
  Sample();
  const auto distances = [&](const DepthSampleArray& samples) {
    const auto distance = [&](const DepthSample& sample) { return Distance3(ToFloat(sample.world), test.head); };
    const auto [nearest, farthest] = std::ranges::minmax(samples, {}, distance);
    return std::pair(distance(nearest), distance(farthest));
  };
  ASSERT_GT(whole.size(), 100);
  ASSERT_GT(upper.size(), 200);
  EXPECT_GE(distances(whole).first, 187);
  EXPECT_NEAR(distances(whole).second, 715, 10);
  EXPECT_NEAR(distances(upper).first, 192, 5);
  EXPECT_NEAR(distances(upper).second, 380, 5);
  EXPECT_EQ(whole[1].pixel - whole[0].pixel, (Pixel{2, 0}));
  EXPECT_EQ(upper[1].pixel - upper[0].pixel, (Pixel{1, 0}));
}

TEST_F(TorsoSamplesTest, TheGridsAreFinerFarAwayAndCoarserNearby) {
  Sample(TestFittingScene::Moved({0, 0, 800}));
  EXPECT_EQ(whole.at(1).pixel - whole.at(0).pixel, (Pixel{1, 0}));
  Sample(TestFittingScene::Moved({0, -1500, -1000}));
  EXPECT_EQ(upper.back().pixel.y % 2, upper.front().pixel.y % 2);
  EXPECT_LT(upper.size(), 100);
}

TEST_F(TorsoSamplesTest, OnlyForearmsAndShanksOfTrackedLimbsAreLeftOut) {
  test.previous->armOrigins[LeftSide].fromTracker = test.previous->legOrigins[RightSide].fromTracker = true;
  using enum BodyLabel;
  for (const BodyLabel label : {Torso, LUArm, LLArm, RLArm, RULeg, LLLeg, RLLeg}) {
    test.LabelAll(label);
    Sample();
    EXPECT_EQ(whole.size() + upper.size() < 50, label == LLArm || label == RLLeg) << static_cast<int>(label);
  }
}

TEST_F(TorsoSamplesTest, WithTheHeadCutOffTheyWeighByTheirHeight) {
  test.headVisibility.cutByTop = true;
  Sample();
  ASSERT_GT(whole.size(), 100);
  const Box3D<float> bounds = BoundsOf(whole);
  EXPECT_NEAR(bounds.maxY, 330, 35);
  for (const DepthSample& sample : whole) {
    const float belowTop = bounds.maxY - Home.ToLocal(ToFloat(sample.world)).Y;
    if (belowTop < 450) {
      EXPECT_NEAR(sample.weight, 4096 * (1 - 0.6 * belowTop / 500), 200);
    }
  }
  EXPECT_LT(whole.back().weight, 800);
  EXPECT_GT(upper.size(), whole.size() / 3);
  EXPECT_LT(upper.size(), whole.size() / 2);
  EXPECT_GT(BoundsOf(upper).minY, 70);
}

TEST_F(TorsoSamplesTest, WithTheHeadCutOffTheTorsoReachesToTheEndOfWhatIsSeen) {
  constexpr float SeenUpTo = 250;
  const WorldPointConverter& converter = *test.frame->levels[QVGA].converter;
  for (int i = 0; i < std::ssize(test.depth); ++i)
    if (Home.ToLocal(converter.PixelToWorld(i % converter.Width(), i / converter.Width(), test.depth[i])).Y > SeenUpTo)
      test.userLabels[i] = 0;
  test.ShowPicture();
  test.headVisibility.cutByTop = true;
  Sample();
  EXPECT_NEAR(BoundsOf(whole).maxY, SeenUpTo, 20);
}

TEST_F(TorsoSamplesTest, ALostHeadIsTakenToBeOnTopAndIsLeftOut) {
  test.headVisibility.lost = true;
  Sample();
  EXPECT_NEAR(BoundsOf(whole).maxY, 575 - 250 - 30, 35);

  test.narrowParts.mask.Fill(1);
  Sample();
  EXPECT_TRUE(whole.empty() && upper.empty()) << "nothing but thin parts";
}

TEST_F(TorsoSamplesTest, ATrackedArmIsNotTakenForTheTopOfTheBody) {
  // All that stands above the torso is the ball.
  test.headVisibility.lost = true;
  test.LabelAll(BodyLabel::LUArm);
  test.previous->armOrigins[RightSide].fromTracker = true;
  Sample();
  EXPECT_NEAR(BoundsOf(whole).maxY, 575 - 250 - 30, 35);
  test.previous->armOrigins[LeftSide].fromTracker = true;
  Sample();
  EXPECT_NEAR(BoundsOf(whole).maxY, 350 - 250 - 20, 35);
}

TEST_F(TorsoSamplesTest, TheMaskLosesWhatTheSettingsName) {
  const auto topOf = [&](const TorsoFittingSettings& settings) { return BoundsOf(Masked(settings)).maxY; };
  EXPECT_LE(topOf({.RemoveNarrowPixelsFromMask = false}), 352);
  EXPECT_GT(topOf({.RemoveNarrowPixelsFromMask = false, .RemoveHeadFromMask = false}), 550);
  EXPECT_GT(topOf({.AddHeadToMask = true}), 550);
  EXPECT_NEAR(BoundsOf(Masked({.RemoveStomachFromMask = true})).minY, 110, 15);

  const Frame3D higher = TestFittingScene::Moved({0, 200, 0});
  EXPECT_NEAR(BoundsOf(Masked({}, higher)).minY, -45, 6);
  EXPECT_LT(BoundsOf(Masked({.RemoveLegsFromMask = false}, higher)).minY, -200);

  const DepthSampleArray withoutShoulders = Masked({.RemoveShouldersFromMask = true});
  EXPECT_GT(withoutShoulders.size(), 300);
  for (const DepthSample& sample : withoutShoulders)
    for (const float x : {-175.0f, 175.0f})
      EXPECT_GE(Distance3(ToFloat(sample.world), Home.ToWorld({x, 250, 0})), 175);

  const Rect2D& box = test.frame->user.boundsPix[QQVGA];
  EXPECT_EQ(Masked({.UseTorsoMaskForFitting = false}).size(), box.Width() * box.Height());
}

}  // namespace
