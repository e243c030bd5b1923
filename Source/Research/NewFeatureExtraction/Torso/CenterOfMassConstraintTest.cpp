/*
 * Moves a point around a model torso and checks when and how the torso swings to take it in. The
 * cases cover points outside the model but within its grid, the different shapes of front and
 * back, and a point beyond the grid, where no swing is possible.
 */
#include "Research/NewFeatureExtraction/Torso/CenterOfMassConstraint.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Torso/TestFittingScene.h"

namespace {

constexpr Frame3D Home = TestFittingScene::Home;

TEST(CenterOfMassConstraintTest, SwingsAboutTheHeadUntilThePointIsJustInside) {
  const TestFittingScene test;
  for (const XnPoint3D& local : {XnPoint3D{280, 0, 0}, {-230, -150, -90}, {0, 100, -180}, {50, -100, 170}}) {
    SCOPED_TRACE(local);
    const XnPoint3D point = Home.ToWorld(local);
    const Frame3D torso = ConstrainToContainCenterOfMass(test.model, test.body, Home, test.head, point);
    EXPECT_LT(Distance3(HeadAboveTorso(torso, test.body), test.head), 0.5);
    EXPECT_NEAR(test.model.surface.GetSignedDistance(torso.ToLocal(point)), -15, 30);
    // The point is already inside, so the head must not matter: a single further round would hang
    // the torso below this false head at the camera.
    const Frame3D again = ConstrainToContainCenterOfMass(test.model, test.body, torso, {0, 0, 0}, point);
    EXPECT_EQ(again.origin, torso.origin);
  }
}

TEST(CenterOfMassConstraintTest, TheBackIsSquarerThanTheFront) {
  const TestFittingScene test;
  const auto isMoved = [&](const XnPoint3D& local) {
    return ConstrainToContainCenterOfMass(test.model, test.body, Home, test.head, Home.ToWorld(local)).origin !=
           Home.origin;
  };
  // The two points differ only in the sign of Z, and +Z is the back.
  EXPECT_FALSE(isMoved({150, 0, 75}));
  EXPECT_TRUE(isMoved({150, 0, -75}));
}

TEST(CenterOfMassConstraintTest, BeyondTheGridTheTorsoIsOnlyHungBelowTheHead) {
  const TestFittingScene test;
  const XnVector3D shift{20, 10, 0};
  const Frame3D torso =
      ConstrainToContainCenterOfMass(test.model, test.body, Home, test.head + shift, Home.ToWorld({900, 0, 0}));
  // Each round applies the identity turn but still hangs the torso below the given head, so the
  // origin moves by exactly the head's shift.
  EXPECT_EQ(torso.origin, Home.origin + shift);
  // A rotation's trace is 1 + 2 cos(angle), so 3 means no turn.
  EXPECT_EQ(Trace(torso.orientation), 3);
}

}  // namespace
