/*
 * Builds a torso from round or half-flat slices inside a coarse grid, runs RefineClosestPoints on
 * it and compares the stored closest points with ones worked out by hand. The Bottle model
 * supplies a wide part, a narrow neck and empty slices on top, so that walls, ledges and ends all
 * occur. ComputeNormals is not called: a closest point comes either from the refinement or from
 * what a test wrote before it.
 */
#include "Research/NewFeatureExtraction/Model/ClosestPoints.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// RefineClosestPoints asks only whether a distance is negative, so these need the right sign and
// not a true distance.
constexpr int32_t Inside = -1, Outside = 1;

// Round slices, 100 mm in radius from -200 to 0 and 50 mm from there to 100, and empty ones up to 200. The cells have
// their centers at multiples of 20 mm, and all are outside.
TorsoModel Bottle() {
  TorsoModel model;
  model.SetSliceCount(TorsoModel::SliceCount, -200, 200);
  model.backExponent = 2;
  // The longer fill has to come first: the second one overwrites its first ten slices, which
  // leaves five narrow ones above them.
  std::fill_n(model.slices.begin(), 15, TorsoSlice{50, 50, 50});
  std::fill_n(model.slices.begin(), 10, TorsoSlice{100, 100, 100});
  // 420 mm over 21 cells and 620 mm over 31 both give cells of 20 mm, the first centers lying at
  // -200 and -300.
  model.surface.ResizeGrid(CellGrid({-210, -310, -210, 210, 310, 210}, {21, 31, 21}));
  std::ranges::fill(model.surface.Distances(), Outside);
  return model;
}

TEST(ClosestPointsTest, LieOnTheSlicesWallsLedgesAndEnds) {
  TorsoModel model = Bottle();
  RefineClosestPoints(model);
  const struct {
    const char* name;
    Vector3DFP cell;
    XnPoint3D closest;
  } cases[] = {{"beside", {200, -100, 0}, {100, -100, 0}},
               {"front left", {-120, -100, -160}, {-60, -100, -80}},
               {"back right", {160, -60, 120}, {80, -60, 60}},
               {"below", {20, -260, -40}, {20, -200, -40}},
               {"below the rim", {0, -260, 160}, {0, -200, 100}},
               {"above the ledge", {-80, 20, 0}, {-80, 0, 0}},
               {"beside the neck, but nearer to the ledge", {200, 40, 0}, {100, 0, 0}},
               {"among the empty slices", {20, 180, 0}, {20, 100, 0}}};
  for (const auto& [name, cell, closest] : cases) {
    const XnPoint3D found = ToFloat(model.surface.ClosestPoint(model.surface.CellLookupIndex(cell)));
    // The place may slide along the wall further than the distance changes, so it gets the wider
    // tolerance. An outline's chord spans 11.25 degrees and lies up to 100 * (1 - cos 5.625) = 0.5
    // mm inside the circle; rounding to whole millimetres adds to that.
    EXPECT_LT(Distance3(found, closest), 6) << name;
    EXPECT_NEAR(Distance3(found, ToFloat(cell)), Distance3(closest, ToFloat(cell)), 1.5) << name;
  }
}

TEST(ClosestPointsTest, AnEmptySliceLeavesNothingHoweverItsHeightRounds) {
  for (float top = 200; top < 210; top += 0.7f) {
    TorsoModel model = Bottle();
    // The slices are put back after the call, so the bottle keeps its shape whatever SetSliceCount
    // does to them.
    const std::vector<TorsoSlice> slices = model.slices;
    model.SetSliceCount(TorsoModel::SliceCount, -200, top);
    model.slices = slices;
    RefineClosestPoints(model);
    // The neck ends straight below this cell, about 80 mm away, which keeps x at 20. A point on
    // the axis at the cell's own height would be only 20 mm away and would win.
    EXPECT_EQ(model.surface.ClosestPoint(model.surface.CellLookupIndex({20, 180, 0})).X, 20) << top;
  }
}

TEST(ClosestPointsTest, FrontAndBackHaveShapesOfTheirOwn) {
  // A slice's numbers are its half width, its depth to the front (negative z) and its depth to the
  // back. In the first case 200 - 60 leaves 140, in the second 200 - 100 leaves 100; a front depth
  // of 0 makes a flat front.
  const struct {
    TorsoSlice slice;
    Vector3DFP cell;
    float distance;
  } cases[] = {{{150, 60, 100}, {0, 0, -200}, 140},
               {{150, 60, 100}, {0, 0, 200}, 100},
               {{150, 0, 100}, {100, 0, -40}, 40},
               {{100, 100, 100}, {200, 0, -200}, 182.8f},  // on a circle
               {{100, 100, 100}, {200, 0, 200}, 170.6f}};  // where x and z are 100 over the cube root of 2
  for (const auto& c : cases) {
    TorsoModel model = Bottle();
    model.backExponent = 3;
    std::ranges::fill(model.slices, c.slice);
    RefineClosestPoints(model);
    const Vector3DFP found = model.surface.ClosestPoint(model.surface.CellLookupIndex(c.cell));
    EXPECT_NEAR(Length(ToFloat(found - c.cell)), c.distance, 1.5) << &c - cases;
  }
}

TEST(ClosestPointsTest, KeepTheEstimateForInsideCellsAndWithoutSlices) {
  constexpr Vector3DFP Estimate{1, 2, 3};
  TorsoModel model = Bottle();
  const auto refined = [&](const Vector3DFP& point) {
    // Written anew for each call, so that a point left by an earlier refinement cannot pass for
    // the estimate.
    std::ranges::fill(model.surface.ClosestPoints(), Estimate);
    RefineClosestPoints(model);
    return model.surface.ClosestPoint(model.surface.CellLookupIndex(point));
  };
  model.surface.Distances()[model.surface.CellLookupIndex({0, 0, 0})] = Inside;
  EXPECT_EQ(refined({0, 0, 0}), Estimate);
  // The thickness becomes negative, so there are no layers and the estimate meets no rival.
  std::swap(model.bottom, model.top);
  EXPECT_EQ(refined({200, 0, 0}), Estimate);
  model.SetSliceCount(0, -200, 200);
  EXPECT_EQ(refined({200, 0, 0}), Estimate);
}

TEST(ClosestPointsTest, AnyExponentOfALoadedModelGivesPointsNearTheGrid) {
  for (const float exponent : {-1e30f, -0.01f, 0.0f, 1e-30f, 0.5f, 1e30f}) {
    TorsoModel model = Bottle();
    model.backExponent = exponent;
    RefineClosestPoints(model);
    // Cell centers lie at most 412 mm from the origin, so the limit is loose and catches only
    // points that an extreme exponent throws far away.
    const auto isNear = [](const Vector3DFP& point) { return Length(ToFloat(point)) < 1000; };
    EXPECT_TRUE(std::ranges::all_of(model.surface.ClosestPoints(), isNear)) << exponent;
  }
}

}  // namespace
