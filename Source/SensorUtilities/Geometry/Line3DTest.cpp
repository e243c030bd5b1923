/*
 * Checks the float line on numbers that can be worked out by hand, then the fixed-point line
 * against it, and last the rounding, the range and the zero shift of the fixed-point line.
 */
#include "SensorUtilities/Geometry/Line3D.h"

#include <gtest/gtest.h>

namespace {

TEST(Line3DTest, PointsAreMeasuredFromTheOrigin) {
  const Line3D<float> line{{10, 0, 5}, {0, 0, 1}};
  EXPECT_EQ(line.ProjectOnDirection({13, 4, 7}), 7);
  EXPECT_EQ(line.Project({13, 4, 7}), 2);
  EXPECT_EQ(line.ClosestPoint({13, 4, 7}), (XnPoint3D{10, 0, 7}));
  EXPECT_EQ(line.DistanceToPoint({13, 4, 7}), 5);
}

TEST(Line3DTest, FixedPointLineAgreesWithTheFloatLine) {
  const Line3D<float> line{{100, -200, 2000}, Normalize3({3, 4, 12})};
  const XnPoint3D p{150, -120, 2500};
  // DistanceToPoint drops up to 11 bits before it squares, so 12 and 14 also exercise the shift
  // after the squares.
  for (const int shift : {8, 10, 11, 12, 14}) {
    const Line3DFP fixed{ToFixedPoint(line.origin, 4), ToFixedPoint(line.direction, shift), shift};
    const Vector3DFP fixedPoint = ToFixedPoint(p, 4);
    // The points have 4 fraction bits, hence the 16. With 8 bits, 12/13 becomes 236/256, which
    // alone costs about 3 over a depth of 2500.
    EXPECT_NEAR(fixed.ProjectOnDirection(fixedPoint) / 16.0, line.ProjectOnDirection(p), 5) << shift;
    EXPECT_NEAR(fixed.DistanceToPoint(fixedPoint) / 16.0, line.DistanceToPoint(p), 1) << shift;
    EXPECT_NEAR(fixed.GetPoint(500 * 16).Z / 16.0, line.GetPoint(500).Z, 1) << shift;
  }
}

TEST(Line3DTest, FixedPointRoundsHalvesUp) {
  const Line3DFP line{{0, 0, 0}, {4096, 2048, -2048}, 12};
  // 5 * 2048 / 4096 is 2.5, which becomes 3, and -2.5 becomes -2.
  EXPECT_EQ(line.ScaledDirection(5), (Vector3DFP{5, 3, -2}));
  EXPECT_EQ((Line3DFP{{}, {4096, 0, 0}, 12}.DistanceToPoint({100, 30, 40})), 50);
}

TEST(Line3DTest, FixedPointDistanceReachesAcrossTheRoom) {
  const Line3DFP line{{}, {0, 0, 1 << 14}, 14};
  // The squared distance, 2.56e10, is beyond 32 bits and has to be summed in 64.
  EXPECT_EQ(line.DistanceToPoint({160000, 0, 7}), 160000);
}

TEST(Line3DTest, WithoutFractionBitsADirectionCountsAsItIs) {
  const Line3DFP line{{1, 1, 1}, {0, 2, 0}, 0};
  EXPECT_EQ(line.ProjectOnDirection({5, 3, 9}), 6);
  EXPECT_EQ(line.GetPoint(3), (Vector3DFP{1, 7, 1}));
  // The offset is (3, 8, 4), 5 away from the line, and the direction of length 2 doubles that.
  EXPECT_EQ(line.DistanceToPoint({4, 9, 5}), 10);
}

}  // namespace
