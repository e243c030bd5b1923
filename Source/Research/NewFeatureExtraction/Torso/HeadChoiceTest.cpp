/*
 * Runs the choice on one scene while varying the tracked head, the detected heads and the label of
 * all pixels. Each row names the expected winner and its evidence, so the table pins down the
 * order of the scores rather than their values.
 */
#include "Research/NewFeatureExtraction/Torso/HeadChoice.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Torso/TestFittingScene.h"

namespace {

enum class Tracked { No, Sure, Unplaced, NearHand, Fallback, OffUser };
enum class Detected { No, Round, Elongated, Learned };
// The order must match that of "centers" below, which is indexed by it.
enum class Chosen { Tracked, Detected, Expected };

TEST(HeadChoiceTest, TakesTheHeadWithTheBestEvidence) {
  using enum HeadChoice::Evidence;
  // With an arm label the sure head falls to 0.5 and the round one to 0.4, so the tracked head
  // still wins but is uncertain. A head off the user has 0.3 and loses even to an elongated one
  // with 0.35.
  const struct {
    Tracked tracked;
    Detected detected;
    BodyLabel label;
    Chosen chosen;
    HeadChoice::Evidence evidence;
  } cases[] = {
      {Tracked::Sure, Detected::Round, BodyLabel::Head, Chosen::Tracked, Certain},
      {Tracked::Sure, Detected::Round, BodyLabel::LLArm, Chosen::Tracked, Uncertain},
      {Tracked::Sure, Detected::Learned, BodyLabel::Head, Chosen::Detected, Certain},
      {Tracked::Unplaced, Detected::Round, BodyLabel::Head, Chosen::Tracked, Uncertain},
      {Tracked::NearHand, Detected::No, BodyLabel::Head, Chosen::Tracked, Uncertain},
      {Tracked::NearHand, Detected::Round, BodyLabel::Head, Chosen::Detected, Uncertain},
      {Tracked::Fallback, Detected::Round, BodyLabel::Head, Chosen::Detected, Uncertain},
      {Tracked::Fallback, Detected::Elongated, BodyLabel::Head, Chosen::Tracked, Uncertain},
      {Tracked::OffUser, Detected::Elongated, BodyLabel::Head, Chosen::Detected, Uncertain},
      {Tracked::No, Detected::No, BodyLabel::Head, Chosen::Expected, None},
  };
  TestFittingScene test;
  const HeadCandidate sure = test.trackedHead.candidate;
  // The shift of 5 mm sets the expected place apart from the tracked head, so that the last row
  // can tell them apart.
  const Frame3D torso = TestFittingScene::Moved({5, 0, 0});
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    test.LabelAll(c.label);
    // Restored for each row, because the lines below change the candidate in place.
    test.trackedHead = {c.tracked != Tracked::No, sure};
    HeadCandidate& tracked = test.trackedHead.candidate;
    if (c.tracked == Tracked::Unplaced) tracked.m_nPlacement = HeadPlacement::None;
    if (c.tracked == Tracked::Fallback) tracked.m_nPlacement = HeadPlacement::Fallback;
    if (c.tracked == Tracked::OffUser) tracked.m_position.X += 300;
    test.arms[RightSide].state = LimbState::Tracked;
    // The limit is strict: 159 mm is near the head, 160 mm is not.
    test.arms[RightSide].end = sure.m_position + XnVector3D{c.tracked == Tracked::NearHand ? 159.0f : 160.0f, 0, 0};

    HeadCandidate detected;
    detected.m_nSource =
        c.detected == Detected::Learned ? CandidateSource::LearnedSearch : CandidateSource::ExtremePoint;
    detected.m_position = sure.m_position + XnVector3D{20, 0, 0};
    // The limit lies at 2.1 * 10 = 21, between the two radii.
    detected.m_ellipse = {{}, {1, 0}, c.detected == Detected::Elongated ? 22.0f : 20.0f, 10};
    HeadCandidate farther = detected;
    farther.m_position.Y += 30;
    test.candidates.heads = {sure};
    // The farther head stands before the nearer one, so taking the first in the list would fail.
    if (c.detected != Detected::No) test.candidates.heads = {sure, farther, detected};

    const HeadChoice choice = ChooseBestHead(test.Input(), torso, 160 * 160);
    const XnPoint3D centers[] = {tracked.Center(100), detected.Center(100), HeadAboveTorso(torso, test.body)};
    EXPECT_EQ(choice.center, centers[static_cast<int>(c.chosen)]);
    EXPECT_EQ(choice.evidence, c.evidence);
  }
}

}  // namespace
