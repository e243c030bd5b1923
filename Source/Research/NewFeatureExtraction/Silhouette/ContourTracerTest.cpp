/*
 * Draws simple pictures of a user and of things around him, traces them, and checks the number,
 * direction, strength and smoothing of the contours. Most tests go through Trace, which makes a
 * new tracer each time; the one about inputs without contours keeps a tracer and its result, to
 * see that nothing stays. Several cases sit right at a threshold, so a change of a limit in
 * ContourParameters shows here.
 */
#include "Research/NewFeatureExtraction/Silhouette/ContourTracer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>

#include "Research/NewFeatureExtraction/Silhouette/TestContourPicture.h"

namespace {

// Both corners belong to the box, so it has 80 columns and 120 rows.
constexpr Rect2D Body{100, 60, 179, 179};

TracedContours Trace(const ContourInput& input, bool useSSE = true) {
  TracedContours result;
  ContourTracer(ContourParameters::ForSegmentGraph(QVGA, input.tables), useSSE).Run(input, result);
  return result;
}

int CountPointsIn(const TracedContours& traced, const Rect2D& area) {
  return static_cast<int>(
      std::ranges::count_if(traced.points, [&](const ContourPoint& p) { return area.Contains(p.column, p.row); }));
}

TEST(ContourTracerTest, ADiscGivesOneClosedClockwiseContourWithNormalsToTheOutside) {
  TestContourPicture picture;
  for (int y = 0; y < picture.Height; ++y)
    for (int x = 0; x < picture.Width; ++x)
      if (std::hypot(x - 160, y - 120) < 50) picture.Set(x, y, 1500, picture.User);

  for (const bool useSSE : {true, false}) {
    const TracedContours traced = Trace(picture.Input(1500), useSSE);
    ASSERT_EQ(traced.contours.size(), 1u);
    EXPECT_TRUE(traced.contours[0].closed);
    // A ring of radius 49.5 with diagonal steps has about 8 * 49.5 / sqrt(2) = 280 pixels.
    EXPECT_NEAR(traced.contours[0].PointCount(), 280, 4);
    // The contour is closed, so its last point comes before its first, and that pair is tested
    // too.
    XnPoint3D previous = traced.points.back().world;
    for (const ContourPoint& point : traced.points) {
      EXPECT_TRUE(point.strong);
      // The world's Y points up and the disc lies around the middle of the picture, so a negative
      // Z means clockwise as seen in the image.
      EXPECT_LT(Cross(previous, point.world).Z, 0);
      EXPECT_GT(Dot(point.normal, Normalize3({point.world.X, point.world.Y, 0})), 0.9f);
      EXPECT_NEAR(std::hypot(point.smoothed.X - 160, point.smoothed.Y - 120), 49.5f, 0.6f);
      EXPECT_NEAR(point.smoothedWorld.Z, 1500, 8);
      previous = point.world;
    }
  }
}

TEST(ContourTracerTest, AStepInsideTheUserIsTracedOnItsNearSide) {
  enum Kind { NoEdge, Weak, Strong };
  struct Case {
    int depth, step;
    Kind kind;
  };
  // At 4 m one shift is 46 mm.
  const Case cases[] = {{1500, 19, NoEdge}, {1500, 20, Weak},  {1500, 39, Weak},   {1500, 40, Strong},
                        {4000, 40, NoEdge}, {4000, 100, Weak}, {4000, 250, Strong}};
  constexpr Rect2D Arm{130, 90, 149, 149};
  // At 1500 mm the limits are 20 mm for a weak edge and 40 mm for a strong one. At 4000 mm they
  // are 2 and 4 shifts: 40 mm is less than one shift, 100 mm about two and 250 mm more than five.
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << c.step << " mm at " << c.depth);
    TestContourPicture picture;
    picture.Draw(Body, c.depth);
    picture.Draw(Arm, c.depth - c.step);
    const TracedContours traced = Trace(picture.Input(c.depth));

    // The arm has 20 columns and 60 rows, so its outline has 2 * 80 - 4 = 156 pixels, as a corner
    // belongs to two sides.
    const int outline = c.kind == NoEdge ? 0 : 2 * (Arm.Width() + Arm.Height()) - 4;
    EXPECT_EQ(CountPointsIn(traced, Arm), outline);
    // The same count in the wider box shows that the chest around the arm, the far side of the
    // step, has no points.
    EXPECT_EQ(CountPointsIn(traced, Arm.WidenedBy(5)), outline);
    for (const ContourPoint& point : traced.points)
      EXPECT_EQ(point.strong, !Arm.Contains(point.column, point.row) || c.kind == Strong);
  }
}

TEST(ContourTracerTest, TheOutlineEndsAtThingsInFrontAndAtTheEdgeOfThePicture) {
  TestContourPicture hidden;
  hidden.Draw(Body, 1500);
  hidden.Draw({0, 150, 319, 239}, 1400, hidden.Other);
  TestContourPicture cut;
  cut.Draw({Body.minX, Body.minY, Body.maxX, 239}, 1500);

  for (const TestContourPicture* picture : {&hidden, &cut}) {
    const TracedContours traced = Trace(picture->Input(1500));
    ASSERT_EQ(traced.contours.size(), 1u);
    EXPECT_FALSE(traced.contours[0].closed);
    // Clockwise, the open outline goes up the left side, over the top and down the right side.
    EXPECT_EQ(traced.points.front().column, Body.minX);
    EXPECT_EQ(traced.points.back().column, Body.maxX);
    EXPECT_EQ(CountPointsIn(traced, Body.WidenedBy(-1)), 0);
  }
}

TEST(ContourTracerTest, EndsAreJoinedAcrossThreePixelsAndTwiceTheThreshold) {
  struct Case {
    int hiddenRows, depthStep;
    std::size_t contours;
  };
  // The upper part ends at row 119. With two hidden rows the lower one starts at row 122, three
  // pixels on, and both sides are joined into one contour; with three it is four pixels, beyond
  // the match radius. A step of 80 mm is just twice the edge threshold of 40.
  for (const Case& c : {Case{2, 0, 1}, Case{3, 0, 2}, Case{2, 80, 1}, Case{2, 81, 2}}) {
    TestContourPicture picture;
    picture.Draw(Body, 1500);
    picture.Draw({Body.minX, 120, Body.maxX, Body.maxY}, 1500 + c.depthStep);
    picture.Draw({0, 120, 319, 119 + c.hiddenRows}, 1000, picture.Other);
    EXPECT_EQ(Trace(picture.Input(1500)).contours.size(), c.contours) << c.hiddenRows << ", " << c.depthStep;
  }
}

// Two things whose outlines meet in one column have the user on opposite sides.
TEST(ContourTracerTest, AContourIsSplitWhereTheNearSideChanges) {
  TestContourPicture picture;
  picture.Draw({0, 0, 319, 239}, 1000, picture.Other);
  picture.Draw({100, 60, 200, 179}, 5000, 0);
  picture.Draw({100, 60, 150, 118}, 1500);
  picture.Draw({150, 120, 200, 179}, 1500);
  picture.Draw({100, 119, 200, 119}, 1000, picture.Other);

  const TracedContours traced = Trace(picture.Input(1500));
  ASSERT_EQ(traced.contours.size(), 2u);
  // Clockwise, the upper part's right side runs down from row 60 and the lower part's left side
  // runs up from row 179. Both end at the hidden row, so close as they are, no end meets a start.
  for (const Contour& contour : traced.contours) {
    const int startRow = traced.points[contour.first].row, endRow = traced.points[contour.last].row;
    EXPECT_TRUE(startRow == 60 || startRow == 179);
    EXPECT_NEAR(endRow, 119, 1);
  }
}

TEST(ContourTracerTest, ShortContoursAreDroppedOrLeftUnsmoothed) {
  enum Fate { Dropped, Raw, Smoothed };
  struct Case {
    int length, step, comDepth;
    Fate fate;
  };
  // A step of 500 mm is a strong edge and needs 4 points to be kept; one of 30 mm is weak and
  // needs 10. Smoothing needs 2 * halfWindow + 1 points: 9 up to 2000 mm, 7 up to 3000 mm and 5
  // beyond.
  const Case cases[] = {{3, 500, 2000, Dropped},  {4, 500, 2000, Raw},     {8, 500, 2000, Raw},
                        {7, 500, 2001, Smoothed}, {6, 500, 3000, Raw},     {5, 500, 3001, Smoothed},
                        {9, 30, 2000, Dropped},   {10, 30, 2000, Smoothed}};
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << c.length << " points at " << c.comDepth);
    TestContourPicture picture;
    // The thing all around is nearer than the user, so he has no silhouette, and the step between
    // columns 159 and 160 is the one edge.
    picture.Draw({0, 0, 319, 239}, 1000, picture.Other);
    picture.Draw({1, 100, 159, 99 + c.length}, 2000);
    picture.Draw({160, 100, 318, 99 + c.length}, 2000 + c.step);
    const TracedContours traced = Trace(picture.Input(c.comDepth));
    ASSERT_LE(traced.contours.size(), 1u);
    EXPECT_EQ(traced.contours.empty() ? Dropped : traced.contours[0].smoothed ? Smoothed : Raw, c.fate);
  }
}

TEST(ContourTracerTest, WithoutABoxOrADepthTheLastContoursDoNotStay) {
  TestContourPicture picture;
  picture.Draw(Body, 1500);
  ContourTracer tracer(ContourParameters::ForLearnedSearch(QVGA, picture.tables), true);
  // In turn: no depth, a default box, a box of one row, and a box outside the picture.
  for (const ContourInput& input : {picture.Input(0), picture.Input(1500, {}), picture.Input(1500, {100, 70, 179, 70}),
                                    picture.Input(1500, {400, 0, 500, 100})}) {
    TracedContours traced;
    tracer.Run(picture.Input(1500, Body), traced);
    ASSERT_EQ(traced.contours.size(), 1u);
    tracer.Run(input, traced);
    EXPECT_TRUE(traced.contours.empty() && traced.points.empty());
  }
}

TEST(ContourTracerTest, NoiseFillsThePoolsAndLeavesTheContoursWhole) {
  std::mt19937 random(1);
  // Differences below 30 mm can give no strong edge between the user's own pixels, while 9000 mm
  // gives strong ones nearly everywhere.
  for (const int range : {30, 100, 9000}) {
    TestContourPicture picture;
    for (int y = 0; y < picture.Height; ++y)
      for (int x = 0; x < picture.Width; ++x)
        picture.Set(x, y, 1000 + static_cast<int>(random() % range), random() % 8 != 0);
    for (const auto make : {ContourParameters::ForSegmentGraph, ContourParameters::ForLearnedSearch}) {
      const ContourParameters parameters = make(QVGA, picture.tables);
      TracedContours traced;
      ContourTracer(parameters, true).Run(picture.Input(1500), traced);

      EXPECT_LE(std::ssize(traced.points), parameters.maxPoints);
      std::set<std::pair<int, int>> pixels;
      for (const Contour& contour : traced.contours) {
        const ContourPoint* previous = &traced.points[contour.first];
        for (const ContourPoint& point : traced.PointsOf(contour)) {
          // Fails when a pixel is in two contours, or twice in one.
          ASSERT_TRUE(pixels.emplace(point.column, point.row).second);
          // Points that follow each other are neighbours or were joined across a gap, which at
          // QVGA is at most the match radius of 3.
          ASSERT_LE(std::max(std::abs(point.column - previous->column), std::abs(point.row - previous->row)), 3);
          previous = &point;
        }
      }
      // Equal counts mean that no point is left outside the contours.
      EXPECT_EQ(pixels.size(), traced.points.size());
    }
  }
}

}  // namespace
