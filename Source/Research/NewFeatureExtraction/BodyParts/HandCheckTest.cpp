/*
 * Tests hand detection on scenes cut out of simple shapes, each given by two end points, a radius
 * and mostly a depth. The path runs through the real blob analysis, whose result goes to
 * DetectHand. Some tests change single rays of the tip's fan in between, to reach cases that are
 * awkward to draw.
 */
#include "Research/NewFeatureExtraction/BodyParts/HandCheck.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Silhouette/TestCutOut.h"

namespace {

class HandCheckTest : public testing::Test {
protected:
  std::optional<HandCandidate> Detect(const std::vector<CutOut>& shapes, const XnPoint3D& extremePoint) {
    const DetectorView view = DetectorView::Of(ShowCutOuts(test, shapes), QVGA);
    // If no blob is found, value() throws and the test fails there, so a missing blob is not
    // mistaken for a rejected hand.
    return DetectHand({}, view, {}, AnalyseExtremePoint({}, view, extremePoint).value());
  }

  TestTrackerScene test{Simulation::Person(0, 3000)};
};

// The thin forearms pass between two rays of the fan.
TEST_F(HandCheckTest, AHandPointsAwayFromItsForearm) {
  const struct {
    ImagePoint direction;
    float radius;
  } cases[] = {{{0, 1}, 40}, {{1, 0}, 40}, {{-0.6f, -0.8f}, 40}, {{0.195f, 0.981f}, 20}, {{-0.981f, 0.195f}, 20}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.direction.x);
    const auto hand = Detect({{{0, 0}, c.direction * -600, c.radius, 2000}, {{0, 0}, {0, 0}, 45, 2000}}, {0, 0, 2000});
    ASSERT_TRUE(hand);
    EXPECT_LT(Distance3(hand->m_position, {0, 0, 2000}), 40);
    // 0.97 lets the direction be about 14 degrees off.
    EXPECT_GT(Dot(hand->m_direction, {c.direction.x, c.direction.y, 0}), 0.97);
  }
}

TEST_F(HandCheckTest, AHandWithoutAForearmPointsAtTheCamera) {
  const auto hand = Detect({{{500, 300}, {500, 300}, 50, 2000}}, {500, 300, 2000});
  ASSERT_TRUE(hand);
  EXPECT_GT(Dot(hand->m_direction, -Normalize3({500, 300, 2000})), 0.999);
}

TEST_F(HandCheckTest, AHandHasOneOpening) {
  const CutOut arm{{0, 0}, {0, -600}, 40, 2000};
  const DetectorView view = DetectorView::Of(ShowCutOuts(test, {arm}), QVGA);
  ExtremePointInfo blob = AnalyseExtremePoint({}, view, {0, 0, 2000}).value();
  ASSERT_TRUE(DetectHand({}, view, {}, blob));
  // The arm already makes one opening; these two rays make another, away from it, and the edge
  // falls into two pieces.
  for (const int ray : {0, 1}) {
    blob.tipFan[ray].end = RayEnd::Covered;
    blob.tipFan[ray].strongEdge = false;
  }
  EXPECT_FALSE(DetectHand({}, view, {}, blob));
}

TEST_F(HandCheckTest, AnEdgeBeyondTheForearmsLengthDoesNotCloseAHand) {
  const DetectorView view = DetectorView::Of(ShowCutOuts(test, {{{0, 0}, {0, -600}, 40, 2000}}), QVGA);
  ExtremePointInfo blob = AnalyseExtremePoint({}, view, {0, 0, 2000}).value();
  // These rays stop at the hand's edge on the side away from the arm. Against a forearm of 300 mm,
  // 250 mm behind leaves the stops in force, while 310 mm reopens them and gives the hand a second
  // opening.
  for (const auto& [behindMm, isHand] : {std::pair(250, true), std::pair(310, false)}) {
    for (const int ray : {11, 12, 13})
      blob.tipFan[ray].lastDepth = 2000 + behindMm;
    EXPECT_EQ(DetectHand({}, view, {.lowerArmLength = 300}, blob).has_value(), isHand) << behindMm;
  }
}

TEST_F(HandCheckTest, WhatIsNoHand) {
  const CutOut arm{{0, 0}, {0, -600}, 40, 2000}, chestCloseBehind{{0, 0}, {0, -300}, 300, 2120};
  EXPECT_FALSE(Detect({chestCloseBehind, arm}, {0, 0, 2000}));
  EXPECT_FALSE(Detect({chestCloseBehind, {{0, 0}, {0, 0}, 50, 2000}}, {0, 0, 2000}));
  // The piece of 100 mm radius covers the middle of the forearm, where the width is measured.
  EXPECT_FALSE(Detect({arm, {{0, -170}, {0, -600}, 100, 2000}}, {0, 0, 2000})) << "too thick";
}

}  // namespace
