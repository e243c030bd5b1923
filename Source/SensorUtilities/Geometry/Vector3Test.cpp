/*
 * Checks the cross product, normalising and printing of vectors.
 */
#include "SensorUtilities/Geometry/Vector3.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

TEST(Vector3Test, CrossIsRightHandedAndPerpendicular) {
  EXPECT_EQ(Cross({1, 0, 0}, {0, 1, 0}), (XnVector3D{0, 0, 1}));
  // Small whole numbers are exact in float, so these comparisons need no tolerance.
  const XnVector3D a{1, 2, 3}, b{-4, 5, 6}, c = Cross(a, b);
  EXPECT_EQ(c, (XnVector3D{-3, -18, 13}));
  EXPECT_EQ(Dot(a, c), 0);
  EXPECT_EQ(Dot(b, c), 0);
}

TEST(Vector3Test, NormalizeGivesUnitXForNoDirection) {
  const XnVector3D n = Normalize3({3, 0, 4});
  EXPECT_FLOAT_EQ(n.X, 0.6f);
  EXPECT_FLOAT_EQ(n.Z, 0.8f);
  EXPECT_EQ(Normalize3({0, 0, 0}), (XnVector3D{1, 0, 0}));
  // Not zero, but below the 1e-8 limit, so it counts as having no direction too.
  EXPECT_EQ(Normalize3({0, 1e-9f, 0}), (XnVector3D{1, 0, 0}));
}

TEST(Vector3Test, PrintsThreeNumbers) {
  std::ostringstream text;
  text << XnPoint3D{1.5f, -2, 0};
  EXPECT_EQ(text.str(), "1.5 -2 0");
}

}  // namespace
