/*
 * Feeds the corners of a box with known sides into LineFitAccumulator and checks the mean, axes,
 * variances and lines that come out. Further tests cover the state after Reset, weights, and a
 * line forced through a distant point.
 */
#include "SensorUtilities/Geometry/LineFit.h"

#include <gtest/gtest.h>

namespace {

// The corners of a box around a center, turned so that its longest side lies along (0.6, 0.8, 0).
LineFitAccumulator BoxCorners(const XnPoint3D& center, const XnPoint3D& origin) {
  LineFitAccumulator points{.origin = origin};
  for (const float a : {-300.0f, 300.0f})
    for (const float b : {-40.0f, 40.0f})
      for (const float c : {-5.0f, 5.0f})
        points.AddPoint(center + a * XnVector3D{0.6f, 0.8f, 0} + b * XnVector3D{0, 0, 1} +
                        c * XnVector3D{0.8f, -0.6f, 0});
  return points;
}

TEST(LineFitTest, FindsTheSidesOfABox) {
  const XnPoint3D center{100, 200, 3000};
  // The choice of origin must not change the result, whether it is far from the points or close to
  // them.
  for (const XnPoint3D& origin : {XnPoint3D{0, 0, 0}, XnPoint3D{90, 210, 2950}}) {
    const LineFitAccumulator points = BoxCorners(center, origin);
    EXPECT_EQ(points.count, 8);
    EXPECT_LT(Distance3(points.Mean(), center), 1e-3);
    const ZoPrincipalAxes box = ZoPrincipalAxes::Compute(points);
    EXPECT_NEAR(std::abs(Dot(GetColumn(box.axes, 0), {0.6f, 0.8f, 0})), 1, 1e-5);
    // Column 2 is the narrowest direction, the side of half length 5.
    EXPECT_NEAR(std::abs(Dot(GetColumn(box.axes, 2), {0.8f, -0.6f, 0})), 1, 1e-5);
    // Each corner is half a side from the center, so the variances are the squares of 300, 40 and
    // 5.
    EXPECT_NEAR(box.variances[0], 90000, 0.5);
    EXPECT_NEAR(box.variances[1], 1600, 0.05);
    EXPECT_NEAR(box.variances[2], 25, 0.05);
  }
}

TEST(LineFitTest, EmptyAfterReset) {
  LineFitAccumulator points = BoxCorners({0, 0, 0}, {1, 2, 3});
  points.Reset();
  // An empty accumulator has the mean (0, 0, 0), not its origin.
  EXPECT_EQ(points.Mean(), (XnPoint3D{0, 0, 0}));
  EXPECT_EQ(ZoPrincipalAxes::Compute(points).variances, (std::array<float, 3>{}));
  points.AddPoint({1, 2, 3});
  // The sums are zero because the point lies on the origin (1, 2, 3), which Reset has kept.
  EXPECT_EQ(points.sums, (std::array<double, 3>{}));
  EXPECT_EQ(points.Mean(), (XnPoint3D{1, 2, 3}));
}

TEST(LineFitTest, AWeightCountsLikeSoManyPoints) {
  LineFitAccumulator points;
  points.AddPoint({0, 0, 0}, 3);
  points.AddPoint({0, 40, 0});
  EXPECT_EQ(points.Mean(), (XnPoint3D{0, 10, 0}));
  // The mean of the squares is 1600 / 4 = 400, less 10 * 10 for the mean.
  EXPECT_NEAR(ZoPrincipalAxes::Compute(points).variances[0], 300, 0.01);
}

TEST(LineFitTest, ALineThroughAFarPointAimsAtThePoints) {
  const LineFitAccumulator points = BoxCorners({100, 200, 3000}, {0, 0, 0});
  EXPECT_NEAR(std::abs(points.FitLine().direction.Y), 0.8, 1e-4);
  const Line3D<float> line = points.FitLineThrough({100, 200, 2000});
  EXPECT_EQ(line.origin, (XnPoint3D{100, 200, 2000}));
  // Seen from 1000 in front of the box, the spread along Z is 1000 * 1000 + 1600, far more than
  // the 90000 along the longest side.
  EXPECT_NEAR(std::abs(line.direction.Z), 1, 1e-4);
}

}  // namespace
