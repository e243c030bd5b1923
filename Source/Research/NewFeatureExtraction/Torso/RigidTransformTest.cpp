/*
 * Moves a random cloud by a known frame and expects the fit to give that frame back, within the
 * rounding of the fixed-point points. Where no exact motion exists or several fit equally well, as
 * with mirrored or collinear points, it checks that the result is still a proper rotation.
 */
#include "Research/NewFeatureExtraction/Torso/RigidTransform.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "SensorUtilities/Geometry/Quaternion.h"
#include "SensorUtilities/Geometry/TestMatrix3x3.h"

namespace {

std::vector<PointCorrespondence> MovedCloud(const Frame3D& motion) {
  std::mt19937 random(1);
  // The range is centred on 100, not on zero, so the cloud lies off the origin and a wrong
  // rotation also shows in the translation.
  std::uniform_int_distribution<int> coordinate(-150, 350);
  std::vector<PointCorrespondence> pairs;
  for (int i = 0; i < 60; ++i) {
    const Vector3DFP model{coordinate(random), coordinate(random), coordinate(random)};
    pairs.push_back({ToFixedPoint(motion.ToWorld(ToFloat(model)), 0), model, 32});
  }
  return pairs;
}

void ExpectNear(const XnMatrix3X3& a, const XnMatrix3X3& b, float tolerance) {
  for (int i = 0; i < 9; ++i)
    EXPECT_NEAR(a.elements[i], b.elements[i], tolerance) << i;
}

// A reflection passes the first check too, since its transpose is its inverse; its determinant of
// -1 gives it away.
void ExpectRotation(const XnMatrix3X3& m) {
  ExpectNear(m * Transpose(m), IdentityMatrix3x3, 0.02f);
  EXPECT_NEAR(Determinant(m), 1, 0.02);
}

TEST(RigidTransformTest, FindsAnyMotionAndIgnoresPairsWithoutWeight) {
  for (const float angle : {0.0f, 0.3f, -2.8f}) {
    const Frame3D motion{{30, -70, 12}, RotationAboutAxis(Normalize3({1, 2, -1}), angle)};
    std::vector<PointCorrespondence> pairs = MovedCloud(motion);
    // Weight 3 rounds to nothing. If it counted, this pair 5000 mm apart would pull the result far
    // out of tolerance.
    pairs.push_back({{5000, 0, 0}, {0, 0, 0}, 3});
    const Frame3D found = ComputeRigidTransformFromMoments(ComputeCorrespondenceMoments(pairs, {}).value()).value();
    EXPECT_LT(Distance3(found.origin, motion.origin), 0.5);
    ExpectNear(found.orientation, motion.orientation, 0.002f);
  }
}

TEST(RigidTransformTest, WithoutWeightThereIsNoMotion) {
  const PointCorrespondence pairs[] = {{{1, 2, 3}, {4, 5, 6}, 3}};
  EXPECT_FALSE(ComputeCorrespondenceMoments(pairs, {}));
  EXPECT_FALSE(ComputeTwistTransform(pairs, {}, AxisMotion::TurnAndSlide));
}

TEST(RigidTransformTest, MirroredAndCollinearPointsStillGiveRotations) {
  // With x alone flipped, the orthogonal matrix that fits best has determinant -1, and the fit
  // must settle for a rotation.
  const auto mirrored = MovedCloud({.orientation = FromColumns({-1, 0, 0}, {0, 1, 0}, {0, 0, 1})});
  ExpectRotation(ComputeRotationUsingSVD(ComputeCorrespondenceMoments(mirrored, {})->products).value());

  std::mt19937 random(2);
  std::uniform_int_distribution<int> coordinate(1, 40);
  for (int trial = 0; trial < 200; ++trial) {
    const Vector3DFP from{coordinate(random), -coordinate(random), coordinate(random)};
    const Vector3DFP to{coordinate(random), coordinate(random), coordinate(random)};
    // Multiples 1, 3 and -7 of one vector leave the turn about that line open, so only the line's
    // direction is compared.
    const PointCorrespondence pairs[] = {{to, from, 32}, {to * 3, from * 3, 32}, {to * -7, from * -7, 32}};
    const XnMatrix3X3 rotation = ComputeRotationUsingSVD(ComputeCorrespondenceMoments(pairs, {})->products).value();
    ExpectRotation(rotation);
    EXPECT_GT(Dot(rotation * Normalize3(ToFloat(from)), Normalize3(ToFloat(to))), 0.999);
  }
}

TEST(RigidTransformTest, TurnsAboutAnAxisAndSlidesOnlyAcrossIt) {
  for (const XnVector3D& axis : {XnVector3D{0, 1, 0}, Normalize3({3, 0, -1})}) {
    const XnMatrix3X3 rotation = RotationAboutAxis(axis, -0.4f);
    // At right angles to the axis. The 50 mm along the axis that the first case adds are out of
    // the fit's reach and must be missing from its result.
    const XnVector3D slide = Cross(axis, {10, 20, 30});
    const Vector3DFP pivot{20, 475, -10};
    // A turn about the pivot p takes x to R x + p - R p, hence the second shift. Measured from the
    // pivot, no translation remains.
    const struct {
      AxisMotion kind;
      Vector3DFP center;
      XnVector3D shift, expectedShift;
    } cases[] = {{AxisMotion::TurnAndSlide, {}, slide + axis * 50, slide},
                 {AxisMotion::TurnOnly, pivot, ToFloat(pivot) - rotation * ToFloat(pivot), {0, 0, 0}}};
    for (const auto& c : cases) {
      const auto pairs = MovedCloud({c.shift, rotation});
      std::vector<Frame3D> motions = {
          ComputeAxisConstrainedTransform(ComputeCorrespondenceMoments(pairs, c.center).value(), axis, c.kind)};
      if (axis.Y == 1) motions.push_back(ComputeTwistTransform(pairs, c.center, c.kind).value());
      for (const Frame3D& found : motions) {
        ExpectNear(found.orientation, rotation, 0.002f);
        EXPECT_LT(Distance3(found.origin, c.expectedShift), 0.5);
      }
    }
  }
}

TEST(RigidTransformTest, PointsOnTheAxisDoNotTurn) {
  // Points on the axis have no lever arm, so no angle fits better than another; the identity is
  // expected exactly.
  const PointCorrespondence pairs[] = {{{0, 10, 0}, {0, -20, 0}, 32}, {{0, 50, 0}, {0, 70, 0}, 32}};
  ExpectNear(ComputeTwistTransform(pairs, {}, AxisMotion::TurnOnly)->orientation, IdentityMatrix3x3, 0);
}

TEST(RigidTransformTest, OrthonormalizingKeepsTheFirstAxis) {
  ExpectNear(OrthonormalizeFrameAxes(FromColumns({0, 2, 0}, {-1, 0.3f, 0}, {0.2f, 0.1f, 0.9f})),
             FromColumns({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}), 1e-6f);
}

}  // namespace
