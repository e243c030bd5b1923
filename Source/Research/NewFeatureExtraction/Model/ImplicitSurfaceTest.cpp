/*
 * Gives cells distances that reveal which cell a look-up chose, and checks the look-ups against
 * each other at points where their rounding differs. Further tests cover a surface without a grid,
 * the normals and closest points of a plane, and the limits of usable grids. The expected values
 * record the present rounding of each look-up, so a change to one of them shows here.
 */
#include "Research/NewFeatureExtraction/Model/ImplicitSurface.h"

#include <gtest/gtest.h>

#include <limits>
#include <numeric>

namespace {

// 4 x 3 x 2 cells of 30 mm, each with its index for a distance. Rounded, x runs from -61 to 59; truncated, from -60.
ImplicitSurface NumberedCells() {
  ImplicitSurface surface;
  surface.ResizeGrid({{-60.6f, 0, 0, 59.4f, 90, 60}, {4, 3, 2}});
  // The index runs fastest along z, then y, then x: cell (1, 1, 1) holds 1 * 6 + 1 * 2 + 1 = 9.
  std::iota(surface.Distances().begin(), surface.Distances().end(), 0);
  return surface;
}

TEST(ImplicitSurfaceTest, EachLookUpRoundsInItsOwnWay) {
  const ImplicitSurface surface = NumberedCells();
  constexpr int None = ImplicitSurface::NoCell, Outside = ImplicitSurface::OutsideGridValue;
  constexpr float Far = ImplicitSurface::FarOutsideMm;
  const struct {
    Vector3DFP point;
    int cell, gridValue, integerDistance;
    float signedDistance;
  } cases[] = {
      {{-15, 45, 45}, 9, 9, 9, 9}, {{-61, 0, 0}, 0, 0, 1, Far},    {{-62, 0, 0}, None, Outside, 2, Far},
      {{-31, 0, 0}, 6, 0, 0, 0},  // 30 mm are a little more than a cell in Q16, and a little less in Q10 and Q15
      {{-30, 0, 0}, 6, 6, 0, 6},   {{59, 90, 60}, 23, 23, 23, 23}, {{89, 130, 60}, None, Outside, 50 + 23, Far},
  };
  // At x = -61 the rounded box still contains the point, but the truncated one begins 1 mm further
  // on: hence the integer distance of 1 and the signed one of Far. The last point is 30 and 40 mm
  // outside the box, which makes 50, plus the 23 of the corner cell.
  for (const auto& [point, cell, gridValue, integerDistance, signedDistance] : cases) {
    SCOPED_TRACE(ToFloat(point));
    EXPECT_EQ(surface.CellLookupIndex(point), cell);
    EXPECT_EQ(surface.GetGridValue(point), gridValue);
    EXPECT_EQ(surface.IntegerDistance(point), integerDistance);
    EXPECT_EQ(surface.GetSignedDistance(ToFloat(point)), signedDistance);
  }
  // The last cell has its center at (45, 75, 45).
  EXPECT_EQ(surface.TorsoSurfaceDistanceSquared({45 + 300, 75 + 400, 45}), (500 + 23) * (500 + 23));
  // By the exact cells this point lies in the second along x, which has its center at (-15, 15, 15).
  EXPECT_FLOAT_EQ(surface.SurfaceDistanceSquared({-30.5f, 15, 15}), (15.5f + 6) * (15.5f + 6));
}

TEST(ImplicitSurfaceTest, ACellJustBelowAWholeSizeIsNotTakenForASmallerOne) {
  ImplicitSurface surface;
  surface.ResizeGrid({{0, 0, 0, 599.9999f, 30, 30}, {20, 1, 1}});
  std::iota(surface.Distances().begin(), surface.Distances().end(), 0);
  // The size of 29.999995 mm has to become 30, which puts 560 into cell 18. Cut down to 29, it
  // would give cell 19.
  EXPECT_EQ(surface.IntegerDistance({560, 0, 0}), 18);
}

TEST(ImplicitSurfaceTest, EverythingIsFarFromNoSurface) {
  // Never given a grid: each look-up has to answer without touching the empty arrays.
  const ImplicitSurface surface;
  EXPECT_EQ(surface.GetSignedDistance({0, 0, 0}), ImplicitSurface::FarOutsideMm);
  EXPECT_EQ(surface.CellLookupIndex({}), ImplicitSurface::NoCell);
  EXPECT_EQ(surface.GetGridValue({}), ImplicitSurface::OutsideGridValue);
  EXPECT_GT(surface.IntegerDistance({}), 10000);
  EXPECT_GT(surface.TorsoSurfaceDistanceSquared({}), 10000 * 10000);
  EXPECT_GT(surface.SurfaceDistanceSquared({}), 10000 * 10000);
}

TEST(ImplicitSurfaceTest, NormalsAndClosestPointsOfASlantedPlane) {
  ImplicitSurface surface;
  // The cells measure 10, 20 and 50 mm, so a slope that was not divided by its own axis's size
  // would tilt the normal.
  surface.ResizeGrid({{0, 0, 0, 50, 60, 150}, {5, 3, 3}});
  const CellGrid& grid = surface.Grid();
  constexpr XnVector3D Normal{0.6f, 0, 0.8f};
  for (int i = 0; i < grid.CellCount(); ++i)
    surface.Distances()[i] = ToFixedPoint(Dot(grid.CellCenter({i / 9, i / 3 % 3, i % 3}), Normal), 0);
  // The parts cover rows 0 to 2 and 3 to 4. Row 2 reads its neighbour from the other part, which
  // is why all distances are written first.
  surface.ComputeNormals(0, 2);
  surface.ComputeNormals(1, 2);

  // These cells have both neighbours along x and z. Along y some lie at the border, but there the
  // plane does not change.
  for (const Vector3DFP cell : {Vector3DFP{1, 0, 1}, {2, 1, 1}, {3, 2, 1}}) {
    EXPECT_EQ(surface.NormalQ12(grid.Index(cell)), ToFixedPoint(Normal, 12));
    // The plane passes through the origin, so a point on it has a product of 0 with the normal,
    // apart from rounding.
    EXPECT_NEAR(Dot(ToFloat(surface.ClosestPoint(grid.Index(cell))), Normal), 0, 1);
  }
}

TEST(ImplicitSurfaceTest, GridsThatCannotBeIndexedAreNotUsable) {
  constexpr Box3D<float> Box{0, 0, 0, 100, 100, 100};
  // Cells of exactly 1 mm still pass; 101 of them along 100 mm would be smaller.
  EXPECT_TRUE(CellGrid::IsUsable(Box, {1, 100, 5}));
  EXPECT_FALSE(CellGrid::IsUsable(Box, {1, 101, 5}));
  EXPECT_FALSE(CellGrid::IsUsable(Box, {1, 1, 0}));
  EXPECT_FALSE(CellGrid::IsUsable({100, 0, 0, 0, 100, 100}, {1, 1, 1}));
  EXPECT_FALSE(CellGrid::IsUsable({0, 0, 0, 1e12f, 100, 100}, {1, 1, 1}));
  EXPECT_FALSE(CellGrid::IsUsable({0, std::numeric_limits<float>::quiet_NaN(), 0, 100, 100, 100}, {1, 1, 1}));
  // The cells have a good size of 4.5 mm, but 8 * 10^9 of them are too many for a 32-bit index.
  EXPECT_FALSE(CellGrid::IsUsable({0, 0, 0, 9000, 9000, 9000}, {2000, 2000, 2000}));
}

}  // namespace
