/*
 * Checks hits, a tangent, a miss and a line without direction against one sphere of radius 5.
 */
#include "SensorUtilities/Geometry/Sphere3D.h"

#include <gtest/gtest.h>

namespace {

TEST(Sphere3DTest, ALineMeetsItInOrder) {
  // At y = 3 the sphere reaches 4 to either side. The second line points away from the sphere, yet
  // still meets it, in the order of its direction.
  const struct {
    Line3D<float> line;
    SphereIntersections expected;
  } cases[] = {{{{-20, 3, 100}, {2, 0, 0}}, {2, {{{-4, 3, 100}, {4, 3, 100}}}}},
               {{{-20, 3, 100}, {-1, 0, 0}}, {2, {{{4, 3, 100}, {-4, 3, 100}}}}},
               {{{-20, 5, 100}, {1, 0, 0}}, {1, {{{0, 5, 100}}}}},
               {{{-20, 6, 100}, {1, 0, 0}}, {}},
               {{{0, 5, 100}, {0, 0, 0}}, {.count = -1}}};
  for (const auto& [line, expected] : cases) {
    const SphereIntersections found = IntersectLineWithSphere({{0, 0, 100}, 5}, line);
    // Has to stop the test on a mismatch, since the count bounds the reads below.
    ASSERT_EQ(found.count, expected.count) << line.origin;
    for (int i = 0; i < found.count; ++i)
      EXPECT_LT(Distance3(found.points[i], expected.points[i]), 1e-4) << line.direction;
  }
}

}  // namespace
