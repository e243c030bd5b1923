/*
 * Checks the torso model on four slices whose radii differ, so that a mix-up of slices or radii
 * shows in the numbers. The cases cover height lookup, the bounding box, stacks of one slice or
 * none, and the surface samples.
 */
#include "Research/NewFeatureExtraction/Model/TorsoModel.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// Four slices with their centers at -150, -50, 50 and 150.
TorsoModel Tapered() {
  TorsoModel model;
  // This has to come before the slices are filled, since it empties them.
  model.SetSliceCount(4, -200, 200);
  model.slices = {{100, 60, 90}, {120, 80, 90}, {160, 70, 110}, {140, 50, 90}};
  return model;
}

TEST(TorsoModelTest, HeightsLeadToSlices) {
  const TorsoModel model = Tapered();
  const struct {
    float height;
    int slice;
    float halfWidth;
  } cases[] = {{-200, 0, 100}, {-150, 0, 100}, {-125, 0, 105}, {25, 2, 150}, {150, 3, 140}, {200, 3, 140}};
  for (const auto& [height, slice, halfWidth] : cases) {
    EXPECT_EQ(model.GetSliceIndex(height), slice) << height;
    EXPECT_NEAR(model.InterpolateSlice(height).halfWidth, halfWidth, 1e-3) << height;
  }
}

TEST(TorsoModelTest, BoundsTakeEachRadiusFromItsOwnSlice) {
  TorsoModel model = Tapered();
  model.ComputeBounds();
  // The front's 80 comes from the second slice, the width's 160 and the back's 110 from the third.
  EXPECT_EQ(model.boundingBox, (Box3D<float>{-160, -200, -80, 160, 200, 110}));
}

TEST(TorsoModelTest, ALoadedModelMayHaveOneSliceOrNone) {
  TorsoModel model;
  model.SetSliceCount(0, -10, 10);
  model.ComputeBounds();
  EXPECT_EQ(model.boundingBox, (Box3D<float>{0, -10, 0, 0, 10, 0}));
  EXPECT_EQ(model.InterpolateSlice(5).halfWidth, 0);
  model.SetSliceCount(1, -10, 10);
  model.slices[0].halfWidth = 7;
  EXPECT_EQ(model.InterpolateSlice(9).halfWidth, 7);
}

TEST(TorsoModelTest, SamplesLieOnAnEllipseInFrontAndASuperellipseBehind) {
  TorsoModel model = Tapered();
  model.ComputePointSamples(5, 12);
  ASSERT_EQ(model.pointSamples.size(), 60u);
  EXPECT_EQ(model.pointSamplesFP.front(), (Vector3DFP{100, -200, 0}));
  EXPECT_EQ(model.pointSamplesFP.back().Y, 200);
  // Of twelve angles, the five from 30 to 150 degrees lie behind, on each of five rows. The limit
  // of 1 mm leaves out the points at 0 and 180 degrees, whose z is about 0.
  EXPECT_EQ(std::ranges::count_if(model.pointSamples, [](const XnPoint3D& p) { return p.Z > 1; }), 25);
  for (const XnPoint3D& p : model.pointSamples) {
    const TorsoSlice slice = model.InterpolateSlice(p.Y);
    const float power = p.Z > 0 ? 3 : 2;
    const float radius = p.Z > 0 ? slice.backRadius : slice.frontRadius;
    EXPECT_NEAR(std::pow(std::abs(p.X / slice.halfWidth), power) + std::pow(std::abs(p.Z / radius), power), 1, 1e-3);
  }

  // The row at -200 takes the first slice alone and drops out. The row at -100 lies halfway to the
  // second slice and keeps its samples, so four rows of twelve remain.
  model.slices[0] = {};
  model.ComputePointSamples(5, 12);
  EXPECT_EQ(model.pointSamplesFP.size(), 48u) << "an empty row has no samples";
}

}  // namespace
