/*
 * Tests the checks on the true pose of a simulated person, which each test bends until one rule
 * decides the result. The fixture holds all inputs as members; a test edits them and calls
 * IsValid, which builds new checks from their present state. Remember turns the present candidate
 * into the previous one and feeds the motion model, so edits made after it count as motion since
 * then. Limits are tested on both sides where they are exact, such as 200 and 201 mm.
 */
#include "Research/NewFeatureExtraction/BodyParts/PoseCandidateChecks.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"
#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

class PoseCandidateChecksTest : public testing::Test {
protected:
  PoseCandidateChecksTest() { pose = test.TruePose(); }

  // The tests edit the floating-point joints while the checks read the fixed-point ones, so these
  // are refreshed first.
  PoseCandidateChecks Checks() {
    pose.UpdateFixedPoint();
    return {settings, frame, previous, motion, facing};
  }
  // Both sides point to the same arm and the same leg, so that one change to "arm" or "leg"
  // applies to left and right at once.
  bool IsValid() {
    const PoseCandidateChecks checks = Checks();
    candidate.legsCrossed = checks.AreLegsCrossed(pose);
    return checks.IsPoseCandidateValid(candidate, {{&arm, &arm}, {&leg, &leg}});
  }
  // The candidate as it is now was chosen a 30th of a second ago, when a joint can go 200 mm.
  void Remember() {
    pose.UpdateFixedPoint();
    previous = candidate;
    motion.AddObservation(pose, 0);
    motion.Predict(33333);
  }
  // The hips stay where they are, so the thighs cross and the knees change sides.
  void CrossLegs() {
    std::swap(pose.legs[LeftSide].middle, pose.legs[RightSide].middle);
    std::swap(pose.legs[LeftSide].end, pose.legs[RightSide].end);
  }

  TestTrackerScene test{Simulation::Person(0, 3000).Take(Simulation::Psi(), 30)};
  // Members are built in the order of their declaration, so the scene must stand before the frame
  // that it shows.
  TrackerFrame frame = test.Show(20);
  CandidateSettings settings;
  std::optional<PoseCandidate> previous;
  MotionModel motion;
  FacingState facing = FacingState::Front;

  PoseCandidate candidate;
  // An alias into the candidate, so assigning a new candidate also resets the pose.
  SkeletonPose& pose = candidate.pose;
  ArmCandidateInfo arm;
  LegCandidateInfo leg;
};

TEST_F(PoseCandidateChecksTest, ForearmsOnTopOfEachOtherMustHaveBeenNearBefore) {
  EXPECT_TRUE(IsValid());
  pose.arms[RightSide] = pose.arms[LeftSide];
  EXPECT_FALSE(IsValid());
  Remember();
  for (const float distanceMm : {200.0f, 201.0f}) {
    // Both hands move together and stay on top of each other, so the distance from the remembered
    // place alone decides.
    pose.arms[LeftSide].end.Y = pose.arms[RightSide].end.Y = previous->pose.arms[LeftSide].end.Y + distanceMm;
    EXPECT_EQ(IsValid(), distanceMm == 200);
  }
  pose.arms[RightSide].endConfidence = 0;
  EXPECT_TRUE(IsValid()) << "a hand that was not seen is no rival";
}

TEST_F(PoseCandidateChecksTest, CrossedLegsNeedLegsAndATorsoThatContinueTheLastPose) {
  CrossLegs();
  EXPECT_FALSE(IsValid());
  EXPECT_TRUE(candidate.legsCrossed);
  Remember();
  EXPECT_TRUE(IsValid());

  // 300 mm is beyond the 200 mm that a foot can go, so the leg is confirmed again only when it
  // comes from the tracker.
  pose.legs[LeftSide].end.Z -= 300;
  EXPECT_FALSE(IsValid());
  candidate.legOrigins[LeftSide].fromTracker = true;
  EXPECT_TRUE(IsValid());

  // A turn of 1 rad is more than the motion model allows here; a trusted torso is spared that
  // test.
  motion.torso.history.current.orientation = RotationAboutAxis({0, 1, 0}, 1);
  EXPECT_FALSE(IsValid());
  candidate.trustedTorso = true;
  EXPECT_TRUE(IsValid());
}

TEST_F(PoseCandidateChecksTest, CrossedLegsCanBeForcedOnPosesThatHaveBoth) {
  settings.forceCrossedLegs = true;
  EXPECT_FALSE(IsValid());
  pose.legs[LeftSide].present = false;
  EXPECT_TRUE(IsValid());
  pose.legs[LeftSide].present = true;
  CrossLegs();
  EXPECT_TRUE(IsValid());
}

TEST_F(PoseCandidateChecksTest, FeetOnOneSpotMustBePairedOrTracked) {
  // Moving the knee keeps the shins apart, which leaves the decision to the feet. At 150 mm they
  // are separate, at 149 mm they are on one spot.
  pose.legs[RightSide].middle.X += 200;
  pose.legs[RightSide].end = pose.legs[LeftSide].end + XnVector3D{150, 0, 0};
  EXPECT_TRUE(IsValid());
  pose.legs[RightSide].end.X -= 1;
  EXPECT_FALSE(IsValid());
  leg.footIndex = 0;
  EXPECT_TRUE(IsValid());

  leg = {};
  Remember();
  candidate.legOrigins[LeftSide].fromTracker = true;
  EXPECT_FALSE(IsValid());
  candidate.legOrigins[RightSide].fromTracker = true;
  EXPECT_TRUE(IsValid());
}

TEST_F(PoseCandidateChecksTest, OneShinIsNotTakenTwice) {
  // Paired legs may have their feet together, so a rejection can come only from the overlapping
  // shins.
  leg.footIndex = 0;
  pose.legs[RightSide].middle = pose.legs[LeftSide].middle + XnVector3D{50, 0, 0};
  pose.legs[RightSide].end = pose.legs[LeftSide].end + XnVector3D{50, 0, 0};
  EXPECT_FALSE(IsValid());
  Remember();
  EXPECT_TRUE(IsValid());
}

TEST_F(PoseCandidateChecksTest, TheOtherSidesLegNeedsAPartnerAndTheRightTurn) {
  for (const int side : BothSides) {
    candidate = {};
    pose = test.TruePose();
    candidate.legOrigins[side].source = CandidateSource::OtherSideTracker;
    facing = FacingState::TurnedNegative;
    EXPECT_EQ(IsValid(), side == RightSide);
    facing = FacingState::TurnedPositive;
    EXPECT_EQ(IsValid(), side == LeftSide);
    facing = FacingState::Front;
    pose.legs[OtherSide(side)].present = false;
    EXPECT_FALSE(IsValid());
    candidate.mirrored = true;
    EXPECT_TRUE(IsValid());
  }
}

TEST_F(PoseCandidateChecksTest, ExchangedForearmsMustNotBringTheElbowsOutOfOrder) {
  for (LimbPose& limb : pose.arms)
    limb.middle.Z -= 250;
  Remember();
  candidate.trustedTorso = true;
  arm.swappedWithOtherTracked = true;
  EXPECT_TRUE(IsValid());
  // The torso moves while the remembered elbows stay, which lessens the sine of the angle between
  // them around it.
  pose.torso.origin.Z -= 100;
  EXPECT_FALSE(IsValid());
  arm.swappedWithOtherTracked = false;
  EXPECT_TRUE(IsValid());
}

TEST_F(PoseCandidateChecksTest, ALegIsRaisedByMoreThan150MmWhileBothFeetAreInThePicture) {
  XnPoint3D &left = pose.legs[LeftSide].end, &right = pose.legs[RightSide].end;
  left.Y = -700;
  right.Y = -550;
  EXPECT_FALSE(Checks().IsLegRaised(pose));
  right.Y = -549;
  EXPECT_TRUE(Checks().IsLegRaised(pose));
  // The feet are now 851 mm apart in height, but the left one is below the picture.
  left.Y = -1400;
  EXPECT_FALSE(Checks().IsLegRaised(pose));
}

}  // namespace
