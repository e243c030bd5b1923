/*
 * Runs the arm tracker on pictures of a simulated person and compares its joints with the true
 * pose. ArmRig stands in for the rest of the pipeline: it seeds both arms at the first frame,
 * Track runs the tracker on the next picture, and then Accept feeds the tracker's own arms back,
 * or Seed returns it to the truth. Feeding back lets errors build up as they would in use. Boxes
 * placed before the person hide parts of an arm, and in several tests the other arm serves as the
 * control.
 */
#include "Research/NewFeatureExtraction/Limbs/ArmTracker.h"

#include <gtest/gtest.h>

#include <random>

#include "Research/NewFeatureExtraction/Limbs/TestFollowedPerson.h"

namespace {

using Simulation::Person;

// The two directions of Level are nearly parallel, about 3 degrees apart, while those of Raised
// form almost a right angle. Tests that need a bent elbow therefore use Raised.
constexpr Simulation::Limb Level = {{1, 0, 0}, {1, 0, 0.05f}};
constexpr Simulation::Limb Raised = {{1, 0, 0.05f}, {0, 1, 0.05f}};

Simulation::Pose BothArms(const Simulation::Limb& arm) {
  Simulation::Pose pose;
  pose.arms.fill(arm);
  return pose;
}

// All of these are in their first pose from frame 15 on.
constexpr int FirstFrame = 15;

Person Holding(const Simulation::Limb& arm) {
  return Person(0, 2700).Take(BothArms(arm), 30);
}

Person Exercising() {
  Person person = Holding(Raised);
  person.Take(BothArms(Level), 20).Take(BothArms({{0.5f, 1, 0}, {0.3f, 1, 0}}), 20).Take(BothArms(Raised), 20);
  return person.Take(BothArms({{1, -1, 0}, {1, -0.3f, 0.6f}}), 20).Take(BothArms(Raised), 20);
}

Person SwingingBentArms() {
  return Holding(Raised).Take(BothArms({{1, -0.7f, 0}, {0.6f, 1, 0.1f}}), 20).Take(BothArms(Raised), 20);
}

// The tracker, with the truth as the rest of the pose.
struct ArmRig {
  explicit ArmRig(const Person& who, const ArmTrackerSettings& settings = {}) : person(who), tracker(settings, QQQVGA) {
    // The camera has to be moved before the first picture is taken below.
    person.scene.camera.height = 1200;  // to see raised hands
    const TrackerFrame frame = person.Begin(FirstFrame);
    Seed(frame);
  }

  // Puts both arms back on the truth and closes the frame with it, so that errors cannot add up
  // from frame to frame.
  void Seed(const TrackerFrame& frame) {
    for (const int side : BothSides)
      tracker.ReseedSideFromPose(frame, person.TruePose(), side);
    person.End(person.Truth());
  }

  // Tracks from the last pose that was passed to End. The frame stays open, so that a test can
  // look at the arms before Accept or Seed closes it.
  template <class... Picture>
  TrackerFrame Track(const Picture&... picture) {
    const TrackerFrame frame = person.Begin(picture...);
    tracker.Update(frame, person.last.pose, person.motion, person.Labels());
    return frame;
  }

  // The pose takes the tracker's arms; a held one stays where it was.
  void Accept(const TrackerFrame& frame) {
    // Starting from the truth means that only elbows and hands carry the tracker's errors onwards.
    PoseCandidate chosen = person.Truth();
    for (const int side : BothSides) {
      const bool isTracked = Arm(side).state == LimbState::Tracked;
      chosen.pose.arms[side].middle = isTracked ? Arm(side).middle : Arm(side).previous.middle;
      chosen.pose.arms[side].end = isTracked ? Arm(side).end : Arm(side).previous.end;
    }
    // The refresh compares fixed-point joints with the tracked ones, so these must be renewed
    // after the change and before the calls below.
    chosen.pose.UpdateFixedPoint();
    for (const int side : BothSides)
      tracker.RefreshSideFromPose(frame, person.torsoModel.surface, person.motion, chosen.pose, side);
    person.End(chosen);
  }

  const TrackedArm& Arm(int side = RightSide) const { return tracker.Arms()[side]; }
  float HandError(int side = RightSide) const { return Distance3(Arm(side).end, person.TruePose().arms[side].end); }
  float ElbowError(int side = RightSide) const {
    return Distance3(Arm(side).middle, person.TruePose().arms[side].middle);
  }

  TestFollowedPerson person;
  ArmTracker tracker;
};

TEST(ArmTrackerTest, FollowsMovingArms) {
  const struct {
    const char* name;
    Person person;
    ArmTrackerSettings settings;
    bool isLeftAlone;
    float handMm, elbowMm;  // in 95 % of the frames
  } cases[] = {
      {"from the truth", Exercising(), {}, false, 80, 90},
      {"left alone", Exercising(), {}, true, 100, 90},
      {"mean shift", Exercising(), {.handTrackingMethod = 0, .handTrackingMaxIterations = 3}, true, 100, 90},
      {"slices only", Exercising(), {.handTrackingMethod = 0, .handTrackingMaxIterations = 0}, true, 100, 90},
      {"elbow first", Exercising(), {.useTrackedHand = false}, true, 100, 90},
      {"tracked elbow", SwingingBentArms(), {.useTrackedHand = false, .useTrackedElbow = true}, true, 100, 90},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    ArmRig rig(c.person, c.settings);
    std::vector<float> handErrors, elbowErrors;
    int hands = 0, elbows = 0;
    // The constructor has used up FirstFrame for seeding.
    for (int i = FirstFrame + 1; i < c.person.Length(); ++i) {
      const TrackerFrame frame = rig.Track(i);
      for (const int side : BothSides) {
        ASSERT_EQ(rig.Arm(side).state, LimbState::Tracked) << "frame " << i;
        handErrors.push_back(rig.HandError(side));
        elbowErrors.push_back(rig.ElbowError(side));
        hands += rig.Arm(side).endTracked;
        elbows += rig.Arm(side).middleTracked;
      }
      // The errors are taken before this, because seeding changes the state of the arms.
      c.isLeftAlone ? rig.Accept(frame) : rig.Seed(frame);
    }
    // The quantile lets one joint in twenty miss the bound, so a short slip does not fail the
    // test.
    EXPECT_LT(QuantileOf(handErrors, 0.95f), c.handMm);
    EXPECT_LT(QuantileOf(elbowErrors, 0.95f), c.elbowMm);
    // Small errors alone could also come from estimated joints. Of 200 recorded arms, more than
    // 180 must have had the joint in question really tracked.
    EXPECT_GT(c.settings.useTrackedElbow ? elbows : hands, 0.9 * handErrors.size());
  }
}

// The three arms are bent by about 90, 3 and 35 degrees, and only the first is bent enough. The
// others still end up Tracked, because an estimated elbow takes the place of the tracked one.
TEST(ArmTrackerTest, TracksOnlyTheElbowOfABentArm) {
  for (const auto& [arm, isTracked] : {std::pair{Raised, true}, {Level, false}, {{{1, 0, 0}, {1, 0.7f, 0}}, false}}) {
    ArmRig rig(Holding(arm), {.useTrackedHand = false, .useTrackedElbow = true});
    rig.Track(FirstFrame + 1);
    EXPECT_EQ(rig.Arm().middleTracked, isTracked);
    EXPECT_EQ(rig.Arm().state, LimbState::Tracked);
  }
}

TEST(ArmTrackerTest, DoesNotTrackAnElbowAtTheEdgeOfSomethingInFront) {
  ArmRig rig(Holding(Raised), {.useTrackedHand = false, .useTrackedElbow = true});
  // The box reaches from 370 to 670 mm at a distance of 2000 mm. Seen from the camera, it covers
  // about 500 to 905 mm at the person's 2700 mm, which concerns only the right arm.
  rig.person.scene.boxes.push_back({.x = 520, .z = 2000, .width = 300, .height = 1400, .depth = 20});
  rig.Track(FirstFrame + 1);
  EXPECT_FALSE(rig.Arm(RightSide).middleTracked);
  EXPECT_TRUE(rig.Arm(LeftSide).middleTracked);
}

TEST(ArmTrackerTest, ClampsATrackedElbowAlongTheUpperArm) {
  constexpr float LengthBefore = 250;
  const struct {
    float bodyLength;
    // With 250 mm before, a body length of 380 raises the result to 380. One of 220 leaves it at
    // 250, unless the lengths are fixed, which forces 220.
    bool fixedLengths;
    float expected;
  } cases[] = {{380, false, 380}, {220, false, LengthBefore}, {220, true, 220}};
  for (const auto& c : cases) {
    ArmRig rig(Holding(Raised), {.elbowTrackingClampPosition = true,
                                 .fixedLengths = c.fixedLengths,
                                 .useTrackedHand = false,
                                 .useTrackedElbow = true});
    // The arm was seeded with the old body length, so this change comes after the tracker's own
    // lengths were set.
    rig.person.body.upperArmLength = c.bodyLength;
    LimbPose& before = rig.person.last.pose.arms[RightSide];
    // Only the length of the previous upper arm changes, not its direction, so that the expected
    // distance depends on the clamp alone.
    before.middle = before.root + Normalize3(before.middle - before.root) * LengthBefore;
    rig.Track(FirstFrame + 1);
    ASSERT_TRUE(rig.Arm().middleTracked);
    EXPECT_NEAR(Distance3(rig.Arm().middle, rig.Arm().root), c.expected, 0.1f);
  }
}

TEST(ArmTrackerTest, FindsTheElbowBehindAForearmThatPointsAtTheCamera) {
  ArmRig rig(Holding({{1, -0.5f, 0}, {-0.16f, -0.18f, 1}}));
  // The flag matters for what follows: with it set, the forearm's line counts only if it reaches
  // up to the tracked hand.
  EXPECT_TRUE(rig.Arm().forearmFacingSensor);
  // Ten frames on its own results would let a drifting elbow leave the bound.
  for (int i = 1; i <= 10; ++i)
    rig.Accept(rig.Track(FirstFrame + i));
  ASSERT_EQ(rig.Arm().state, LimbState::Tracked);
  EXPECT_LT(rig.HandError(), 120);
  EXPECT_LT(rig.ElbowError(), 120);
}

TEST(ArmTrackerTest, KnowsAForearmThatPointsAtTheCameraWithHysteresis) {
  ArmRig rig(Holding(Raised));
  const TrackerFrame frame = rig.Track(FirstFrame + 1);
  SkeletonPose pose = rig.person.TruePose();
  // The order matters, as each step starts from the flag that the last one left. The flag is off
  // at 41 degrees, comes on at 39, survives 59 and goes at 61. Between the two thresholds the past
  // decides.
  for (const auto& [degrees, isFacing] : {std::pair{41.f, false}, {39, true}, {59, true}, {61, false}}) {
    LimbPose& arm = pose.arms[RightSide];
    // With the elbow on the camera's axis, the way to the camera is straight along -Z, so the
    // forearm's angle to it is exactly the number of degrees.
    arm.middle = {0, 0, 2500};
    arm.end = arm.middle + 300 * XnVector3D{std::sin(ToRadians(degrees)), 0, -std::cos(ToRadians(degrees))};
    pose.UpdateFixedPoint();
    rig.tracker.RefreshSideFromPose(frame, rig.person.torsoModel.surface, rig.person.motion, pose, RightSide);
    EXPECT_EQ(rig.Arm().forearmFacingSensor, isFacing) << degrees;
  }
}

TEST(ArmTrackerTest, EstimatesAHandThatItCannotSee) {
  const struct {
    float hiddenFromX;  // at the screen's distance
    bool isObserved;
  } cases[] = {{570, true}, {390, false}};
  // At the person's distance of 2700 mm the edges at 570 and 390 mm hide what lies beyond about
  // 770 and 527 mm. The first leaves enough of the forearm for a line; the second does not, and
  // the hand is placed in its old direction.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.hiddenFromX);
    ArmRig rig(Holding(Level));
    // One clear frame comes first, so the arm is already being followed when the box appears.
    rig.Accept(rig.Track(FirstFrame + 1));
    rig.person.scene.boxes.push_back({.x = c.hiddenFromX + 250, .z = 2000, .width = 500, .height = 2000, .depth = 20});
    rig.Track(FirstFrame + 2);

    EXPECT_EQ(rig.Arm().Confidence(), 0.75f);
    EXPECT_EQ(rig.Arm().endObserved, c.isObserved);
    EXPECT_LT(rig.HandError(), 150);
    // The left arm is in full view and shows the confidence of a tracked hand, against 0.75 for an
    // estimated one.
    EXPECT_EQ(rig.Arm(LeftSide).Confidence(), 1);
  }
}

TEST(ArmTrackerTest, DoesNotTrackAHandThatLiesOnTheBody) {
  // The upper arm hangs down and the forearm lies across the body.
  ArmRig rig(Holding({{0.2f, -1, 0.3f}, {-1, 0.1f, 0.1f}}));
  rig.Track(FirstFrame + 1);
  EXPECT_FALSE(rig.Arm().endTracked);
}

TEST(ArmTrackerTest, HoldsAHiddenArmUntilItsHandIsBack) {
  for (const bool allowLostArms : {true, false}) {
    ArmRig rig(Holding(Raised), {.allowLostArms = allowLostArms});
    // The box covers about 175 to 1120 mm at the person's distance, which takes in the whole right
    // arm.
    rig.person.scene.boxes.push_back({.x = 480, .z = 2000, .width = 700, .height = 2000, .depth = 20});
    rig.Accept(rig.Track(FirstFrame + 1));
    EXPECT_EQ(rig.Arm().state, allowLostArms ? LimbState::Held : LimbState::Lost);
    // Held and lost arms both have no confidence; they differ only in what happens when the arm
    // reappears.
    EXPECT_EQ(rig.Arm().Confidence(), 0);

    rig.person.scene.boxes.clear();
    rig.Track(FirstFrame + 2);
    // The hand is in view again, but Update skips a lost arm, so only the held one comes back.
    EXPECT_EQ(rig.Arm().state, allowLostArms ? LimbState::Tracked : LimbState::Lost);
  }
}

TEST(ArmTrackerTest, AHeldArmIsNotBackWhileItsHandLiesOnTheBody) {
  ArmRig rig(Holding({{0.2f, -1, 0.3f}, {-1, 0.1f, 0.1f}}));
  // This box is wide enough to hide both arms, so the arm is held before the real test begins.
  rig.person.scene.boxes.push_back({.x = 0, .z = 2000, .width = 1200, .height = 1400, .depth = 20});
  rig.Accept(rig.Track(FirstFrame + 1));
  ASSERT_EQ(rig.Arm().state, LimbState::Held);

  rig.person.scene.boxes.clear();
  rig.Track(FirstFrame + 2);
  // The arm's pixels are visible again, yet without a tracked hand TrackSide returns early and the
  // arm stays held.
  EXPECT_EQ(rig.Arm().state, LimbState::Held);
}

TEST(ArmTrackerTest, RunsAfterAResetOnlyWhenStarted) {
  ArmRig rig(Holding(Raised));
  // The new tracker has not been seeded, but the rig still has the pose from its constructor,
  // which gives the started sides a place to begin from.
  rig.tracker = ArmTracker({}, QQQVGA);
  rig.Track(FirstFrame + 1);
  EXPECT_EQ(rig.Arm().state, LimbState::Lost);

  rig.tracker.StartSides(rig.person.body);
  rig.Track(FirstFrame + 2);
  EXPECT_EQ(rig.Arm().state, LimbState::Tracked);
  // The bound is wider than the 90 mm for seeded arms.
  EXPECT_LT(rig.ElbowError(), 110);
}

TEST(ArmTrackerTest, ConstrainsTheTorsoOnlyByAnElbowWellAwayFromIt) {
  const Person person = Holding(Raised).Take({}, 20);
  ArmRig rig(person);
  // Seeding clears the constraint, so it can start only with the first refresh.
  EXPECT_FALSE(rig.Arm().elbowConstraintActive);
  for (int i = FirstFrame + 1; i < person.Length(); ++i) {
    rig.Accept(rig.Track(i));
    // The arms are raised up to here and then go to the default pose. When exactly the constraint
    // ends on the way is left open; only the last frame is checked.
    if (i < 30) {
      EXPECT_TRUE(rig.Arm().elbowConstraintActive) << "frame " << i;
    }
  }
  EXPECT_FALSE(rig.Arm().elbowConstraintActive);
}

TEST(ArmTrackerTest, AnArmThatJumpsDoesNotConstrainTheTorso) {
  ArmRig rig(Holding(Raised));
  rig.Accept(rig.Track(FirstFrame + 1));
  const TrackerFrame frame = rig.Track(FirstFrame + 2);
  // The case without a jump comes first and shows that the constraint holds in this very frame.
  // The hand shifted by 400 mm then cannot be reached at the allowed speed, which ends it at once.
  for (const float jumpMm : {0.0f, 400.0f}) {
    SkeletonPose pose = rig.person.TruePose();
    pose.arms[RightSide].end.X += jumpMm;
    pose.UpdateFixedPoint();
    rig.tracker.RefreshSideFromPose(frame, rig.person.torsoModel.surface, rig.person.motion, pose, RightSide);
    EXPECT_EQ(rig.Arm().elbowConstraintActive, jumpMm == 0);
  }
}

TEST(ArmTrackerTest, GivesFiniteJointsForAnyPictureAndPose) {
  // The fixed seed makes a failure repeatable.
  std::mt19937 random(1);
  const auto between = [&](float low, float high) { return std::uniform_real_distribution(low, high)(random); };
  for (const ArmTrackerSettings& settings : {ArmTrackerSettings{},
                                             {.elbowTrackingClampPosition = true,
                                             .useTrackedHand = false,
                                             .useTrackedElbow = true,
                                             .handTrackingMethod = 0}}) {
    ArmRig rig(Holding(Raised), settings);
    std::vector<uint16_t> depth(320 * 240), labels(320 * 240, TestTrackerScene::UserId);
    for (int i = 0; i < 60; ++i) {
      // Over 60 pictures the three distances meet both spreads. At distance 0 with spread 2 the
      // depths are only 0 and 1, so many pixels have none; with spread 400 the joints below can
      // even lie behind the camera.
      const float distance = i % 3 == 0 ? 0 : i % 3 == 1 ? 300 : 3000, spread = i % 2 == 0 ? 2 : 400;
      for (uint16_t& value : depth)
        value = static_cast<uint16_t>(distance + between(0, spread));
      const auto somewhere = [&] {
        return XnPoint3D{between(-spread, spread), between(-spread, spread), distance + between(-spread, spread)};
      };
      SkeletonPose& pose = rig.person.last.pose;
      for (LimbPose& arm : pose.arms) {
        arm.root = somewhere();
        // In every fifth picture the upper arm has no length, and so no direction.
        arm.middle = i % 5 == 0 ? arm.root : somewhere();
        arm.end = somewhere();
      }
      // Reseeding reads the fixed-point joints, so they must follow the random ones.
      pose.UpdateFixedPoint();

      const TrackerFrame frame = rig.person.Begin(depth, labels);
      // Seeding for each picture keeps an arm that was lost in the last one from being skipped.
      for (const int side : BothSides)
        rig.tracker.ReseedSideFromPose(frame, pose, side);
      rig.tracker.Update(frame, pose, rig.person.motion, rig.person.Labels());
      // Lengths are not negative and cannot cancel out, so the sum is finite only if both joints
      // are.
      for (const TrackedArm& arm : rig.tracker.Arms())
        ASSERT_TRUE(std::isfinite(Length(arm.middle) + Length(arm.end))) << "picture " << i;
      rig.person.End(rig.person.last);
    }
  }
}

}  // namespace
