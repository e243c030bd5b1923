/*
 * Samples points from known ellipses, sums them in ConicMoments and checks that
 * FitEllipseToMoments gives the same ellipse back. Points on a line must give nothing.
 */
#include "SensorUtilities/Geometry/Ellipse2D.h"

#include <gtest/gtest.h>

#include "SensorUtilities/Geometry/Angles.h"

namespace {

TEST(Ellipse2DTest, FitFindsTheEllipseThatPointsLieOn) {
  const struct {
    Ellipse2D truth;
    int arcDeg;
  } cases[] = {{{{0, 0}, {1, 0}, 20, 10}, 360},
               {{{3, -2}, {0, 1}, 9, 8}, 360},
               {{{100, 70}, {0.6f, 0.8f}, 8, 5}, 360},
               {{{-40, 70}, {0.8f, -0.6f}, 150, 90}, 180}};
  for (const auto& [truth, arcDeg] : cases) {
    ConicMoments moments;
    // Steps of 20 degrees make 18 points of a full turn and 9 of the half turn.
    for (int degrees = 0; degrees < arcDeg; degrees += 20)
      moments.AddPoint(truth.center + truth.majorAxis * (truth.majorRadius * std::cos(ToRadians(degrees))) +
                       truth.MinorAxis() * (truth.minorRadius * std::sin(ToRadians(degrees))));
    const std::optional<Ellipse2D> fit = FitEllipseToMoments(moments);
    ASSERT_TRUE(fit) << truth.majorRadius;
    EXPECT_LT(Length(fit->center - truth.center), 0.01);
    // An axis and its opposite describe the same ellipse, so the sign must not count.
    EXPECT_NEAR(std::abs(Dot(fit->majorAxis, truth.majorAxis)), 1, 1e-4);
    EXPECT_NEAR(fit->majorRadius, truth.majorRadius, 0.01);
    EXPECT_NEAR(fit->minorRadius, truth.minorRadius, 0.01);
  }
}

TEST(Ellipse2DTest, NoFitForPointsOnALine) {
  ConicMoments moments;
  for (float i = 0; i < 8; ++i) {
    // Checked before each point is added, so the fit sees 0 to 7 points.
    EXPECT_FALSE(FitEllipseToMoments(moments)) << i;
    moments.AddPoint({5 + i, 2 * i});
  }
}

}  // namespace
