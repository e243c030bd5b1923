/*
 * Runs the medial axis on a simulated person and on flat shapes cut out at chosen places, then
 * compares the extreme points and feet with where the shapes end. Trace takes a fresh axis for
 * each picture, whereas the test on the person updates one axis twice. Positions are in
 * millimetres, with Y upwards.
 */
#include "Research/NewFeatureExtraction/Silhouette/MedialAxis.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Silhouette/TestCutOut.h"

namespace {

class MedialAxisTest : public testing::Test {
protected:
  // Returns a copy, since Update hands out a reference into an axis that is gone after this
  // statement.
  MedialAxisResult Trace(const std::vector<CutOut>& shapes, const MedialAxisSettings& settings = {}) {
    return MedialAxis(settings).Update(ShowCutOuts(test, shapes));
  }

  TestTrackerScene test{Simulation::Person(0, 3000).Take(Simulation::Psi(), 30)};
};

TEST_F(MedialAxisTest, FindsTheEndsOfAPerson) {
  MedialAxis axis({});
  axis.Update(test.Show(0));
  // The second update has to replace the first one's points: leftovers would upset the counts
  // below.
  const MedialAxisResult& result = axis.Update(test.Show(20));
  for (const XnSkeletonJoint joint : {XN_SKEL_HEAD, XN_SKEL_LEFT_HAND, XN_SKEL_RIGHT_HAND})
    EXPECT_EQ(CountNear(result.extremePoints, test.TrueJoint(joint), 200), 1) << joint;
  EXPECT_LE(result.extremePoints.size(), 4u);

  ASSERT_EQ(result.feet.size(), 2u);
  for (const MedialAxisFootCandidate& found : result.feet) {
    const LimbPose leg = test.TruePose().legs[found.foot.X < 0 ? LeftSide : RightSide];
    EXPECT_LT(Distance3(found.foot, leg.end), 80);
    // A cosine of 0.98 allows the axis to be about 11 degrees off the shin.
    EXPECT_GT(Dot(found.axis, Normalize3(leg.end - leg.middle)), 0.98);
  }
  EXPECT_LT(result.feet[0].foot.X * result.feet[1].foot.X, 0);
}

// A slanting stick has lines of both courses.
TEST_F(MedialAxisTest, AStickHasTwoEndsAndOneFootWhicheverWayItPoints) {
  // The first three sticks are steeper than they are wide and get their foot from the downward
  // course, the last two from the other. The last also has its low end on the left, at the start
  // of its line.
  for (const ImagePoint lowEnd : {ImagePoint{0, -500}, {300, -400}, {-300, -400}, {400, -300}, {-480, -100}}) {
    SCOPED_TRACE(lowEnd.x);
    const MedialAxisResult result = Trace({{lowEnd, -lowEnd, 45}});
    const XnPoint3D low{lowEnd.x, lowEnd.y, 3000}, high{-lowEnd.x, -lowEnd.y, 3000};
    EXPECT_EQ(result.extremePoints.size(), 2u);
    EXPECT_EQ(CountNear(result.extremePoints, low, 70), 1);
    EXPECT_EQ(CountNear(result.extremePoints, high, 70), 1);
    ASSERT_EQ(result.feet.size(), 1u);
    EXPECT_LT(Distance3(result.feet[0].foot, low), 60);
    EXPECT_GT(Dot(result.feet[0].axis, Normalize3(low - high)), 0.99);
  }
}

TEST_F(MedialAxisTest, WhatTheLowerEndOfABarIs) {
  // The leg ends at Y = -500, just where the floor, 300 around Y = -800, reaches up to. The floor
  // is not the user's, so the end is not in the open but can still be a foot.
  const CutOut leg{{0, 500}, {0, -500}, 45};
  const CutOut floor{{-300, -800}, {300, -800}, 300, 3000, false};
  const struct {
    const char* name;
    std::vector<CutOut> shapes;
    MedialAxisSettings settings;
    bool isExtremePoint, isFoot;
  } cases[] = {
      {"on the floor", {leg, floor}, {}, false, true},
      {"thick, on the floor", {{{0, 500}, {0, -700}, 160}, floor}, {}, false, false},
      {"wider than allowed", {leg}, {.extremesMaxWidthRW = 40}, false, true},
      {"shorter than a shin", {{{0, -300}, {0, -500}, 45}}, {}, true, false},
      {"out of the picture", {{{0, 500}, {0, -2000}, 45}}, {}, false, false},
      {"above the center of mass", {leg, {{700, -900}, {1200, -900}, 300}}, {}, true, false},
      {"feet not wanted", {leg}, {.runFootDetection = false}, true, false},
  };
  // The shape beside the leg in the center of mass case is 600 high and lies around Y = -900. It
  // pulls the center below the leg's end, which rules out a foot. Its own ends, at X of 700 and
  // more, fail the test for the lower end.
  for (const auto& c : cases) {
    const MedialAxisResult result = Trace(c.shapes, c.settings);
    const auto isLowerEnd = [](const XnPoint3D& point) { return std::abs(point.X) < 50 && point.Y < -400; };
    EXPECT_EQ(std::ranges::any_of(result.extremePoints, isLowerEnd), c.isExtremePoint) << c.name;
    EXPECT_EQ(std::ranges::any_of(result.feet, isLowerEnd, &MedialAxisFootCandidate::foot), c.isFoot) << c.name;
  }
}

TEST_F(MedialAxisTest, AStepInDepthEndsALine) {
  // The near half covers the upper part of the bar and ends 45 below 0 by its radius. The far half
  // begins there too, but what lies beyond that end is nearer and the user's, so it gives no
  // point.
  const std::vector<CutOut> shapes = {{{0, 500}, {0, -500}, 45}, {{0, 500}, {0, 0}, 45, 2800}};
  const XnPoint3D endOfNearPart{0, -45, 2800};
  EXPECT_EQ(CountNear(Trace(shapes).extremePoints, endOfNearPart, 60), 1);
  EXPECT_EQ(CountNear(Trace(shapes, {.lineGrowingMaxDepthJump = 0}).extremePoints, endOfNearPart, 60), 0);
}

TEST_F(MedialAxisTest, TheEndsOfASmallBlobAreOnePoint) {
  const MedialAxisResult result = Trace({{{0, 0}, {0, 0}, 50}});
  ASSERT_EQ(result.extremePoints.size(), 1u);
  // The tolerance is half the blob's radius, so a tip left unmerged at its rim would fail.
  EXPECT_LT(Distance3(result.extremePoints[0], {0, 0, 3000}), 25);
}

}  // namespace
