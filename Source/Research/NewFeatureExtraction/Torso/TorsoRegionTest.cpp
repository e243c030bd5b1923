/*
 * Checks TorsoRegion on flat users made of rectangles, whose rows, columns and outline points can
 * be counted by hand. Find paints the rectangles into a detection and a matching depth picture, so
 * detector and labels agree, and then runs the region on both.
 */
#include "Research/NewFeatureExtraction/Torso/TorsoRegion.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"

namespace {

// A flat user of rectangles, given at 160x120, all of whom the detector has taken for his torso.
class TorsoRegionTest : public testing::Test {
protected:
  bool Find(std::initializer_list<Rect2D> rectangles) {
    TorsoDetection detection;
    detection.mask.Assign(120, 160, 0);
    for (const Rect2D& rectangle : rectangles) {
      detection.mask.Fill(rectangle, 1);
      detection.box.Add(rectangle);
    }
    std::vector<uint16_t> depth(320 * 240, 4000), labels(depth.size());
    for (int i = 0; i < std::ssize(depth); ++i) {
      // The picture is twice as fine as the mask, so each mask pixel becomes a block of 2x2.
      if (detection.mask(i % 320 / 2, i / 320 / 2)) {
        depth[i] = 3000;
        labels[i] = TestTrackerScene::UserId;
      }
    }
    frame.emplace(scene.Show(depth, labels));
    return region.Find(*frame, detection);
  }

  TestTrackerScene scene{Simulation::Person(0, 3000)};
  std::optional<TrackerFrame> frame;
  TorsoRegion region{QQVGA, true};
};

TEST_F(TorsoRegionTest, RowsAndColumnsCountFromElevenPixels) {
  const Rect2D trunk{70, 40, 90, 90};
  // Rows 35 to 39 have 10 pixels and stay out, while rows 91 and 92 have 11 and join. Likewise
  // columns 67 to 69 have 10 and columns 91 to 93 have 11.
  ASSERT_TRUE(Find({trunk, {75, 35, 84, 39}, {75, 91, 85, 92}, {67, 40, 69, 49}, {91, 40, 93, 50}}));
  EXPECT_EQ(region.Box(), (Rect2D{70, 40, 93, 92}));
}

TEST_F(TorsoRegionTest, APixelAloneInItsRowIsLeftOut) {
  ASSERT_TRUE(Find({{70, 40, 90, 90}, {65, 50, 65, 55}, {94, 50, 95, 55}}));
  EXPECT_FALSE(region.TorsoMask()(65, 52));
  EXPECT_TRUE(region.TorsoMask()(94, 52) && region.TorsoMask()(95, 52));
}

TEST_F(TorsoRegionTest, TheCenterOfMassMustFallOnTheUser) {
  // Two equal halves put the center near column 80, in the gap between columns 75 and 85.
  EXPECT_FALSE(Find({{60, 40, 75, 90}, {85, 40, 100, 90}}));
}

TEST_F(TorsoRegionTest, TheOutlineLacksWhereHeadAndArmsLeaveTheTorso) {
  ASSERT_TRUE(Find({{70, 40, 90, 89}, {78, 30, 82, 39}, {60, 45, 100, 47}}));
  const LineFitAccumulator outline = region.CollectOutlinePoints(frame->levels[QQVGA]);
  // Each side has 50 rows less the 3 of the arms, and the top 21 columns less the 5 of the head:
  // 94 + 16 = 110 points.
  EXPECT_EQ(outline.count, 2 * (50 - 3) + (21 - 5));
  EXPECT_EQ(outline.Mean().Z, 3000);
}

}  // namespace
