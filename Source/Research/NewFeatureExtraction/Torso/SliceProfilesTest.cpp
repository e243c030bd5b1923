/*
 * Feeds simple artificial torsos, such as a straight column or a parabolic belly, to the profile
 * functions, so that the expected radii can be worked out by hand. Disturbances are then added to
 * show which of them are ignored, which are kept, and when the line between the joints takes over.
 */
#include "Research/NewFeatureExtraction/Torso/SliceProfiles.h"

#include <gtest/gtest.h>

namespace {

// The line from these hips to these shoulders is 154 mm at every slice.
constexpr JointPairSlice Shoulders{16, 140}, Hips{0, 110};

// Three points suffice for a slice: its two edges, and a front 80 mm forward, which is towards
// negative z.
PerSlice<SlicePoints> Column(float halfWidth) {
  PerSlice<SlicePoints> slices;
  for (SlicePoints& slice : slices)
    for (const XnPoint3D& point : {XnPoint3D{-halfWidth, 0, 0}, {0, 0, -80}, {halfWidth, 0, 0}})
      slice.Add(point);
  return slices;
}

// An exact parabola with its peak of 120 in slice 7, which the fits reproduce without error.
PerSlice<float> Belly() {
  PerSlice<float> radii;
  for (int i = 0; i < TorsoModel::SliceCount; ++i)
    radii[i] = 120 - 0.4f * static_cast<float>((i - 7) * (i - 7));
  return radii;
}

TEST(SliceProfilesTest, ASmoothFrontStaysAndItsEndsAreDrawnIn) {
  const PerSlice<float> belly = Belly(), smooth = SmoothSliceProfiles(belly);
  // Evening out lowers this parabola by 0.1 * 0.8 = 0.08, just within the tolerance.
  for (int i = 3; i <= 16; ++i)
    EXPECT_NEAR(smooth[i], belly[i], 0.1) << i;
  EXPECT_NEAR(smooth[0], 0.2 * belly[0] + 0.8 * belly[2], 0.01);
  EXPECT_NEAR(smooth[19], 0.2 * belly[19] + 0.8 * belly[17], 0.01);
}

TEST(SliceProfilesTest, UpToThreeSpikesInAHalfAreLeftOut) {
  // Compares with the smoothed belly, so that the effect of the smoothing itself cancels out.
  const auto changeAtSlice5 = [](std::initializer_list<int> raised) {
    PerSlice<float> radii = Belly();
    for (const int slice : raised)
      radii[slice] += 50;
    return SmoothSliceProfiles(radii)[5] - SmoothSliceProfiles(Belly())[5];
  };
  EXPECT_NEAR(changeAtSlice5({2, 5, 8, 12, 15}), 0, 0.01);
  EXPECT_GT(changeAtSlice5({3, 5, 8}), 10) << "the dip between two of them is the fourth";
}

TEST(SliceProfilesTest, TheMiddleProfileBridgesAStepBetweenTheHalves) {
  PerSlice<float> radii;
  for (int i = 0; i < TorsoModel::SliceCount; ++i)
    radii[i] = i < 10 ? 100 : 60;
  const PerSlice<float> smooth = SmoothSliceProfiles(radii);
  EXPECT_NEAR(smooth[3], 100, 0.01);
  EXPECT_NEAR(smooth[16], 60, 0.5);
  // The middle parabola is near 83 in slice 9 and 77 in slice 10. Slice 9 takes a fifth of the
  // lower half's 100, which gives about 86.
  EXPECT_NEAR(smooth[9], 86, 2);
  EXPECT_NEAR(smooth[10], 77, 2);
}

TEST(SliceProfilesTest, WidthsArePulledTowardsTheLineOrReplacedByIt) {
  EXPECT_NEAR(FitWidthProfile(Column(194), Shoulders, Hips)[10], 0.25 * 154 + 0.75 * 194, 0.01);
  EXPECT_NEAR(FitWidthProfile(Column(194), Shoulders, Hips)[4], 0.29 * 154 + 0.71 * 194, 0.01);
  // 300 is 146 mm from the line, and 140 are allowed.
  EXPECT_NEAR(FitWidthProfile(Column(300), Shoulders, Hips)[10], 154, 0.01) << "too far from the line";
  EXPECT_NEAR(FitWidthProfile(Column(400), {16, 200}, {0, 100})[4], 160, 0.01) << "a line from 140 to 220";
  EXPECT_EQ(FitWidthProfile(Column(300), {0, 140}, Hips)[10], 300) << "no line";
}

TEST(SliceProfilesTest, ArmsAtTheBodyDoNotWidenIt) {
  PerSlice<SlicePoints> slices = Column(154);
  // Three equal neighbours form no spike, but the sides differ by 290 - 154 = 136 mm, which leaves
  // no trust.
  for (const int i : {6, 7, 8})
    slices[i].Add({290, 0, 0});
  // Here the sides differ by only 46 mm, which would be trusted, but the left one jumps by more
  // than 25.
  slices[12].Add({-200, 0, 0});
  const PerSlice<float> halfWidths = FitWidthProfile(slices, Shoulders, Hips);
  for (const float halfWidth : halfWidths)
    EXPECT_NEAR(halfWidth, 154, 0.01);

  for (int i = 0; i < 17; ++i)
    slices[i].Add({400, 0, 0});
  EXPECT_NEAR(FitWidthProfile(slices, Shoulders, Hips)[10], 154, 0.01) << "three good slices are too few";
}

TEST(SliceProfilesTest, EverySliceNeedsPoints) {
  TorsoModel model;
  // Gives the model its slices, which ComputeSliceRadii fills but does not create.
  model.SetSliceCount(TorsoModel::SliceCount, -250, 350);
  PerSlice<SlicePoints> slices = Column(154);
  ASSERT_TRUE(ComputeSliceRadii(slices, Shoulders, Hips, model));
  for (const TorsoSlice& slice : model.slices) {
    EXPECT_NEAR(slice.halfWidth, 154, 0.01);
    EXPECT_NEAR(slice.frontRadius, 80, 0.01);
    EXPECT_EQ(slice.backRadius, 100);
  }
  // A single slice without points is enough to fail the whole torso.
  slices.back() = {};
  EXPECT_FALSE(ComputeSliceRadii(slices, Shoulders, Hips, model));
}

}  // namespace
