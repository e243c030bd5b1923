/*
 * Feeds the optimizer short sequences of made-up candidates and identifies the chosen one by the x
 * of its torso. Chooser builds the candidates from offers and keeps one optimizer, so successive
 * calls to Choose are successive frames. The cases cover the path, the window's length and gaps,
 * the ranking and the overrides. The fallback head is tested on a whole candidate instead.
 */
#include "Research/NewFeatureExtraction/Pose/WindowedPoseOptimizer.h"

#include "Research/NewFeatureExtraction/Pose/TestPoses.h"

using namespace TestPoses;

namespace {

// A candidate that is known by the x of its torso. Going from one to another costs (difference / 30)^2 / 2.
struct Offer {
  float x;
  float score;
  // Always part of the single score, but part of the path only with usePoseSimilarityScore.
  float transition = 0;
  bool crossed = false;
  bool raised = false;
  bool mirrored = false;
  bool oneLeg = false;
  bool valid = true;
};

// No offer lies at this x, so it cannot be mistaken for a choice.
constexpr float None = -1;

class Chooser {
public:
  explicit Chooser(const PoseChoiceSettings& choice = {}, const WindowedPoseOptimizerSettings& window = {})
      : optimizer(window, choice, {.handOverlapStdDev = 0}) {}

  float Choose(const std::vector<Offer>& offers) {
    std::vector<PoseCandidate> candidates;
    std::vector<PoseScores> scores;
    for (const Offer& offer : offers) {
      PoseCandidate& candidate = candidates.emplace_back();
      // All else is the same T pose, so between frames whose offers have both legs just the
      // difference in x costs anything.
      candidate.pose = TPose();
      candidate.pose.torso.origin.X = offer.x;
      candidate.pose.legs[LeftSide].present = !offer.oneLeg;
      candidate.valid = offer.valid;
      candidate.mirrored = offer.mirrored;
      candidate.legsCrossed = offer.crossed;
      candidate.legRaised = offer.raised;
      // The two halves add up to the offer's score again.
      scores.push_back({offer.score / 2, offer.score / 2, offer.transition});
    }
    const std::optional<PoseCandidate> chosen = optimizer.Update(candidates, scores, {});
    return chosen ? chosen->pose.torso.origin.X : None;
  }

  WindowedPoseOptimizer optimizer;
};

const std::vector<Offer> BetterButFar = {{90, 0}, {0, -1}};  // the step costs 4.5

TEST(WindowedPoseOptimizerTest, ThePathBeatsTheBestSingleScore) {
  Chooser chooser;
  chooser.Choose({{0, 0}});
  // The path to 90 scores 0 - 4.5 + 0 = -4.5, the one that stays at 0 scores 0 + 0 - 1 = -1.
  EXPECT_EQ(chooser.Choose(BetterButFar), 0);
}

TEST(WindowedPoseOptimizerTest, ALastingRivalWinsWhenTheOldPathHasLeftTheWindow) {
  Chooser chooser({.temporalJumpPenaltyFactor = 0}, {.numFrames = 3});
  chooser.Choose({{0, 0}});
  EXPECT_EQ(chooser.Choose(BetterButFar), 0);
  EXPECT_EQ(chooser.Choose(BetterButFar), 0);
  // The first frame has now left the window. A path that was at 90 throughout scores 0, and one
  // that stayed at 0 scores -3.
  EXPECT_EQ(chooser.Choose(BetterButFar), 90);
}

TEST(WindowedPoseOptimizerTest, WithoutAPastTheBestScoreWins) {
  // Four ways to have no past: a frame without valid candidates, a reset, a window of one frame,
  // and no window at all.
  Chooser afterGap, afterReset, oneFrame({}, {.numFrames = 1}), noWindow({.useWindowedPoseOptimizer = false});
  for (Chooser* chooser : {&afterGap, &afterReset, &oneFrame, &noWindow})
    chooser->Choose({{0, 0}});
  EXPECT_EQ(afterGap.Choose({{.x = 0, .score = 0, .valid = false}}), None);
  afterReset.optimizer.Reset();
  for (Chooser* chooser : {&afterGap, &afterReset, &oneFrame, &noWindow})
    EXPECT_EQ(chooser->Choose(BetterButFar), 90);
}

TEST(WindowedPoseOptimizerTest, OnlyTheBestCandidatesTakePartAndTheEarlierOfEqualOnes) {
  Chooser chooser({}, {.maxPosesPerFrame = 2});
  chooser.Choose({{0, 0}});
  // 120 and the first of the two at -0.5 remain. Their paths score -8 and -4.5 - 0.5 = -5, so 90
  // wins. The offer at 1 would have won had it not been dropped as the later of two equals.
  EXPECT_EQ(chooser.Choose({{0, -1}, {90, -0.5f}, {120, 0}, {1, -0.5f}}), 90);

  std::vector<Offer> equal;
  for (int i = 0; i < 100; ++i)
    equal.push_back({static_cast<float>(i), i < 40 ? -2.0f : -1.0f});
  // The first 40 are worse, so 40 is the earliest of the best.
  EXPECT_EQ(Chooser().Choose(equal), 40);
}

// Each case is one frame for a new optimizer, so a path's score is just the offer's own. The
// limits are tested on both sides of ln 2, about 0.693. A third number in an offer is its
// transition, and -5 makes the other offer the best single pose.
TEST(WindowedPoseOptimizerTest, Overrides) {
  const Offer crossed{.x = 1, .score = 0, .crossed = true};
  const Offer raised{.x = 1, .score = 0, .crossed = true, .raised = true};
  const PoseChoiceSettings raisedStays{.disableCrossedLegsHysteresisWhenLegRaised = true};
  const struct {
    const char* name;
    std::vector<Offer> offers;
    float chosen;
    PoseChoiceSettings settings = {};
  } cases[] = {
      {"jump within ln 2", {{1, 0, -5}, {2, -0.6f}}, 2},
      {"no jump beyond", {{1, 0, -5}, {2, -0.7f}}, 1},
      {"jump switched off", {{1, 0, -5}, {2, -0.1f}}, 1, {.temporalJumpPenaltyFactor = -1}},
      {"similarity in the score", {{1, 0, -5}, {2, -3}}, 2, {.usePoseSimilarityScore = true}},
      {"uncrossed within ln 2", {crossed, {3, -0.65f}, {2, -0.6f}}, 2},
      {"crossed beyond", {crossed, {2, -0.7f}}, 1},
      {"uncrossing switched off", {crossed, {2, -0.1f}}, 1, {.legUncrossingScoreThreshold = 0}},
      {"one leg is not uncrossed", {crossed, {.x = 2, .score = -0.1f, .oneLeg = true}}, 1},
      {"a raised leg is uncrossed", {raised, {2, -0.1f}}, 2},
      {"unless that is disabled", {raised, {2, -0.1f}}, 1, raisedStays},
      {"which leaves other legs alone", {crossed, {2, -0.1f}}, 2, raisedStays},
      {"crossed legs that were jumped to are uncrossed too",
       {{1, 0, -5}, {.x = 2, .score = -0.5f, .crossed = true}},
       1},
      {"a mirrored pose stays",
       {{.x = 1, .score = 0, .transition = -5, .crossed = true, .mirrored = true}, {2, -0.1f}},
       1},
  };
  // In the case of the crossed legs that were jumped to, the jump goes from 1 to 2 and the
  // uncrossing leads back to 1.
  for (const auto& c : cases)
    EXPECT_EQ(Chooser(c.settings).Choose(c.offers), c.chosen) << c.name;
}

TEST(WindowedPoseOptimizerTest, OnlyAFallbackHeadIsPutOnTheTorso) {
  PoseCandidate candidate;
  candidate.valid = true;
  candidate.pose = TPose({0, 0, 2000});
  candidate.pose.head = {200, 300, 2100};
  const PoseScores scores;
  const auto choose = [&](HeadPlacement placement) {
    candidate.head.m_nPlacement = placement;
    return Chooser().optimizer.Update({&candidate, 1}, {&scores, 1}, {}).value();
  };
  // The same candidate serves all three calls, which works because the optimizer changes its copy
  // alone.
  EXPECT_TRUE(IsNear(choose(HeadPlacement::Tracked).pose.head, {200, 300, 2100}));
  EXPECT_TRUE(IsNear(choose(HeadPlacement::Fallback).pose.head, {0, 475, 2000}));
  EXPECT_TRUE(IsNear(choose(HeadPlacement::Fallback).head.m_position, {0, 475, 1900}));
}

}  // namespace
