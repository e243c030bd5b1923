/*
 * Checks which arms each shoulder is offered, in which order and from which source. A test places
 * followed arms with Track and detected hands with Detect; Sources then runs a fresh ArmCandidates
 * with the current settings and returns one side's sources. It also stores the lists of both sides
 * in the fixture, so what a test reads there comes from the latest call.
 */
#include "Research/NewFeatureExtraction/BodyParts/ArmCandidates.h"

#include <gmock/gmock.h>

#include "Research/NewFeatureExtraction/BodyParts/TestJointLimits.h"

namespace {

using enum CandidateSource;
using testing::ElementsAre;

// Somebody who faces the camera, with arms of twice 300 mm.
class ArmCandidatesTest : public testing::Test {
protected:
  ArmCandidatesTest() {
    partial.pose.torso.origin = {0, 0, 2500};
    partial.pose.head = {0, 475, 2500};
    partial.pose.arms[LeftSide].root = {-175, 250, 2500};
    partial.pose.arms[RightSide].root = {175, 250, 2500};
    // The candidates are tested against the fixed-point torso and head, which have to follow the
    // values set above.
    partial.pose.UpdateFixedPoint();
  }

  // Leaves endObserved at its default, hence the end confidence of 0 expected below.
  void Track(int side, const XnPoint3D& elbow, const XnPoint3D& hand) {
    tracked[side].state = LimbState::Tracked;
    tracked[side].middle = elbow;
    tracked[side].end = hand;
  }
  // The reference holds only until the next call, which may move the vector's elements.
  HandCandidate& Detect(const XnPoint3D& position, const XnVector3D& direction) {
    HandCandidate& hand = hands.emplace_back();
    hand.m_nSource = ExtremePoint;
    hand.m_fConfidence = 1;
    hand.m_fScore = 1;
    hand.m_position = position;
    hand.m_direction = direction;
    return hand;
  }
  std::vector<CandidateSource> Sources(int side) {
    arms = ArmCandidates(settings).Update(partial, BodyParameters(), hands, tracked, ShippedJointLimits().shoulder);
    std::vector<CandidateSource> sources;
    for (const ArmCandidateInfo& arm : arms[side])
      sources.push_back(arm.source);
    return sources;
  }

  CandidateSettings settings;
  PartialPose partial;
  TrackedArms tracked;
  std::vector<HandCandidate> hands;
  PerSide<ArmCandidateInfoArray> arms;
};

TEST_F(ArmCandidatesTest, AHandGoesToTheShoulderThatReachesIt) {
  // The elbow comes out at (475, 250, 2500), 300 mm from the right shoulder but 650 mm from the
  // left.
  Detect({475, 550, 2500}, {0, 1, 0});
  EXPECT_THAT(Sources(LeftSide), ElementsAre(None));
  EXPECT_TRUE(arms[LeftSide][0].missing);
  ASSERT_THAT(Sources(RightSide), ElementsAre(ExtremePoint, None));
  EXPECT_EQ(arms[RightSide][0].middle, (XnPoint3D{475, 250, 2500}));
  EXPECT_EQ(arms[RightSide][0].endConfidence, 1);

  hands[0].m_fScore = 0;
  settings.allowMissingArms = false;
  EXPECT_THAT(Sources(RightSide), ElementsAre());
}

TEST_F(ArmCandidatesTest, NoArmBendsBackwardsOrEndsInTheHead) {
  // This upper arm has the right length, but the forearm points away from the camera, which only
  // the joint limits refuse. The second hand is too near the head with or without them.
  Detect({475, 250, 2800}, {0, 0, 1});
  Detect({100, 475, 2400}, {-1, 0, 0});
  EXPECT_THAT(Sources(RightSide), ElementsAre(None));
  settings.useShoulderJointLimits = false;
  EXPECT_THAT(Sources(RightSide), ElementsAre(ExtremePoint, None));
  EXPECT_EQ(arms[RightSide][0].end, hands[0].m_position);
}

TEST_F(ArmCandidatesTest, ATrackedArmStandsForTheHandThatIsFoundAgain) {
  Track(RightSide, {475, 250, 2500}, {475, 550, 2500});
  // Hand and elbow, the latter at (500, 200, 2500), are each about 56 mm from the followed ones,
  // near enough to be the same forearm.
  Detect({500, 500, 2500}, {0, 1, 0});
  ASSERT_THAT(Sources(RightSide), ElementsAre(Tracker, None));
  EXPECT_TRUE(arms[RightSide][0].fromTracker);
  EXPECT_EQ(arms[RightSide][0].middleConfidence, 0.75f);
  EXPECT_EQ(arms[RightSide][0].endConfidence, 0) << "not observed";

  settings.allowSimilarCandidatesToTrackedOnes = true;
  EXPECT_THAT(Sources(RightSide), ElementsAre(Tracker, ExtremePoint, None));
  // Assigning the whole struct also takes back the permission for similar candidates.
  settings = {.useTrackedHandCandidates = false};
  EXPECT_THAT(Sources(RightSide), ElementsAre(ExtremePoint, None));
}

TEST_F(ArmCandidatesTest, AHeldArmMovesWithTheTorso) {
  TrackedArm& arm = tracked[RightSide];
  arm.state = LimbState::Held;
  // Moved with the torso, the elbow is 300 mm from the shoulder; left where it was, it would be
  // about 539 mm away.
  arm.previous.torsoFrameFP.origin = {-100, 0, 2000};
  arm.previous.middle = {375, 250, 2000};
  arm.previous.end = {375, 550, 2000};
  ASSERT_THAT(Sources(RightSide), ElementsAre(Tracker, None));
  EXPECT_EQ(arms[RightSide][0].end, (XnPoint3D{475, 550, 2500}));
  EXPECT_EQ(arms[RightSide][0].middleConfidence, 0);
}

TEST_F(ArmCandidatesTest, AMirroredTorsoTakesTheOtherSidesArmWithLessRoom) {
  partial.torso.m_nSource = MirroredTorso;
  Track(LeftSide, {600, 250, 2500}, {600, 550, 2500});
  ASSERT_THAT(Sources(RightSide), ElementsAre(OtherSideTracker, None));
  EXPECT_FALSE(arms[RightSide][0].fromTracker);

  // The upper arm grows from 425 to 525 mm, too long for an arm from the other side. The same arm
  // passes below, once it is followed on its own side.
  Track(LeftSide, {700, 250, 2500}, {700, 550, 2500});
  EXPECT_THAT(Sources(RightSide), ElementsAre(None));
  partial.torso.m_nSource = TorsoFitting;
  std::swap(tracked[LeftSide], tracked[RightSide]);
  EXPECT_THAT(Sources(RightSide), ElementsAre(Tracker, None));
}

TEST_F(ArmCandidatesTest, NotesAForearmThatTheOtherSideFollowsTheOtherWayRound) {
  // The hand detected next lies on this elbow, and its own elbow at (150, 150, 2220) on this hand.
  Track(LeftSide, {-150, 150, 2220}, {150, 150, 2220});
  Detect({-150, 150, 2220}, {-1, 0, 0});
  Detect({475, 550, 2500}, {0, 1, 0});
  ASSERT_THAT(Sources(RightSide), ElementsAre(ExtremePoint, ExtremePoint, None));
  EXPECT_TRUE(arms[RightSide][0].swappedWithOtherTracked);
  EXPECT_FALSE(arms[RightSide][1].swappedWithOtherTracked);
}

}  // namespace
