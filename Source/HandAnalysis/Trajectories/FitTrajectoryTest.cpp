/*
 * Builds points on one known parabola, pushes some of them off it, and checks that FitTrajectory()
 * finds the parabola, tells the two kinds of points apart and gives nothing where too few agree.
 * Throw() makes the input from TruePosition(), which the tests also use as the expected answer.
 * The last test starts from such a fit and offers it single points through Extend().
 */
#include "HandAnalysis/Trajectories/FitTrajectory.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "SensorUtilities/Geometry/Vector3.h"

namespace {

constexpr int64_t Start = 5000000;
constexpr int64_t FrameTime = 33333;

// Thrown at 1 m/s sideways and falling, seen from the side.
XnPoint3D TruePosition(int64_t t) {
  const float s = ElapsedSeconds(Start, t);
  return {100 + 1000 * s, 300 + 500 * s - 4905 * s * s, 1500 - 200 * s};
}

std::vector<TimedPoint> Throw(int count, const std::vector<int>& outliers) {
  std::vector<TimedPoint> points;
  for (int i = 0; i < count; ++i)
    points.push_back({Start + i * FrameTime, TruePosition(Start + i * FrameTime)});
  // Moves outliers by 60 to 80 mm in Y, well beyond the 15 mm of MaxInlierError: frame 4 gets 60 +
  // 10 * 1 = 70.
  for (const int i : outliers)
    points[i].position.Y += 60 + 10 * static_cast<float>(i % 3);
  return points;
}

TEST(FitTrajectoryTest, FindsAParabolaAmongOutliers) {
  for (const uint32_t seed : {0u, 1u, 12345u, 0xFFFFFFFFu}) {
    const std::optional<FittedTrajectory> fit = FitTrajectory(Throw(12, {0, 4, 7, 11}), seed);
    ASSERT_TRUE(fit);
    // Frames 0 and 11 are outliers, so the stretch runs from frame 1 to frame 10.
    EXPECT_EQ(fit->t0, Start + FrameTime);
    EXPECT_EQ(fit->t1, Start + 10 * FrameTime);
    for (int i = 0; i < 12; ++i) {
      const int64_t t = Start + i * FrameTime;
      EXPECT_LT(Distance3(fit->PositionAt(t), TruePosition(t)), 1) << i;
      EXPECT_EQ(fit->points[i].isInlier, i != 0 && i != 4 && i != 7 && i != 11) << i;
    }
  }
}

TEST(FitTrajectoryTest, TheSameSeedGivesTheSameFit) {
  const std::vector<TimedPoint> points = Throw(6, {1, 4});
  const std::optional<FittedTrajectory> a = FitTrajectory(points, 7), b = FitTrajectory(points, 7);
  ASSERT_TRUE(a && b);
  EXPECT_EQ(a->axes[AxisY].a, b->axes[AxisY].a);
  EXPECT_EQ(a->axes[AxisY].c, b->axes[AxisY].c);
}

TEST(FitTrajectoryTest, NeedsInliersForSixOfTenFrames) {
  std::vector<TimedPoint> points = Throw(16, {});
  EXPECT_FALSE(FitTrajectory(std::span(points).first(2), 1));
  EXPECT_TRUE(FitTrajectory(std::span(points).first(3), 1));

  // Eleven frames with only the first 5 and the last 2 seen, then one less.
  points.erase(points.begin() + 5, points.begin() + 9);
  // Frames 0 to 4, 9 and 10 are left: 7 of 11 is 0.64, across a gap of four frames.
  EXPECT_TRUE(FitTrajectory(std::span(points).first(7), 1));
  points.erase(points.begin() + 3, points.begin() + 5);
  // Frames 0, 1, 2, 9 and 10 are left: 5 of 11 is 0.45.
  EXPECT_FALSE(FitTrajectory(std::span(points).first(5), 1));
}

TEST(FitTrajectoryTest, PointsAtOneTimeDoNoHarm) {
  std::vector<TimedPoint> points = Throw(6, {});
  for (TimedPoint& point : points)
    point.timestamp = Start;
  EXPECT_FALSE(FitTrajectory(points, 1));
}

TEST(FittedTrajectoryTest, ExtendsOverPointsOnItsParabolas) {
  // The errors are on z alone. 14 mm is taken in and 15.1 mm is not; frame 3 lies inside the
  // stretch and changes nothing.
  const struct {
    int frame;
    float error;
    int first, last;
  } cases[] = {{6, 0, 0, 6}, {8, 14, 0, 8}, {6, 15.1f, 0, 5}, {-1, 0, -1, 5}, {-2, 16, 0, 5}, {3, 0, 0, 5}};
  for (const auto& c : cases) {
    // Each case needs a new fit, since Extend() moves its ends.
    FittedTrajectory fit = *FitTrajectory(Throw(6, {}), 1);
    const int64_t t = Start + c.frame * FrameTime;
    fit.Extend({t, TruePosition(t) + XnVector3D{0, 0, c.error}});
    EXPECT_EQ(fit.t0, Start + c.first * FrameTime) << c.frame;
    EXPECT_EQ(fit.t1, Start + c.last * FrameTime) << c.frame;
    EXPECT_TRUE(std::ranges::is_sorted(fit.points, {}, &FittedTrajectory::Point::timestamp)) << c.frame;
  }
}

}  // namespace
