/*
 * Checks the distance from a point to a segment and between two segments, with offsets such as 3
 * and 4 that give whole results.
 */
#include "SensorUtilities/Geometry/Segment3D.h"

#include <gtest/gtest.h>

namespace {

TEST(Segment3DTest, DistanceSquaredToPoint) {
  const Segment3D segment{{0, 0, 0}, {10, 0, 0}};
  // Beside the segment, before its start and past its end, then a segment without length, which
  // acts as a point.
  EXPECT_FLOAT_EQ(segment.DistanceSquaredToPoint({4, 3, 4}), 25);
  EXPECT_FLOAT_EQ(segment.DistanceSquaredToPoint({-3, 4, 0}), 25);
  EXPECT_FLOAT_EQ(segment.DistanceSquaredToPoint({13, 0, 4}), 25);
  EXPECT_FLOAT_EQ((Segment3D{{1, 1, 1}, {1, 1, 1}}.DistanceSquaredToPoint({1, 4, 5})), 25);
}

struct Case {
  const char* name;
  Segment3D a, b;
  float distance;
};

// Sums such as 1 + 2 are the distance of the lines plus the gap along them. In OppositeApart the
// first segment runs against the second, which needs its ends swapped.
const Case Cases[] = {
    {"Crossing", {{0, 0, 0}, {2, 0, 0}}, {{1, -1, 1}, {1, 1, 1}}, 1},
    {"Touching", {{0, 0, 0}, {2, 0, 0}}, {{2, 0, 0}, {2, 5, 1}}, 0},
    {"ParallelSideBySide", {{0, 0, 0}, {4, 0, 0}}, {{3, 3, 4}, {9, 3, 4}}, 5},
    {"ParallelApart", {{0, 0, 0}, {1, 0, 0}}, {{3, 1, 0}, {5, 1, 0}}, 1 + 2},
    {"ParallelBehind", {{8, 0, 0}, {9, 0, 0}}, {{3, 1, 0}, {5, 1, 0}}, 1 + 3},
    {"OppositeApart", {{1, 0, 0}, {0, 0, 0}}, {{3, 1, 0}, {5, 1, 0}}, 1 + 2},
    {"EndToInside", {{0, 0, 0}, {2, 0, 0}}, {{1, 3, 0}, {1, 8, 0}}, 3},
    {"EndToEnd", {{0, 0, 0}, {2, 0, 0}}, {{5, 4, 0}, {6, 8, 0}}, 5},
};

TEST(Segment3DTest, SegmentToSegmentDistance) {
  for (const Case& c : Cases) {
    EXPECT_NEAR(SegmentToSegmentDistance(c.a, c.b), c.distance, 1e-5) << c.name;
    // Parallel segments are measured along the second one, so swapping them tests the gap from the
    // other side.
    EXPECT_NEAR(SegmentToSegmentDistance(c.b, c.a), c.distance, 1e-5) << c.name << ", swapped";
  }
}

}  // namespace
