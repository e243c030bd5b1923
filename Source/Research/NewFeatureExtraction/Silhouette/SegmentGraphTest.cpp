/*
 * Runs the graph on drawn rectangles, whose sides are known to the pixel, and on a synthetic
 * person seen through a whole tracker frame. The drawn pictures go straight to Run; the person
 * goes through Update, with a scene record filled in by hand.
 */
#include "Research/NewFeatureExtraction/Silhouette/SegmentGraph.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"
#include "Research/NewFeatureExtraction/Silhouette/TestContourPicture.h"

namespace {

constexpr Vector3DFP Center{0, 0, 2500};

TEST(SegmentGraphTest, ThreeSidesOfARectangleAreThreeLinkedSegments) {
  TestContourPicture picture;
  // The rectangle stands on the last row, 239, so its lower side is no outline and three sides
  // remain.
  picture.Draw({100, 60, 179, 239}, Center.Z);
  SegmentGraph graph(true);
  const Contours& contours = graph.Run(picture.Input(Center.Z), Center);

  ASSERT_EQ(contours.segments.size(), 3u);
  // World Y points up, so the contour climbs the left side, crosses the top and comes down the
  // right.
  const XnVector3D directions[] = {{0, 1, 0}, {1, 0, 0}, {0, -1, 0}};
  // Lengths run between pixel centers: 239 - 60 = 179 and 179 - 100 = 79.
  const float pixels[] = {179, 79, 179};
  for (int i = 0; i < 3; ++i) {
    const ContourSegment& segment = contours.segments[i];
    EXPECT_GT(Dot(segment.line.direction, directions[i]), 0.999f);
    EXPECT_NEAR(segment.line.length / picture.converter.PixelSize(Center.Z), pixels[i], 2.5f);
    EXPECT_TRUE(segment.strong);
    EXPECT_EQ(segment.previous, i == 0 ? ContourSegment::None : i - 1);
    EXPECT_EQ(segment.next, i == 2 ? ContourSegment::None : i + 1);
  }
  // Columns 100 and 179 are the rectangle's edges; 140 is inside it, where no contour passes.
  EXPECT_EQ(contours.SegmentAt(100, 150), 0);
  EXPECT_EQ(contours.SegmentAt(179, 150), 2);
  EXPECT_EQ(contours.SegmentAt(140, 150), ContourSegment::None);

  // The reference still shows the graph's own result, so it now has to be empty, with the old
  // pixels reset too.
  graph.Run(picture.Input(0), {});
  EXPECT_TRUE(contours.segments.empty());
  EXPECT_EQ(contours.SegmentAt(100, 150), ContourSegment::None);
}

TEST(SegmentGraphTest, ABoxWithinFourPixelsOfAnEdgeIsCut) {
  struct Case {
    Rect2D box;
    bool cutByFrame, cutAtTop;
  };
  // The limits are 4 and 315 across, 4 and 235 down. Each cut case moves one side a single pixel
  // past them, and only the top sets both flags. An empty box is not cut.
  const Case cases[] = {{{4, 4, 315, 235}, false, false}, {{3, 4, 315, 235}, true, false},
                        {{4, 3, 315, 235}, true, true},   {{4, 4, 316, 235}, true, false},
                        {{4, 4, 315, 236}, true, false},  {{}, false, false}};
  // No user is drawn, since the flags follow from the box alone.
  const TestContourPicture picture;
  SegmentGraph graph(true);
  for (const Case& c : cases) {
    const Contours& contours = graph.Run(picture.Input(Center.Z, c.box), Center);
    EXPECT_EQ(contours.cutByFrame, c.cutByFrame);
    EXPECT_EQ(contours.cutAtTop, c.cutAtTop);
  }
}

TEST(SegmentGraphTest, TakesBoxAndCenterFromTheScenesRecordAtAnyWorkingLevel) {
  for (const int workLevel : {QQVGA, QVGA}) {
    TestTrackerScene test(Simulation::Person(0, 3000).Take(Simulation::Psi(), 30), workLevel);
    const TrackerFrame frame = test.Show(20);
    const Rect2D& box = frame.user.boundsPix[workLevel];
    SceneUser user;
    user.alive = true;
    // The box is in pixels of the working level, so for QQVGA the graph has to scale it up. Were
    // it left unscaled, the extent below would miss much of the person.
    user.box = {box.minX, box.minY, 2900, box.maxX, box.maxY, 3100};
    user.comHistory[0] = {10, 200, 2950};

    SegmentGraph graph(true);
    const Contours& contours = graph.Update(frame, &user);
    EXPECT_EQ(contours.resolution, QVGA);
    EXPECT_EQ(contours.center, (Vector3DFP{10, 200, 2950}));
    Box3D<float> extent;
    for (const ContourPoint& point : contours.points)
      extent.Add(point.world.X, point.world.Y, point.world.Z);
    EXPECT_NEAR(extent.minX, frame.user.boundsRW.minX, 30);
    EXPECT_NEAR(extent.maxX, frame.user.boundsRW.maxX, 30);
    EXPECT_NEAR(extent.maxY, frame.user.boundsRW.maxY, 30);

    // An empty box leaves a living user without points; a user who is not alive loses his center
    // as well.
    user.box = {};
    EXPECT_TRUE(graph.Update(frame, &user).points.empty());
    user.alive = false;
    EXPECT_FALSE(graph.Update(frame, &user).HasCenter());
  }
}

}  // namespace
