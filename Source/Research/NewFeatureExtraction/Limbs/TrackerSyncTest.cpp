/*
 * Runs TrackerSync with real arm and leg trackers on a simulated person and checks the facing
 * state, the limb records and the motion histories after each chosen pose. Choose plays one whole
 * frame: the trackers search from the last pose, the sync takes the chosen one, and that becomes
 * the last pose of the next call. The tests therefore depend on the order of their calls, and most
 * begin with a pose that gives the trackers something to go on from. Where a limb came from is set
 * by hand through its origin.
 */
#include "Research/NewFeatureExtraction/Limbs/TrackerSync.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Limbs/ArmTracker.h"
#include "Research/NewFeatureExtraction/Limbs/LegTracker.h"
#include "Research/NewFeatureExtraction/Limbs/TestFollowedPerson.h"
#include "SensorUtilities/Geometry/Angles.h"

namespace {

constexpr LimbOrigin OwnTracker{true, CandidateSource::Tracker};
constexpr LimbOrigin OtherTracker{false, CandidateSource::OtherSideTracker};

// Somebody with the left arm bent and the right one straight.
Simulation::Person Signalling() {
  Simulation::Pose pose = Simulation::Psi();
  pose.arms[Simulation::Right].lower = {1, 0, 0};
  return Simulation::Person(0, 2700).Take(pose, 30);
}

class TrackerSyncTest : public testing::Test {
protected:
  // A frame in which the trackers run and this pose is chosen.
  void Choose(const std::optional<PoseCandidate>& chosen) {
    const TrackerFrame frame = person.Begin(20);
    // The trackers start from the pose of the frame before, so person.last may be replaced only
    // after the sync. Without a chosen pose it keeps the older one.
    arms.Update(frame, person.last.pose, person.motion, person.Labels());
    legs.Update(frame, person.last.pose, person.motion, person.Labels(), person.torsoModel);
    sync.Update(frame, chosen, person.Labels(), person.torsoModel, arms, legs, person.motion);
    if (chosen) person.last = *chosen;
  }
  PoseCandidate Detected() {
    person.Show(20);
    return person.Truth();
  }
  PoseCandidate Turned(float yawDegrees, float leanDegrees = 0) {
    const float yaw = ToRadians(yawDegrees), lean = ToRadians(leanDegrees);
    const XnVector3D right{std::cos(yaw), 0, std::sin(yaw)};
    // The lean scales X and Z alike, so the yaw that NextFacing reads stays the same while Y
    // becomes the sine of the lean. The right axis stays level and perpendicular to this one.
    const XnVector3D back{-std::sin(yaw) * std::cos(lean), std::sin(lean), std::cos(yaw) * std::cos(lean)};
    PoseCandidate pose = Detected();
    pose.pose.torso.orientation = FromColumns(right, Cross(back, right), back);
    return pose;
  }
  // A previous time exists only when a second observation follows without the history being
  // cleared in between.
  static bool HasSpeed(const JointMotion& joint) { return joint.history.previousTime.has_value(); }

  TestFollowedPerson person{Signalling()};
  ArmTracker arms{{}, QQQVGA};
  LegTracker legs{{}, QQVGA};
  TrackerSync sync;
};

TEST_F(TrackerSyncTest, FacingChangesWithHysteresis) {
  using enum FacingState;
  // Each step starts from the state that the one before it left. So -31 is still TurnedNegative on
  // the way back, though -59 was still Front on the way out. The last three show that a change of
  // sides passes through Front, and that 170 degrees from Front leads to TurnedPositive first, not
  // to Back.
  const std::pair<float, FacingState> steps[] = {
      {-59, Front},           {-61, TurnedNegative}, {-31, TurnedNegative}, {-29, Front},  {61, TurnedPositive},
      {31, TurnedPositive},   {149, TurnedPositive}, {151, Back},           {-170, Back},  {121, Back},
      {-119, TurnedNegative}, {-151, Back},          {100, TurnedPositive}, {-100, Front}, {170, TurnedPositive}};
  for (const auto& [yaw, expected] : steps) {
    Choose(Turned(yaw));
    ASSERT_EQ(sync.Facing(), expected) << yaw;
  }
  // By its yaw of 0 alone this torso would be Front; the lean of 50 degrees keeps the state.
  Choose(Turned(0, 50));
  EXPECT_EQ(sync.Facing(), TurnedPositive);
  sync.Reset();
  EXPECT_EQ(sync.Facing(), Front);
  // Leaves Front first, so that the return to it without a pose can be seen.
  Choose(Turned(100));
  Choose(std::nullopt);
  EXPECT_EQ(sync.Facing(), Front);
}

TEST_F(TrackerSyncTest, DetectedLimbsStartAnewAndTrackedOnesGoOn) {
  Choose(Detected());
  PoseCandidate chosen = Detected();
  // The other arm and leg keep the origins of a detection, which do not count as tracked.
  chosen.armOrigins[LeftSide] = chosen.legOrigins[RightSide] = OwnTracker;
  Choose(chosen);

  EXPECT_EQ(arms.Arms()[LeftSide].state, LimbState::Tracked);
  EXPECT_EQ(arms.Arms()[RightSide].state, LimbState::Seeded);
  EXPECT_EQ(legs.Legs()[LeftSide].state, LimbState::Seeded);
  EXPECT_EQ(legs.Legs()[RightSide].state, LimbState::Tracked);
  const MotionModel& motion = person.motion;
  EXPECT_TRUE(HasSpeed(motion.arms[LeftSide].end) && HasSpeed(motion.legs[RightSide].end));
  EXPECT_FALSE(HasSpeed(motion.arms[RightSide].end) || HasSpeed(motion.legs[LeftSide].end) || HasSpeed(motion.head));
  // The history is cleared before the observation is added, so the new position is there even
  // without a speed.
  EXPECT_EQ(motion.arms[RightSide].end.history.current, chosen.pose.arms[RightSide].end);

  // The frame before left one observation of the head; this one may now join it and give a speed.
  chosen.head.m_nPlacement = HeadPlacement::Tracked;
  Choose(chosen);
  EXPECT_TRUE(HasSpeed(motion.head));
}

TEST_F(TrackerSyncTest, LimbsThatChangeSidesTakeTheirRecordsButNoSpeed) {
  Choose(Detected());
  ASSERT_EQ(arms.Arms()[LeftSide].bend, LimbBend::Bent);
  // A mark on the left record. Finding it on the right later shows that the record itself moved
  // and was not made anew.
  legs.Legs()[LeftSide].sideConfidence = 0.6f;

  PoseCandidate chosen = Detected();
  // The limbs change sides along with their origins, so each swapped record meets the limb that it
  // followed.
  std::swap(chosen.pose.arms[LeftSide], chosen.pose.arms[RightSide]);
  std::swap(chosen.pose.legs[LeftSide], chosen.pose.legs[RightSide]);
  chosen.armOrigins = chosen.legOrigins = {OtherTracker, OtherTracker};
  Choose(chosen);

  EXPECT_EQ(arms.Arms()[LeftSide].bend, LimbBend::Extended);
  EXPECT_EQ(arms.Arms()[RightSide].bend, LimbBend::Bent);
  EXPECT_EQ(arms.Arms()[RightSide].state, LimbState::Tracked);
  EXPECT_EQ(legs.Legs()[RightSide].sideConfidence, 0.6f);
  // The arm is Tracked and still has no speed: its record goes on, but its origin is not its own
  // side's tracker.
  EXPECT_FALSE(HasSpeed(person.motion.arms[RightSide].end));
}

TEST_F(TrackerSyncTest, AnArmStretchesByATenthAtMost) {
  Choose(Detected());
  PoseCandidate chosen = Detected();
  chosen.armOrigins[RightSide] = OwnTracker;
  // Only the elbow moves, so the pose changes the length of both halves of the arm. The record
  // takes a tenth more for the upper arm and leaves the forearm as it was.
  chosen.pose.arms[RightSide].middle.X += 100;
  Choose(chosen);
  EXPECT_FLOAT_EQ(arms.Arms()[RightSide].upperLength, 1.1f * person.body.upperArmLength);
  EXPECT_FLOAT_EQ(arms.Arms()[RightSide].lowerLength, person.body.lowerArmLength);
}

TEST_F(TrackerSyncTest, MissingLimbsAreLost) {
  PoseCandidate chosen = Detected();
  Choose(chosen);
  chosen.pose.arms[LeftSide].present = chosen.pose.legs[RightSide].present = false;
  Choose(chosen);
  EXPECT_EQ(arms.Arms()[LeftSide].state, LimbState::Lost);
  EXPECT_EQ(legs.Legs()[RightSide].state, LimbState::Lost);

  // The limbs still present until now are lost as well.
  Choose(std::nullopt);
  EXPECT_EQ(arms.Arms()[RightSide].state, LimbState::Lost);
  EXPECT_EQ(legs.Legs()[LeftSide].state, LimbState::Lost);
  // A frame without a pose does not clear the histories.
  EXPECT_TRUE(person.motion.torso.history.previousTime);
}

TEST_F(TrackerSyncTest, ATorsoThatFlipsHasNoSpeed) {
  Choose(Turned(0));
  Choose(Turned(30));
  EXPECT_TRUE(person.motion.torso.history.previousTime);
  // This is 150 degrees from the torso before, beyond the rotation limit, whereas the step of 30
  // was within it.
  Choose(Turned(180));
  EXPECT_FALSE(person.motion.torso.history.previousTime);
}

}  // namespace
