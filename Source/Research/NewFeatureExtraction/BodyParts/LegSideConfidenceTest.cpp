/*
 * Starts from legs tracked exactly where a simulated person has them, with both confidences at
 * 0.5, then spoils one thing per test and checks which way each side moves. A vote shows as a step
 * of 0.3, no vote as an unchanged value, and a reset as 0 for both. Updates within a test build on
 * each other, so their order counts.
 */
#include "Research/NewFeatureExtraction/BodyParts/LegSideConfidence.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"

namespace {

class LegSideConfidenceTest : public testing::Test {
protected:
  // A person with the feet apart, all of whose limbs are tracked where they are.
  LegSideConfidenceTest() {
    // The members are initialized before this body runs, so the frame has been shown by now and
    // the pose is that of the same moment. That needs the scene to be declared before the frame.
    const SkeletonPose pose = test.TruePose();
    torso = MakeTorsoCandidate(pose.torso, CandidateSource::TorsoFitting, 1);
    for (const int side : BothSides) {
      arms[side].state = legs[side].state = LimbState::Tracked;
      legs[side].root = pose.legs[side].root;
      legs[side].middle = pose.legs[side].middle;
      legs[side].end = pose.legs[side].end;
      legs[side].sideConfidence = 0.5f;
    }
  }

  static Simulation::Person Straddling() {
    Simulation::Pose pose = Simulation::Psi();
    pose.legs[0] = pose.legs[1] = {{0.45f, -1, 0}, {0.2f, -1, 0}};
    return Simulation::Person(0, 3000).Take(pose, 30);
  }

  void ExpectAfterUpdate(float left, float right, const LegTrackerSettings& settings = {}) {
    UpdateLegSideConfidence(settings, frame, torso, labels, arms, legs);
    EXPECT_NEAR(legs[LeftSide].sideConfidence, left, 1e-6);
    EXPECT_NEAR(legs[RightSide].sideConfidence, right, 1e-6);
  }

  // The thighs' labels below the hips, each on its side.
  void LabelLegs() {
    labels.coarse = {QQQVGA, Rect2D::Whole(80, 60), {60, 80, BodyLabel::LULeg}};
    // Columns 0 to 39 stay the left leg's and 40 to 79 become the right one's, as the right knee
    // is expected at the higher column.
    labels.coarse.map.Fill({40, 0, 79, 59}, BodyLabel::RULeg);
  }

  // Puts both hips in one place, so that each leg fits either.
  void JoinHips() {
    legs[LeftSide].root = legs[RightSide].root =
        Midpoint(legs[LeftSide].root, legs[RightSide].root) + XnVector3D{0, 60, 0};
  }

  TestTrackerScene test{Straddling()};
  TrackerFrame frame = test.Show(20);
  FittedTorso torso;
  BodyLabels labels;
  TrackedArms arms;
  TrackedLegs legs;
};

TEST_F(LegSideConfidenceTest, RisesForLegsThatFitOnlyTheirOwnHips) {
  ExpectAfterUpdate(0.8f, 0.8f);
  ExpectAfterUpdate(1, 1);
}

TEST_F(LegSideConfidenceTest, FallsForALegThatFitsOnlyTheOtherHip) {
  // The left hip stays where it was, so only the right hip's line to this knee runs along the
  // user. Knees in one place are 0 mm apart, which does not count as crossed.
  legs[LeftSide].middle = legs[RightSide].middle;
  legs[LeftSide].end = legs[RightSide].end;
  ExpectAfterUpdate(0.2f, 0.8f);
  ExpectAfterUpdate(0, 1);
}

TEST_F(LegSideConfidenceTest, WhereBothHipsWouldDoTheLabelsDecideIfTheArmsAreAccountedFor) {
  JoinHips();
  LabelLegs();
  ExpectAfterUpdate(0.5f, 0.5f);
  arms[LeftSide].endObserved = arms[RightSide].endObserved = true;
  ExpectAfterUpdate(0.8f, 0.8f);
  // The hips still pass, since a thigh label of either side will do there, but the right knee now
  // has the wrong side's label. No vote is cast and 0.8 stays.
  labels.coarse.map.Fill(BodyLabel::LULeg);
  ExpectAfterUpdate(0.8f, 0.8f);
}

TEST_F(LegSideConfidenceTest, RisesForTheLegOnWhichBothKneesAreSeen) {
  JoinHips();
  LabelLegs();
  arms[LeftSide].endObserved = arms[RightSide].endObserved = true;
  // Scaling from the camera's origin keeps the knee on the same pixel and puts it a tenth farther
  // away, so the surface seen there is the left leg's.
  legs[RightSide].middle = legs[LeftSide].middle * 1.1f;  // behind it
  ExpectAfterUpdate(0.8f, 0.5f);
}

TEST_F(LegSideConfidenceTest, CrossedLegsLoseAll) {
  std::swap(legs[LeftSide].middle, legs[RightSide].middle);
  // A single step would have left 0.2, so this shows a reset and not a vote.
  ExpectAfterUpdate(0, 0);
}

TEST_F(LegSideConfidenceTest, ALegThatIsNotTrackedTakesBothDownUnlessNothingIsAsked) {
  legs[RightSide].state = LimbState::Held;
  // The right leg is already untracked here, yet both values hold: the setting and the missing
  // torso are checked before the reset.
  ExpectAfterUpdate(0.5f, 0.5f, {.useSideConfidence = false});
  const FittedTorso fitted = std::exchange(torso, std::nullopt);
  ExpectAfterUpdate(0.5f, 0.5f);
  torso = fitted;
  ExpectAfterUpdate(0, 0);
}

}  // namespace
