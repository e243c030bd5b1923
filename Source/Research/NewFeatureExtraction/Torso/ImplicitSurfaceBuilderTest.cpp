/*
 * Builds the surface of a simple body with known measures and compares the grid, the signed
 * distances, the normals and the closest points with values that can be worked out by hand. It
 * covers the build in steps, the build at once with a limited number of cells, and the default
 * model with its point samples.
 */
#include "Research/NewFeatureExtraction/Torso/ImplicitSurfaceBuilder.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Settings/FeatureExtractorSettings.h"
#include "Research/NewFeatureExtraction/Torso/DefaultTorsoModel.h"

namespace {

// The default body's: 400 wide, 200 deep, from -250 to 350.
TorsoModel DefaultSlices() {
  TorsoModel model;
  model.SetSliceCount(TorsoModel::SliceCount, -250, 350);
  std::ranges::fill(model.slices, TorsoSlice{200, 100, 100});
  model.ComputeBounds();
  return model;
}

TEST(ImplicitSurfaceBuilderTest, SurfaceOfTheDefaultSlicesInStepsOrAlmostAtOnce) {
  // One call for each of the 13 steps, or one for the first twelve and another for the last.
  for (const auto& [async, expectedCalls] : {std::pair{true, 13}, {false, 2}}) {
    FeatureExtractorSettings settings;
    settings.calibrationControl.AsyncCalibrationEnabled = async;
    ImplicitSurfaceBuilder builder(settings);
    TorsoModel model = DefaultSlices();
    // Starts at 1 because the call that returns true ends the loop uncounted; the limit of 100
    // stops a build that never completes.
    int calls = 1;
    while (!builder.BuildStep(model) && calls < 100)
      ++calls;
    EXPECT_EQ(calls, expectedCalls);

    const ImplicitSurface& surface = model.surface;
    // Cells of 30, 30 and 25 mm: 20 * 30 = 600, 27 * 30 = 810 and 16 * 25 = 400, the sides of the
    // box below.
    EXPECT_EQ(surface.Grid().Counts(), (Vector3DFP{20, 27, 16}));
    EXPECT_EQ(surface.Grid().Box(), (Box3D<float>{-300, -355, -200, 300, 455, 200}));
    // 21 rows have their centers from y = -250 to 350, both ends included, with 92 inside cells
    // each.
    EXPECT_EQ(std::ranges::count_if(surface.Distances(), [](int32_t distance) { return distance < 0; }), 1932);
    // Four cells to the nearest outside one, counted as 30 mm each even along z, less half a cell:
    // 120 - 15.
    EXPECT_EQ(surface.GetSignedDistance({0, 0, 0}), -105);
    EXPECT_EQ(surface.GetSignedDistance({0, 0, -90}), -15);
    EXPECT_EQ(surface.GetSignedDistance({0, 0, -110}), 15);
    EXPECT_EQ(surface.GetSignedDistance({250, 0, 0}), 45);
    for (const int side : {-1, 1}) {
      const int cell = surface.CellLookupIndex({side * 250, 50, 10});
      EXPECT_EQ(surface.NormalQ12(cell), (Vector3DFP{side * 4096, 0, 0}));
      EXPECT_EQ(surface.ClosestPoint(cell), (Vector3DFP{side * 199, 50, 8}));
    }
  }
}

TEST(ImplicitSurfaceBuilderTest, TooManyCellsBecomeLargerOnesForEveryLookUp) {
  FeatureExtractorSettings settings;
  settings.torsoModel.maxImplicitSurfaceGridCellCount = {10, 150, 150};
  TorsoModel model = DefaultSlices();
  ImplicitSurfaceBuilder(settings).BuildAll(model);

  const ImplicitSurface& surface = model.surface;
  // The 600 mm that took 20 cells are now shared by 10.
  EXPECT_EQ(surface.Grid().CellSize(), (XnVector3D{60, 30, 25}));
  for (const Vector3DFP point : {Vector3DFP{10, 10, 10}, {-270, 10, 10}, {150, 10, 10}}) {
    const int32_t distance = surface.Distance(surface.CellLookupIndex(point));
    // Only the point at x = -270 lies beyond the half width of 200.
    EXPECT_EQ(distance > 0, point.X < -200);
    EXPECT_EQ(surface.GetGridValue(point), distance);
    EXPECT_EQ(surface.IntegerDistance(point), distance);
  }
}

TEST(ImplicitSurfaceBuilderTest, TheDefaultModelIsCompleteWithItsSamplesOnItsSurface) {
  TorsoModel model;
  BuildDefaultTorsoModel({}, {}, model);
  EXPECT_TRUE(model.valid);
  EXPECT_EQ(model.boundingBox, DefaultSlices().boundingBox);
  EXPECT_EQ(model.surface.Grid().Counts(), (Vector3DFP{60, 80, 40}));
  EXPECT_NEAR(model.surface.GetSignedDistance({0, 0, 0}), -100, 10);
  EXPECT_EQ(model.pointSamples.size(), 100u);
  // The tolerance is needed because distances are stored per cell and so change in steps.
  for (const XnPoint3D& sample : model.pointSamples)
    EXPECT_NEAR(model.surface.GetSignedDistance(sample), 0, 12) << sample;
}

}  // namespace
