/*
 * Holds FixedPointSegment against LimbSegment and Segment3D on the same points, then tries its
 * limits: a segment without length and coordinates too large for the format.
 */
#include "SensorUtilities/Geometry/FixedPointSegment.h"

#include <gtest/gtest.h>

#include <limits>

#include "SensorUtilities/Geometry/LimbSegment.h"

namespace {

TEST(FixedPointSegmentTest, MeasuresInSquareMillimetresLikeTheFloatSegments) {
  const XnPoint3D start{100, 0, 3000}, end{400, 400, 3000};
  const struct {
    XnPoint3D point;
    int squared;
  } cases[] = {{{100, -30, 3040}, 2500}, {{290, 170, 3010}, 2600}, {{400, 420, 3000}, 400}, {{250, 200, 3000}, 0}};
  const LimbSegment limb(start, end);
  // The points lie before the start, beside the middle, beyond the end and on the segment. For the
  // second, the offset (190, 170, 10) has squared length 65100 and projection 125000, and 65100 -
  // 125000 * 125000 / 250000 is 2600.
  for (const auto& [point, squared] : cases) {
    SCOPED_TRACE(point);
    for (const int bits : {0, 4}) {
      const FixedPointSegment segment(ToFixedPoint(start, bits), ToFixedPoint(end, bits), bits);
      EXPECT_EQ(segment.DistanceSquared(ToFixedPoint(point, bits)), squared);
      EXPECT_EQ(segment.length, 500 << bits);
      // 0.6 * 16384 is 9830.4 and 0.8 * 16384 is 13107.2, whatever the format of the points.
      EXPECT_EQ(segment.directionQ14, (Vector3DFP{9830, 13107, 0}));
    }
    EXPECT_NEAR(limb.DistanceSquaredToPoint(point), squared, 0.1);
    EXPECT_NEAR(SquaredDistance3(limb.ClosestPoint(point), point), squared, 0.1);
    EXPECT_NEAR(SquaredDistance3(limb.Ends().ClosestPoint(point), point), squared, 0.1);
  }
}

TEST(FixedPointSegmentTest, WithoutALengthItIsAPoint) {
  const FixedPointSegment segment({1, 2, 3}, {1, 2, 3});
  EXPECT_EQ(segment.directionQ14, Vector3DFP());
  EXPECT_EQ(segment.DistanceSquared({4, 6, 3}), 25);
  EXPECT_EQ(LimbSegment({1, 2, 3}, {1, 2, 3}).DistanceSquaredToPoint({4, 6, 3}), 25);
}

TEST(FixedPointSegmentTest, PointsFromAnyFloatAreJustFarAway) {
  constexpr float Infinity = std::numeric_limits<float>::infinity();
  const Vector3DFP far = ToFixedPoint(XnPoint3D{Infinity, -1e30f, std::numeric_limits<float>::quiet_NaN()}, 4);
  // far is (2^29, -2^29, -2^29), so the differences still fit in 32 bits and the sums of their
  // products in 64.
  EXPECT_EQ(FixedPointSegment(-far, {}, 4).DistanceSquared(far), MaxWholeNumber);
}

}  // namespace
