/*
 * Calls each elbow method directly on a simulated person whose true elbow is known, and measures
 * how far off the answer is. RestingArm builds the person, the points and the arm's state; a test
 * may then change the arm or the body, and Input() hands the present values to the method under
 * test.
 */
#include "Research/NewFeatureExtraction/Limbs/ElbowSearch.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Limbs/ElbowVoting.h"
#include "Research/NewFeatureExtraction/Limbs/TestFollowedPerson.h"

namespace {

constexpr int HeldFrame = 20;

// The upper arm is always level and sideways, so a test chooses the bend by the forearm's
// direction alone: (1, 0, 0) is straight, (0, 1, 0) a right angle.
Simulation::Person Holding(const XnVector3D& forearm) {
  Simulation::Pose pose;
  pose.arms[Simulation::Right] = {{1, 0, 0}, forearm};
  return Simulation::Person(0, 2700).Take(pose, 30);
}

// A right arm at rest, with a level upper arm, that was tracked without error.
struct RestingArm {
  explicit RestingArm(const XnVector3D& forearm) : person(Holding(forearm)) {
    person.scene.camera.height = 1200;  // to see a raised hand
    person.Begin(HeldFrame);
    person.End(person.Truth());
    // The same frame is begun again after it ended with the true pose, so the arm's history and
    // its present agree. The points below are collected from the levels and labels of this second
    // start.
    person.Begin(HeldFrame);
    truth = person.TruePose().arms[RightSide];
    CollectArmPoints(person.levels[QQQVGA], person.Labels().coarse, TestTrackerScene::UserId, points);

    arm.state = LimbState::Tracked;
    // The last pose is the truth itself, so methods that start from it are not misled by an
    // earlier error.
    arm.previous = CopyPreviousLimb({}, truth);
    arm.middleVisibility = LimbVisibility::Full;
    arm.upperLength = person.body.upperArmLength;
    arm.lowerLength = person.body.lowerArmLength;
  }

  ArmInput Input() const {
    return {.settings = settings,
            .body = person.body,
            .level = person.levels[QQQVGA],
            .silhouetteLevel = person.levels[QQQVGA],
            .labels = person.Labels().coarse,
            .userId = TestTrackerScene::UserId,
            .ownLabels = LimbLabels::Arm(RightSide),
            .points = points[RightSide],
            .motion = person.motion.arms[RightSide],
            .maxElbowDeviationSpeed = 200 * Simulation::Second,  // 200 mm in a frame
            .arm = arm};
  }

  TestFollowedPerson person;
  LimbPose truth;
  ArmTrackerSettings settings;
  PerSide<ArmPoints> points;
  TrackedArm arm;
};

// In the tracker the first method that succeeds hides all the others.
TEST(ElbowSearchTest, EveryMethodFindsTheElbow) {
  // One bend for each branch of EstimateElbowByBend: 20 degrees is below its ramp from 60 to 90,
  // 75 lies inside it and 100 beyond it.
  for (const float bendDegrees : {20.f, 75.f, 100.f}) {
    SCOPED_TRACE(bendDegrees);
    const RestingArm resting({std::cos(ToRadians(bendDegrees)), std::sin(ToRadians(bendDegrees)), 0});
    const ArmInput input = resting.Input();
    const std::optional<ArmLine> forearm = FitForearmLine(input, std::nullopt, 0);
    // Both lines must be found first, since *forearm is dereferenced below.
    ASSERT_TRUE(forearm && FitUpperArmLine(input));

    const std::pair<const char*, std::optional<XnPoint3D>> methods[] = {
        {"voting", SearchElbowByVoting(input, forearm, resting.truth.end)},
        {"from the hand", ElbowFromHand(input, resting.truth.end)},
        {"unmoved", UnmovedElbow(input)},
        {"by the bend", EstimateElbowByBend(input, *forearm)},
        {"upper arm's line", ElbowFromUpperArmLine(input)},
        {"forearm's line", ElbowFromForearmLine(input, *forearm)},
    };
    for (const auto& [name, elbow] : methods) {
      ASSERT_TRUE(elbow) << name;
      EXPECT_LT(Distance3(*elbow, resting.truth.middle), 80) << name;
    }
  }
}

TEST(ElbowSearchTest, AnElbowBehindItsHandIsAForearmsLengthAway) {
  const RestingArm resting({0, 0, 1});
  const ArmInput input = resting.Input();
  const std::optional<XnPoint3D> elbow =
      SearchElbowByVoting(input, FitForearmLine(input, std::nullopt, 0), resting.truth.end);
  ASSERT_TRUE(elbow);
  // Only the depth is compared, the coordinate that the picture shows least of when the forearm
  // points along the line of sight.
  EXPECT_NEAR(elbow->Z, resting.truth.middle.Z, 25);
}

TEST(ElbowSearchTest, AnElbowNeitherJumpsNorLeavesTheUser) {
  // An offset of 190 mm is within the 200 mm allowed in a frame, so it is the silhouette that
  // refuses the elbow in the air, for either state. At 250 mm along the arm the elbow is still on
  // the user but has moved too far, so it passes only for a hand that is not yet tracked.
  const struct {
    const char* name;
    XnVector3D offset;
    bool isPlausible, isForNewHand;
  } cases[] = {
      {"a little beside the arm", {0, -80, 0}, true, true},
      {"in the air", {0, -190, 0}, false, false},
      {"far along the arm", {-250, 0, 0}, false, true},
  };
  RestingArm resting({0, 1, 0});
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const XnPoint3D elbow = resting.truth.middle + c.offset;
    resting.arm.state = LimbState::Tracked;
    EXPECT_EQ(CheckElbowOfTrackedHand(resting.Input(), elbow), c.isPlausible);
    // Held lifts the limit on movement in CheckElbowOfTrackedHand, while CheckElbowCandidate must
    // ignore the state.
    resting.arm.state = LimbState::Held;
    EXPECT_EQ(CheckElbowOfTrackedHand(resting.Input(), elbow), c.isForNewHand);
    EXPECT_EQ(CheckElbowCandidate(resting.Input(), elbow), c.isPlausible);
  }
}

TEST(ElbowSearchTest, TakesTheClosestPointOfAForearmLineThatMissesTheUpperArm) {
  RestingArm resting({0, 1, 0});
  // The forearm is at right angles to the upper arm, so its line comes no nearer to the shoulder
  // than the true elbow. A sphere of half that radius misses it, and the closest point is the
  // elbow itself.
  resting.arm.upperLength /= 2;
  const ArmLine forearm{resting.arm.previous.lowerLine};
  const std::optional<XnPoint3D> elbow = ElbowFromForearmLine(resting.Input(), forearm);
  ASSERT_TRUE(elbow);
  EXPECT_LT(Distance3(*elbow, resting.truth.middle), 1);

  // The limit is now 2.5 / 3, or 0.83 of the true length, and the closest point at the full length
  // lies beyond it.
  resting.person.body.upperArmLength /= 3;
  EXPECT_FALSE(ElbowFromForearmLine(resting.Input(), forearm));
}

}  // namespace
