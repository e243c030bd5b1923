/*
 * Holds the different ways to turn a vector against each other, and checks the shortest turn
 * between vectors and the interpolation. Rotations are compared by their effect or as matrices,
 * since q and -q differ as numbers but turn alike.
 */
#include "SensorUtilities/Geometry/Quaternion.h"

#include <gtest/gtest.h>

#include "SensorUtilities/Geometry/Angles.h"

namespace {

float Difference(const XnMatrix3X3& a, const XnMatrix3X3& b) {
  return Distance3(GetRow(a, 0), GetRow(b, 0)) + Distance3(GetRow(a, 1), GetRow(b, 1)) +
         Distance3(GetRow(a, 2), GetRow(b, 2));
}

// One nearest to each coordinate axis.
const XnVector3D Axes[] = {
    {6 / 7.0f, 2 / 7.0f, -3 / 7.0f}, {-2 / 7.0f, 6 / 7.0f, 3 / 7.0f}, {3 / 7.0f, 2 / 7.0f, -6 / 7.0f}};

TEST(QuaternionTest, AllFormsOfARotationTurnAlike) {
  // Fixes the direction of the turn by a known result. The comparisons below would also pass if
  // all forms turned the wrong way.
  EXPECT_LT(Distance3(RotateAboutAxis({1, 0, 0}, {0, 0, 1}, ToRadians(90)), {0, 1, 0}), 1e-6);
  const XnVector3D v{10, -20, 5};
  for (const XnVector3D& axis : Axes)
    for (const float degrees : {0, 35, -110, 150, 180}) {
      SCOPED_TRACE(testing::Message() << axis << " by " << degrees);
      const XnVector3D turned = RotateAboutAxis(v, axis, ToRadians(degrees));
      const XnMatrix3X3 matrix = RotationAboutAxis(axis, ToRadians(degrees));
      EXPECT_LT(Distance3(matrix * v, turned), 1e-4);
      EXPECT_LT(Distance3(QuaternionRotateVector(MatrixToQuaternion(matrix), v), turned), 1e-4);
      // A rotation matrix times its transpose is the identity.
      EXPECT_LT(Difference(Transpose(matrix) * matrix, IdentityMatrix3x3), 1e-5);
    }
}

TEST(QuaternionTest, TurnsOneVectorOntoAnother) {
  // An ordinary turn, no turn and a half turn. The last two have no normal.
  for (const XnVector3D& from : Axes)
    for (const XnVector3D& to : {XnVector3D{0, 1, 0}, from, -from})
      EXPECT_LT(Distance3(QuaternionRotateVector(RotationBetweenVectors(from, to), from), to), 1e-3)
          << from << " to " << to;
  EXPECT_EQ(RotationBetweenVectors({0, 0, 1}, {0, 0, -1}).xyz, (XnVector3D{-1, 0, 0}));
}

TEST(QuaternionTest, SlerpTakesTheShortWayAtEvenSpeed) {
  // From 10 to 330 degrees the short way is 40 degrees backwards, so a quarter of it ends at 0.
  // The last two pairs are equal rotations and take the straight branch, the 380 degrees with the
  // opposite sign.
  const struct {
    float fromDeg, toDeg, quarterDeg;
  } cases[] = {{10, 110, 35}, {10, 330, 0}, {20, 20, 20}, {20, 380, 20}};
  for (const auto& [fromDeg, toDeg, quarterDeg] : cases) {
    const Quaternion quarter = QuaternionSlerp(QuaternionFromAxisAngle(Axes[0], ToRadians(fromDeg)),
                                               QuaternionFromAxisAngle(Axes[0], ToRadians(toDeg)), 0.25f);
    EXPECT_LT(Difference(QuaternionToMatrix(quarter), RotationAboutAxis(Axes[0], ToRadians(quarterDeg))), 1e-4)
        << toDeg;
  }
}

}  // namespace
