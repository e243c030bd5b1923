/*
 * Tests head detection on figures put together from a head, a neck and a chest. The table changes
 * one thing at a time about a complete figure, and a second test tilts the whole figure. Each
 * scene passes through the blob analysis first, starting from a point near the top of the head.
 */
#include "Research/NewFeatureExtraction/BodyParts/HeadCheck.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Silhouette/TestCutOut.h"

namespace {

TEST(HeadCheckTest, AHeadNeedsANeckAndAChest) {
  const CutOut head{{0, 520}, {0, 480}, 90}, neck{{0, 500}, {0, 200}, 55}, chest{{0, 100}, {0, -400}, 220};
  // The failing cases lie just past a limit of the check: a chest 250 mm behind the head where 200
  // are tolerated, and a gap 150 mm deep where a step of 80 ends the surface. A maximum radius of
  // 80 mm is too small for a head of 90, and the last case shows that only the roundness test
  // objects.
  const struct {
    const char* name;
    std::vector<CutOut> shapes;
    bool isHead;
    float maxHeadRadius = 200;
    bool checkRoundness = true;
  } cases[] = {
      {"all there", {head, neck, chest}, true},
      {"an arm before the chest", {head, neck, chest, {{-400, 170}, {400, 170}, 30, 2700}}, true},
      {"on a pole", {head, {{0, 500}, {0, -400}, 55}}, false},
      {"the chest far behind", {head, {{0, 500}, {0, 280}, 55}, {chest.from, chest.to, 220, 3250}}, false},
      {"somebody else's chest", {{chest.from, chest.to, 220, 3000, false}, head, {{0, 500}, {0, 280}, 55}}, false},
      {"a gap in the neck", {head, neck, chest, {{-400, 290}, {400, 290}, 12, 3150}}, false},
      {"too large", {head, neck, chest}, false, 80},
      {"too large, unchecked", {head, neck, chest}, true, 80, false},
  };
  TestTrackerScene test(Simulation::Person(0, 3000));
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const DetectorView view = DetectorView::Of(ShowCutOuts(test, c.shapes), QVGA);
    const BodyPartDetectorSettings settings{.headCheckMaskHeuristic = c.checkRoundness};
    // The point lies 30 mm below the top of the head, which is at 520 + 90 = 610.
    const std::optional<ExtremePointInfo> blob = AnalyseExtremePoint(settings, view, {0, 580, 3000});
    ASSERT_TRUE(blob);
    const std::optional<HeadCandidate> found = DetectHead(settings, view, {.maxHeadRadius = c.maxHeadRadius}, *blob);
    ASSERT_EQ(found.has_value(), c.isHead);
    EXPECT_TRUE(!found || Distance3(found->m_position, {0, 500, 3000}) < 30);
  }
}

TEST(HeadCheckTest, AHeadDoesNotLieOnItsSide) {
  TestTrackerScene test(Simulation::Person(0, 3000));
  const auto isHead = [&](ImagePoint up) {
    const TrackerFrame frame =
        ShowCutOuts(test, {{up * 520, up * 480, 90}, {up * 500, up * 200, 55}, {up * 100, up * -400, 220}});
    const DetectorView view = DetectorView::Of(frame, QVGA);
    return DetectHead({}, view, {}, AnalyseExtremePoint({}, view, {up.x * 580, up.y * 580, 3000}).value()).has_value();
  };
  // An up direction of (0.6, 0.8) leans about 37 degrees from the vertical, (1, 0) a full 90.
  EXPECT_TRUE(isHead({0.6f, 0.8f}));
  EXPECT_FALSE(isHead({1, 0}));
}

}  // namespace
