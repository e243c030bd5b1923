/*
 * Ranks a frame's valid candidates, appends them to a window of frames and picks the one where the
 * best-scoring path ends. A path's score is the sum of its poses' scores and of the transition
 * scores between them. Update ranks first, then advances the window, then chooses, and each step
 * relies on the slots that the ranking gave out. The best path's end may still be replaced by the
 * best single pose or by one with uncrossed legs, if that is nearly as likely.
 */
#include "Research/NewFeatureExtraction/Pose/WindowedPoseOptimizer.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr float LowestScore = std::numeric_limits<float>::lowest();

// Whether a path is less than "factor" times as unlikely as the best one.
bool IsNearlyAsLikely(float pathScore, float bestPathScore, float factor) {
  // Scores are logarithms, so the factor becomes a sum. With a factor of 2 and a best score of 0,
  // a path of -0.6 passes as 0.69 - 0.6 > 0, and one of -0.7 fails. A factor of 0 or less switches
  // the override off and never reaches the logarithm.
  return factor > 0 && std::log(factor) + pathScore > bestPathScore;
}

bool HasUncrossedLegs(const PoseCandidate& candidate) {
  // With a leg missing, legsCrossed being false says nothing, so both must be present.
  return candidate.pose.legs[LeftSide].present && candidate.pose.legs[RightSide].present && !candidate.legsCrossed;
}

// A head that the tracker did not find sits straight on the torso that was chosen.
void PlaceFallbackHead(PoseCandidate& candidate, const BodyParameters& body) {
  if (candidate.head.m_nPlacement != HeadPlacement::Fallback) return;
  candidate.pose.head = HeadAboveTorso(candidate.pose.torso, body);
  candidate.head.m_position = HeadSurfaceAboveTorso(candidate.pose.torso, body);
}

}  // namespace

// The window must have at least one frame, because AdvanceWindow writes to the last one.
WindowedPoseOptimizer::WindowedPoseOptimizer(const WindowedPoseOptimizerSettings& settings,
                                             const PoseChoiceSettings& choiceSettings,
                                             const PoseScoringSettings& scoringSettings)
    : m_nMaxPosesPerFrame(settings.maxPosesPerFrame),
      m_settings(choiceSettings),
      m_transitionCost(scoringSettings),
      m_frames(settings.numFrames) {
  for (WindowFrame& frame : m_frames) {
    frame.scores.reserve(m_nMaxPosesPerFrame);
    frame.transitions.reserve(m_nMaxPosesPerFrame * m_nMaxPosesPerFrame);
  }
  m_newestPoses.reserve(m_nMaxPosesPerFrame);
  // One more than the limit, since RankCandidates inserts before it drops the worst.
  m_contenders.reserve(m_nMaxPosesPerFrame + 1);
  m_pathScores.reserve(m_nMaxPosesPerFrame);
  m_earlierPathScores.reserve(m_nMaxPosesPerFrame);
}

std::optional<PoseCandidate> WindowedPoseOptimizer::Update(std::span<const PoseCandidate> candidates,
                                                           std::span<const PoseScores> scores,
                                                           const BodyParameters& body) {
  RankCandidates(candidates, scores);
  // Runs for a frame without contenders too: its empty entry breaks the paths, so that they start
  // anew afterwards.
  if (m_settings.useWindowedPoseOptimizer) AdvanceWindow();
  if (m_contenders.empty()) return std::nullopt;

  // A copy, so placing the head alters neither the caller's candidate nor the pose kept for the
  // next frame's transitions.
  PoseCandidate chosen = *m_contenders[m_settings.useWindowedPoseOptimizer ? ChooseByPath() : 0].candidate;
  PlaceFallbackHead(chosen, body);
  return chosen;
}

void WindowedPoseOptimizer::Reset() {
  for (WindowFrame& frame : m_frames)
    frame.scores.clear();
  // Must go together with the scores. Otherwise the next frame would get transitions from poses
  // that have no path scores.
  m_newestPoses.clear();
}

// The best first; of equal ones the earlier.
void WindowedPoseOptimizer::RankCandidates(std::span<const PoseCandidate> candidates,
                                           std::span<const PoseScores> scores) {
  // The contenders point into the caller's candidates and are good only during this Update.
  m_contenders.clear();
  for (std::size_t i = 0; i < candidates.size(); ++i) {
    if (!candidates[i].valid) continue;
    const float single = scores[i].PoseScore() + scores[i].transition;
    const float combined = m_settings.usePoseSimilarityScore ? single : scores[i].PoseScore();
    // Finds the place behind equal scores, which keeps the earlier candidate in front and lets the
    // later one drop out first.
    const auto place = std::ranges::upper_bound(m_contenders, combined, std::greater(), &Contender::combinedScore);
    m_contenders.insert(place, {&candidates[i], combined, single});
    if (m_contenders.size() > m_nMaxPosesPerFrame) m_contenders.pop_back();
  }
}

void WindowedPoseOptimizer::AdvanceWindow() {
  // The oldest frame moves to the end and is overwritten, which reuses its buffers.
  std::rotate(m_frames.begin(), m_frames.begin() + 1, m_frames.end());
  WindowFrame& frame = m_frames.back();
  frame.scores.clear();
  frame.transitions.clear();
  for (const Contender& contender : m_contenders) {
    frame.scores.push_back(contender.combinedScore);
    // m_newestPoses still holds the frame before, in slot order. ComputePathScores reads the
    // transitions back in this same order, so the poses may be replaced only after this loop.
    for (const SkeletonPose& earlier : m_newestPoses)
      frame.transitions.push_back(m_transitionCost.Score(&earlier, contender.candidate->pose));
  }

  m_newestPoses.clear();
  for (const Contender& contender : m_contenders)
    m_newestPoses.push_back(contender.candidate->pose);
}

int WindowedPoseOptimizer::ChooseByPath() {
  ComputePathScores();
  const auto best = std::ranges::max_element(m_pathScores);
  const auto slot = static_cast<int>(best - m_pathScores.begin());
  // A mirrored pose is final: neither override is applied to it.
  if (m_contenders[slot].candidate->mirrored) return slot;
  return UncrossLegs(JumpToBestSinglePose(slot, *best), *best);
}

// For each slot of the newest frame the score of the best path that ends there. Paths start in the oldest frame, and
// anew after a frame without poses.
void WindowedPoseOptimizer::ComputePathScores() {
  m_pathScores.clear();
  for (const WindowFrame& frame : m_frames) {
    m_earlierPathScores.swap(m_pathScores);
    m_pathScores.clear();
    auto transition = frame.transitions.begin();
    for (const float score : frame.scores) {
      // Without earlier paths the transitions are not read, which also covers the oldest frame,
      // whose transitions lead from a frame that has left the window.
      float best = m_earlierPathScores.empty() ? score : LowestScore;
      for (const float earlier : m_earlierPathScores)
        best = std::max(best, earlier + *transition++ + score);
      m_pathScores.push_back(best);
    }
  }
}

// The best path need not lead through the pose that was shown last. Leaving that one must be worth the jump.
int WindowedPoseOptimizer::JumpToBestSinglePose(int slot, float bestPathScore) const {
  const auto single =
      static_cast<int>(std::ranges::max_element(m_contenders, {}, &Contender::singleScore) - m_contenders.begin());
  return IsNearlyAsLikely(m_pathScores[single], bestPathScore, m_settings.temporalJumpPenaltyFactor) ? single : slot;
}

int WindowedPoseOptimizer::UncrossLegs(int slot, float bestPathScore) const {
  const PoseCandidate& chosen = *m_contenders[slot].candidate;
  if (!chosen.legsCrossed || (m_settings.disableCrossedLegsHysteresisWhenLegRaised && chosen.legRaised)) return slot;

  int uncrossed = slot;
  float uncrossedScore = LowestScore;
  for (int other = 0; other < std::ssize(m_contenders); ++other) {
    if (HasUncrossedLegs(*m_contenders[other].candidate) && m_pathScores[other] > uncrossedScore) {
      uncrossed = other;
      uncrossedScore = m_pathScores[other];
    }
  }
  // If no candidate qualifies, the score is still the lowest float and cannot pass, so the slot
  // stays.
  return IsNearlyAsLikely(uncrossedScore, bestPathScore, m_settings.legUncrossingScoreThreshold) ? uncrossed : slot;
}
