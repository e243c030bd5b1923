#include "HandAnalysis/Trajectories/FittedMotion.h"

#include <gtest/gtest.h>

#include "HandAnalysis/Trajectories/MotionExtrema.h"

namespace {

// A span between two times in ms with x = x0 + speed * s and a point every 33 ms.
FittedTrajectory Span(int64_t from, int64_t to, float x0, float speed, bool inliers = true) {
  FittedTrajectory span;
  span.t0 = from * 1000;
  span.t1 = to * 1000;
  span.axes[AxisX] = {0, speed, x0};
  span.axes[AxisZ] = {0, speed, x0};
  for (int64_t t = from; t <= to; t += 33)
    span.points.Add({t * 1000, inliers});
  return span;
}

FittedMotion Chain(std::initializer_list<FittedTrajectory> spans) {
  FittedMotion motion;
  for (const FittedTrajectory& span : spans)
    motion.Add(span);
  return motion;
}

TEST(FittedMotionTest, CutsNeighboursWhereTheyAgree) {
  // They cross at 150 ms: 150 = 300 * 0.5.
  FittedMotion motion = Chain({Span(0, 300, 0, 1000), Span(60, 400, 75, 500)});
  motion.Prune();
  ASSERT_EQ(motion.Count(), 2);
  EXPECT_NEAR(static_cast<double>(motion.Spans()[0].t1), 150000, 1);
  EXPECT_EQ(motion.Spans()[0].t1, motion.Spans()[1].t0);
}

TEST(FittedMotionTest, RemovesWhatIsLeftWithoutSupport) {
  // The middle one is cut away by the last; the first is then cut by it too.
  FittedMotion motion = Chain({Span(0, 200, 0, 100), Span(150, 250, 0, 100), Span(150, 400, 0, 100)});
  motion.Prune();
  ASSERT_EQ(motion.Count(), 2);
  EXPECT_EQ(motion.Spans()[0].t1, 150000);

  motion = Chain({Span(0, 200, 0, 100), Span(150, 400, 0, 100, false)});
  motion.Prune();
  EXPECT_EQ(motion.Count(), 1);
}

TEST(FittedMotionTest, Queries) {
  const FittedMotion motion = Chain({Span(0, 330, 100, 1000), Span(396, 726, 600, 0)});  // with a gap
  EXPECT_FALSE(motion.PositionAt(350000));
  EXPECT_FLOAT_EQ(motion.PositionAt(200000)->X, 300);
  EXPECT_EQ(motion.Accumulate(33000, 330000).count, 10);
  EXPECT_EQ(motion.Accumulate(340000, 400000).count, 11);  // the last span to its end
  EXPECT_EQ(motion.CountPoints(33000, 429000).total, 12);
  EXPECT_NEAR(motion.Integral(0, 200000).X, 0.2 * 200, 0.01);
  EXPECT_EQ(motion.ZStepFraction(0, 330000, 1), 1);
  EXPECT_EQ(motion.ZStepFraction(0, 330000, -1), 0);
  EXPECT_EQ(motion.ZStepFraction(340000, 350000, 1), 0);  // nothing there
  EXPECT_EQ(motion.FindDepthBelow(396000, 726000, 601), 396000);
}

TEST(MotionExtremaTest, ASwingCountsFromItsLimitOn) {
  // Two rests with a jump between them.
  for (const auto& [swing, count] : {std::pair{24.9f, 1u}, {25.0f, 2u}}) {
    const FittedMotion motion = Chain({Span(0, 200, 100, 0), Span(233, 433, 100 + swing, 0)});
    MotionExtrema extrema(AxisX, 25);
    extrema.Update(motion);
    EXPECT_EQ(extrema.List().size(), count) << swing;
    EXPECT_EQ(extrema.List().front().tStart, 0) << swing;
    EXPECT_EQ(extrema.List().back().tEnd, 433000) << swing;
  }
}

}  // namespace
