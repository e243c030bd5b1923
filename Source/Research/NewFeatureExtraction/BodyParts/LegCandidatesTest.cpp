/*
 * Runs LegCandidates on one simulated frame and checks which legs it lists for a side, and in
 * which order. The fixture starts from the true pose; a test adds tracked legs or found feet,
 * changes settings, and reads the sources of the resulting list. The full legs of the last run
 * stay in a member, so that hips, ends and validity can be looked at after that.
 */
#include "Research/NewFeatureExtraction/BodyParts/LegCandidates.h"

#include <gmock/gmock.h>

#include "Research/NewFeatureExtraction/BodyParts/TestJointLimits.h"
#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"
#include "Research/NewFeatureExtraction/Silhouette/SegmentGraph.h"
#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

using enum CandidateSource;
using testing::ElementsAre;

// Somebody who stands before the camera. The detectors and the missing legs are off.
class LegCandidatesTest : public testing::Test {
protected:
  LegCandidatesTest() {
    partial.pose = test.TruePose();
    // The tests take this source as a trusted torso and TorsoDetector as one that is not.
    partial.torso.m_nSource = TorsoFitting;
  }

  const LimbPose& TrueLeg(int side) const { return partial.pose.legs[side]; }

  // Puts a tracked leg exactly on the true one. The previous torso is the present one, so nothing
  // moves until a test changes the leg it gets back.
  TrackedLeg& Track(int side) {
    TrackedLeg& leg = tracked[side];
    leg.state = LimbState::Tracked;
    leg.root = leg.previousHipCorner = TrueLeg(side).root;
    leg.middle = leg.previous.middle = TrueLeg(side).middle;
    leg.end = leg.previous.end = TrueLeg(side).end;
    leg.previous.torsoFrame = partial.pose.torso;
    return leg;
  }
  // The direction runs down the shin, from the knee to the foot. The returned reference holds only
  // until the next foot is added, as the vector may then move its elements.
  FootCandidate& DetectFoot(int side) {
    FootCandidate& foot = feet.emplace_back();
    foot.m_nSource = MedialAxis;
    foot.m_position = TrueLeg(side).end;
    foot.m_direction = {0, -1, 0};
    return foot;
  }
  std::vector<CandidateSource> Sources(int side) {
    // A new object for each call picks up changed settings and carries nothing over. The lists are
    // copied before the temporary object goes away.
    legs = LegCandidates(settings, {}, {}, detector3)
               .Update(frame, partial, feet, tracked, hasPreviousPose, graph.Update(frame, nullptr),
                       ShippedJointLimits().hip);
    std::vector<CandidateSource> sources;
    for (const LegCandidateInfo& leg : legs[side])
      sources.push_back(leg.source);
    return sources;
  }

  TestTrackerScene test{Simulation::Person(0, 2800).Take(Simulation::Psi(), 20)};
  // Needs the scene above it, so the order of these members matters.
  const TrackerFrame frame = test.Show(19);
  SegmentGraph graph{true};
  CandidateSettings settings{.addLegDetector2Candidates = false, .allowMissingLegs = false};
  LegDetector3Settings detector3;
  PartialPose partial;
  TrackedLegs tracked;
  std::vector<FootCandidate> feet;
  bool hasPreviousPose = true;
  PerSide<LegCandidateInfoArray> legs;
};

TEST_F(LegCandidatesTest, AFootGoesToTheHipOfItsOwnSide) {
  DetectFoot(LeftSide);
  EXPECT_THAT(Sources(LeftSide), ElementsAre(MedialAxis));
  EXPECT_THAT(Sources(RightSide), ElementsAre());
  // The same foot now fails at its own hip and passes at the other, where its knee is on the wrong
  // side.
  settings.forceCrossedLegs = true;
  EXPECT_THAT(Sources(LeftSide), ElementsAre());
  EXPECT_THAT(Sources(RightSide), ElementsAre(MedialAxis));
}

TEST_F(LegCandidatesTest, NoLegBendsForwardsOrEndsAtTheHead) {
  FootCandidate& foot = DetectFoot(LeftSide);
  foot.m_direction = {0, 0, -1};
  // The foot is one shin length in front of the true knee. Thigh length and side therefore still
  // fit, and only the hip limits can refuse the leg.
  foot.m_position = TrueLeg(LeftSide).middle + foot.m_direction * test.body.lowerLegLength;
  EXPECT_THAT(Sources(LeftSide), ElementsAre());
  settings.useHipJointLimits = false;
  EXPECT_THAT(Sources(LeftSide), ElementsAre(MedialAxis));
  // One millimetre less than the 500 that a foot must keep from the head.
  partial.pose.head = foot.m_position + XnVector3D{0, 499, 0};
  EXPECT_THAT(Sources(LeftSide), ElementsAre());
}

TEST_F(LegCandidatesTest, ATrackedLegIsOfferedToTheOtherHipUntilItsSideIsSure) {
  Track(LeftSide);
  DetectFoot(LeftSide);
  // The found foot lies on the tracked leg and is dropped as a duplicate.
  EXPECT_THAT(Sources(LeftSide), ElementsAre(Tracker));
  ASSERT_THAT(Sources(RightSide), ElementsAre(OtherSideTracker));
  EXPECT_TRUE(legs[RightSide][0].valid);
  EXPECT_EQ(legs[RightSide][0].root, TrueLeg(RightSide).root);

  // Above 0.5 the side counts as sure: the leg stays in the list but is no longer valid.
  tracked[LeftSide].sideConfidence = 0.6f;
  ASSERT_THAT(Sources(RightSide), ElementsAre(OtherSideTracker));
  EXPECT_FALSE(legs[RightSide][0].valid);
  // Without a trusted torso the sure side no longer matters.
  partial.torso.m_nSource = TorsoDetector;
  ASSERT_THAT(Sources(RightSide), ElementsAre(OtherSideTracker));
  EXPECT_TRUE(legs[RightSide][0].valid);

  settings.allowSimilarCandidatesToTrackedOnes = true;
  EXPECT_THAT(Sources(LeftSide), ElementsAre(Tracker, MedialAxis));
  // With no tracked leg on the left there is none to offer to the right hip, and the found foot
  // would make a crossed leg there.
  settings.useTrackedFootCandidates = false;
  EXPECT_THAT(Sources(RightSide), ElementsAre());
}

TEST_F(LegCandidatesTest, ATrackedHipStaysNearTheTorsos) {
  // Only the present hip moves, not the previous corner, so the offset of 200 mm is cut to 50.
  Track(LeftSide).root.Z -= 200;
  ASSERT_THAT(Sources(LeftSide), ElementsAre(Tracker));
  EXPECT_NEAR(legs[LeftSide][0].root.Z, TrueLeg(LeftSide).root.Z - 50, 0.01);
  // Now the tracked hip is ignored altogether and the leg starts exactly at the hip of the pose.
  partial.torso.m_nSource = TorsoDetector;
  ASSERT_THAT(Sources(LeftSide), ElementsAre(Tracker));
  EXPECT_EQ(legs[LeftSide][0].root, TrueLeg(LeftSide).root);
}

TEST_F(LegCandidatesTest, AHeldLegMovesWithTheTorsoAndKeepsToItsSide) {
  TrackedLeg& leg = Track(LeftSide);
  leg.state = LimbState::Held;
  // The torso has come 60 mm further in Z since the previous frame, and the held foot has to
  // follow by as much.
  leg.previous.torsoFrame.origin.Z -= 60;
  EXPECT_THAT(Sources(RightSide), ElementsAre());
  ASSERT_THAT(Sources(LeftSide), ElementsAre(Tracker));
  EXPECT_NEAR(legs[LeftSide][0].end.Z, TrueLeg(LeftSide).end.Z + 60, 0.01);
  EXPECT_EQ(legs[LeftSide][0].middleConfidence, 0);
}

TEST_F(LegCandidatesTest, TheDetectorsFollowAndTheMissingLegComesLast) {
  // This replaces all the settings of the fixture, so the foot point detector and the missing legs
  // return to their defaults.
  settings = {.addLegDetector3Candidates = true};
  hasPreviousPose = false;
  ASSERT_THAT(Sources(LeftSide), ElementsAre(FootPoint, CrossedFootPoint, LimbSegments, None));
  EXPECT_TRUE(legs[LeftSide].front().IsPaired());
  EXPECT_TRUE(legs[LeftSide].back().missing);

  hasPreviousPose = true;
  detector3.addDetectedLegOnlyIfNotTracked = true;
  Track(LeftSide);
  Track(RightSide);
  // The outline leg is gone because both sides have a tracked leg, but a missing leg is still
  // offered.
  EXPECT_THAT(Sources(LeftSide), ElementsAre(Tracker, OtherSideTracker, None));
}

TEST_F(LegCandidatesTest, WithTheHeuristicOnlyTheFarLegMayBeMissing) {
  settings.allowMissingLegs = settings.partialModelLegHeuristic = true;
  // A turn by 1 radian gives the back axis a positive X, which makes the left side the far one.
  partial.pose.torso.orientation = RotationAboutAxis({0, 1, 0}, 1);  // the right side comes forward
  EXPECT_THAT(Sources(LeftSide), ElementsAre(None));
  EXPECT_THAT(Sources(RightSide), ElementsAre());
}

}  // namespace
