/*
 * Checks the pairing on small contours whose scores can be worked out by hand. AddContour turns
 * corners into points and segments at one depth, so the cases differ only in X and Y. The tests
 * cover the limits for a single pair, edges that meet at a fingertip, and the order in which
 * rivals are served.
 */
#include "Research/NewFeatureExtraction/Calibration/LimbPairs.h"

#include <gtest/gtest.h>

namespace {

struct Corner {
  float x, y;
};

// One contour along these corners, two metres away.
void AddContour(Contours& contours, const std::vector<Corner>& corners, bool strong = true, bool closed = false) {
  const int first = static_cast<int>(contours.points.size());
  for (const Corner& corner : corners) {
    const int index = static_cast<int>(contours.points.size());
    ContourPoint& point = contours.points.emplace_back();
    point.world = {corner.x, corner.y, 2000};
    // The contour is added after its points, so the count so far is its index.
    point.contour = static_cast<int>(contours.contours.size());
    if (index == first) continue;
    // Neighbours share the point at their corner, by which the pairing knows that they meet.
    contours.segments.push_back({{contours.points[index - 1].world, point.world}, index - 1, index, -1, -1, strong});
  }
  contours.contours.push_back({first, static_cast<int>(contours.points.size()) - 1, closed, false});
}

TEST(LimbPairsTest, AnEdgePairsWithOneThatFacesItAcrossALimb) {
  struct Case {
    const char* name;
    Corner from, to;
    bool pairs;
  };
  // The fixed edge runs up from (0, 0) to (0, 300), so a partner must run down at greater X. The
  // last two cases leave gaps of 90 and 110, either side of a third of 300.
  const Case cases[] = {
      {"thinnest", {20, 300}, {20, 0}, true},
      {"too thin", {19, 300}, {19, 0}, false},
      {"thickest", {250, 300}, {250, 0}, true},
      {"too thick", {251, 300}, {251, 0}, false},
      {"across a gap", {-80, 300}, {-80, 0}, false},
      {"the same way", {80, 0}, {80, 300}, false},
      {"at 140 degrees", {80, 250}, {80 + 129, 250 - 153}, true},
      {"at 130 degrees", {80, 250}, {80 + 153, 250 - 129}, false},
      {"a little beyond", {80, 690}, {80, 390}, true},
      {"too far beyond", {80, 710}, {80, 410}, false},
  };
  for (const Case& c : cases) {
    Contours contours;
    AddContour(contours, {{0, 0}, {0, 300}});
    AddContour(contours, {c.from, c.to});
    EXPECT_EQ(LimbPairs().PairLimbSegments(contours).size(), c.pairs ? 1u : 0u) << c.name;
  }
}

TEST(LimbPairsTest, EdgesThatMeetAtTheFingertipPairByTheirOtherEnds) {
  Contours meeting, closing, apart;
  AddContour(meeting, {{0, 0}, {40, 400}, {80, 0}});
  AddContour(closing, {{41, 400}, {80, 0}, {0, 0}, {39, 400}}, true, true);
  AddContour(apart, {{41, 400}, {80, 0}, {0, 0}, {39, 400}});
  LimbPairs limbs;
  EXPECT_EQ(limbs.PairLimbSegments(meeting).size(), 1u);
  EXPECT_EQ(limbs.PairLimbSegments(closing).size(), 1u);
  // In an open contour the ends, 2 apart, do not meet, so that distance is the width and is too
  // small.
  EXPECT_EQ(limbs.PairLimbSegments(apart).size(), 0u);
}

TEST(LimbPairsTest, StrongEdgesChooseFirstAndTheLosersPairAmongThemselves) {
  Contours contours;
  // Segment 1 would score 300 / 40 = 7.5 with this weak one and only 200 / 100 = 2 with segment 2,
  // but weak ones come later.
  AddContour(contours, {{40, 300}, {40, 0}}, false);
  AddContour(contours, {{0, 0}, {0, 300}});
  AddContour(contours, {{100, 400}, {100, 100}});
  AddContour(contours, {{-60, 0}, {-60, 300}});

  LimbPairs limbs;
  const std::span<LimbPair> pairs = limbs.PairLimbSegments(contours);
  ASSERT_EQ(pairs.size(), 2u);
  EXPECT_EQ(pairs[0].segments, (std::array{1, 2}));
  EXPECT_EQ(pairs[0].strongEdgeCount, 2);
  EXPECT_NEAR(pairs[0].squaredWidth, 100 * 100, 1);
  EXPECT_LT(Distance3(pairs[0].axis.origin, {50, 0, 2000}), 0.01f);
  EXPECT_NEAR(pairs[0].inner.length, 200, 0.01f);
  EXPECT_NEAR(pairs[0].outer.length, 400, 0.01f);
  // Segment 3 was left over from the strong pass and precedes 0 on the list, so it is the first
  // edge.
  EXPECT_EQ(pairs[1].segments, (std::array{3, 0}));
  EXPECT_EQ(pairs[1].strongEdgeCount, 1);
}

}  // namespace
