/*
 * Runs SmoothContour on made-up contours whose smoothed form is known. One is a parabola in
 * column, row and shift, which the fit must give back unchanged; the other is a straight line with
 * one fold, which must give one corner.
 */
#include "Research/NewFeatureExtraction/Silhouette/ContourSmoothing.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Silhouette/TestContourPicture.h"

namespace {

ContourPoint PointAt(int column, int row, int shift) {
  ContourPoint point{};
  point.column = column;
  point.row = row;
  point.shift = shift;
  return point;
}

TEST(ContourSmoothingTest, AParabolaStaysAsItIsUpToItsEnds) {
  const TestContourPicture picture;
  for (const int halfWindow : {2, 3, 4}) {
    std::vector<ContourPoint> points;
    for (int t = -7; t <= 7; ++t)
      points.push_back(PointAt(200 + 3 * t, 50 + t * t, 900 + 2 * t - t * t));
    ASSERT_TRUE(SmoothContour(points, halfWindow, picture.converter, picture.tables));

    // The exact curve at a time that need not be whole, so that the tangent can be taken from two
    // points 0.1 apart.
    const auto inWorld = [&](float t) {
      return picture.converter.ProjectiveToRealWorld(200 + 3 * t, 50 + t * t,
                                                     picture.tables.ShiftToDepthF(900 + 2 * t - t * t));
    };
    for (float t = -7; const ContourPoint& point : points) {
      EXPECT_LT(Distance3(point.smoothed, point.Image()), 0.001f);
      EXPECT_LT(Distance3(point.smoothedWorld, inWorld(t)), 0.05f);
      EXPECT_GT(Dot(point.normal, Normalize3(Cross(inWorld(t), inWorld(t + 0.05f) - inWorld(t - 0.05f)))), 0.9999f);
      ++t;
    }
  }
}

// A line that is straight in the image and its shifts is straight in the world, however the depth runs along it.
TEST(ContourSmoothingTest, OnlyABendIsACorner) {
  const TestContourPicture picture;
  std::vector<ContourPoint> points;
  // The row falls to 50 at column 100 and rises again, which is the fold. The first and last point
  // get no corner mark from SmoothContour and keep the false from PointAt.
  for (int t = -20; t <= 20; ++t)
    points.push_back(PointAt(100 + t, 50 + std::abs(t), 900 + t));
  SmoothContour(points, 3, picture.converter, picture.tables);
  for (const ContourPoint& point : points)
    EXPECT_EQ(point.corner, point.column == 100) << point.column;
}

}  // namespace
