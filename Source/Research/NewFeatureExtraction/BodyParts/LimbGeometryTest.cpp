/*
 * Checks the foot and shin comparison of two legs and the integer distance from a point to a
 * segment, with small coordinates worked out by hand.
 */
#include "Research/NewFeatureExtraction/BodyParts/LimbGeometry.h"

#include <gtest/gtest.h>

namespace {

TEST(LimbGeometryTest, TheSameLegHasItsFootAndItsShinsDirection) {
  const struct {
    XnPoint3D foot, knee;
    bool same;
  } cases[] = {{{149, 0, 0}, {149, 400, 0}, true},
               {{150, 0, 0}, {0, 400, 0}, false},
               {{0, 0, 0}, {0, 100, 0}, true},
               {{0, 0, 0}, {0, 350, -200}, false}};
  for (const auto& [foot, knee, same] : cases)
    EXPECT_EQ(IsSameLegCandidate({0, 0, 0}, {0, 400, 0}, foot, knee, 150 * 150), same) << foot << ", " << knee;
}

TEST(LimbGeometryTest, DistanceIsExactAtTheEndsAndCoarseBeside) {
  EXPECT_EQ(PointToSegmentDistanceSqFP({}, {300, 0, 0}, {-30, 40, 0}), 2500);
  EXPECT_EQ(PointToSegmentDistanceSqFP({}, {300, 0, 0}, {330, 40, 0}), 2500);
  // The point stands 155 beside the line, exactly 24025 squared, and comes out as 20480.
  EXPECT_EQ(PointToSegmentDistanceSqFP({}, {300, 0, 0}, {100, 155, 0}), 5 * 4096);
}

}  // namespace
