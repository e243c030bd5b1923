/*
 * Runs the filter on a simulated person and on cut-out bars of known width, then looks up known
 * world points in the mask or counts the tips near them. The light mode is checked for its width
 * limits, the full mode for where tips appear and where they must not.
 */
#include "Research/NewFeatureExtraction/Silhouette/HandFilter.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Silhouette/TestCutOut.h"

namespace {

class HandFilterTest : public testing::Test {
protected:
  // Projects with the QQVGA converter, so the mask has to be of that resolution.
  bool IsNarrowAt(const HandFilterResult& found, const XnPoint3D& point) const {
    const Pixel pixel = test.levels[QQVGA].converter->ProjectTruncated(point);
    return found.mask(pixel.x, pixel.y) != 0;
  }

  TestTrackerScene test{Simulation::Person(0, 3000).Take(Simulation::Psi(), 30)};
};

TEST_F(HandFilterTest, LimbsAreNarrowAndTheChestIsNot) {
  const TrackerFrame frame = test.Show(20);
  const SkeletonPose pose = test.TruePose();
  for (const bool fullMode : {false, true}) {
    HandFilter filter({.distanceFromEdge = 120, .sideOffsetDistance = 120}, fullMode);
    const HandFilterResult& found = filter.Update(frame);
    EXPECT_FALSE(IsNarrowAt(found, pose.torso.origin));
    for (const LimbPose& limb : {pose.arms[LeftSide], pose.arms[RightSide], pose.legs[LeftSide]})
      EXPECT_TRUE(IsNarrowAt(found, Midpoint(limb.middle, limb.end)));
    // Only the full mode searches for tips.
    EXPECT_EQ(found.tips.empty(), !fullMode);
  }
}

// Method 2 allows 0.7 * 350 = 245 mm, between the bars of 200 and 340. Method 1 needs both edges
// within 200 mm: the middle of the 340 bar has 170 on each side, but 120 mm off the middle the far
// edge is 290 away, and the 480 bar has 240.
TEST_F(HandFilterTest, EachMethodHasItsOwnWidth) {
  const struct {
    int method;
    float barWidth, x;
    bool isNarrow;
  } cases[] = {
      {2, 200, 0, true},  {2, 340, 0, false},    // 0.7 of the shoulders
      {1, 340, 0, true},  {1, 340, 120, false},  // 200 mm to either side
      {1, 480, 0, false}, {0, 200, 0, false},
  };
  test.body.shoulderWidth = 350;
  for (const auto& c : cases) {
    HandFilter filter({.narrowLinesMethod = c.method}, false);
    // The same bar upright and lying tests both pairs of edges; the offset moves from x to y.
    const CutOut upright{{0, -500}, {0, 500}, c.barWidth / 2}, level{{-500, 0}, {500, 0}, c.barWidth / 2};
    EXPECT_EQ(IsNarrowAt(filter.Update(ShowCutOuts(test, {upright})), {c.x, 0, 3000}), c.isNarrow) << &c - cases;
    EXPECT_EQ(IsNarrowAt(filter.Update(ShowCutOuts(test, {level})), {0, c.x, 3000}), c.isNarrow) << &c - cases;
  }
}

TEST_F(HandFilterTest, FullModeFindsHeadAndHands) {
  HandFilter filter({}, true);
  const HandFilterResult& found = filter.Update(test.Show(20));
  for (const XnSkeletonJoint joint : {XN_SKEL_HEAD, XN_SKEL_LEFT_HAND, XN_SKEL_RIGHT_HAND})
    EXPECT_GE(CountNear(found.tips, test.TrueJoint(joint), 150), 1) << joint;
  EXPECT_EQ(CountNear(found.tips, test.TrueJoint(XN_SKEL_TORSO), 300), 0);
}

TEST_F(HandFilterTest, FullModeFindsTheEndsOfAnythingButSpecks) {
  HandFilter filter({}, true);
  const CutOut stick{{-400, 0}, {400, 0}, 45, 3000, false};
  // About 50 mm across, so at most some 2500 mm2, below the least area of a region.
  const CutOut speck{{0, 700}, {0, 700}, 25, 3000, false};
  const CutOut inTheCorner{{1640, -1230}, {1700, -1230}, 40, 3000, false};
  const std::vector<XnPoint3D>& tips = filter.Update(ShowCutOuts(test, {stick, speck, inTheCorner})).tips;
  EXPECT_EQ(CountNear(tips, {-400, 0, 3000}, 40), 1);
  EXPECT_EQ(CountNear(tips, {400, 0, 3000}, 40), 1);
  EXPECT_EQ(CountNear(tips, {0, 0, 3000}, 200), 0);
  EXPECT_EQ(CountNear(tips, {0, 700, 3000}, 200), 0);

  // An empty picture after a full one must not keep the earlier tips.
  EXPECT_EQ(CountNear(filter.Update(ShowCutOuts(test, {})).tips, {0, 0, 3000}, 1000), 0);
}

}  // namespace
