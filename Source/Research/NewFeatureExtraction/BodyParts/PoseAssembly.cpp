/*
 * Builds the full-body candidates of a frame by trying the arm and leg candidates of each partial
 * pose in all permitted pairs. Each combination is copied onto the partial pose, brought to fixed
 * point and checked, and it stays in the list even when it fails. Two things carry over from one
 * partial pose to the next: the list itself, in which complete poses later push out incomplete
 * ones, and the greatest number of seen hands, which a mirrored torso has to beat. The order of
 * the partial poses therefore matters.
 */
#include "Research/NewFeatureExtraction/BodyParts/PoseAssembly.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/Model/TrackerDebugLog.h"

namespace {

constexpr int UsualPoseCount = 128;

template <class List>
void LogValidLimbs(const char* title, const List& limbs) {
  for (size_t i = 0; i < limbs.size(); ++i)
    if (limbs[i].valid) TrackerDebugLog::Line(title, i, "\n");
}

void LogLimbs(size_t partial, const PerSide<ArmCandidateInfoArray>& arms, const PerSide<LegCandidateInfoArray>& legs) {
  // Leaves before any line is put together when the log is not in use.
  if (!TrackerDebugLog::IsGood()) return;
  TrackerDebugLog::Line("Partial pose ", partial, " has ", arms[LeftSide].size(), " L ", arms[RightSide].size(),
                        " R arm candidates, ", legs[LeftSide].size(), " L ", legs[RightSide].size(),
                        " R leg candidates");
  LogValidLimbs("LEFT ARM CANDIDATE ", arms[LeftSide]);
  LogValidLimbs("RIGHT ARM CANDIDATE ", arms[RightSide]);
  LogValidLimbs("LEFT LEG CANDIDATE ", legs[LeftSide]);
  LogValidLimbs("RIGHT LEG CANDIDATE ", legs[RightSide]);
}

// Visits each valid left limb with each valid right one, by their places in the lists.
template <class List, class Visitor>
void ForEachValidPair(const PerSide<List>& limbs, Visitor visit) {
  for (int left = 0; left < std::ssize(limbs[LeftSide]); ++left)
    for (int right = 0; right < std::ssize(limbs[RightSide]); ++right)
      if (limbs[LeftSide][left].valid && limbs[RightSide][right].valid) visit(left, right);
}

// A missing arm and one whose hand has confidence 0 both count as no seen hand.
bool HasSeenEnd(const LimbCandidateInfo& limb) {
  return !limb.missing && limb.endConfidence > 0;
}

// Whether a leg goes with one of the other side. It does not when it has another partner, nor when both are the same
// tracked leg.
bool Accepts(const LegCandidateInfo& leg, const LegCandidateInfo& other, int otherIndex) {
  // The answer covers only this leg's own pairing and source, so the caller asks once from each
  // side. Two legs that both come from the other side's tracker are let through: they are
  // exchanged, not doubled.
  return (!leg.IsPaired() || leg.footIndex == otherIndex) &&
         !(leg.source == CandidateSource::OtherSideTracker && other.source == CandidateSource::Tracker);
}

// A missing limb leaves the side as the partial pose has it.
void SetLimb(const LimbCandidateInfo& candidate, LimbPose& limb, LimbOrigin& origin) {
  // The root set by the partial pose remains, so a side without a limb still has its shoulder or
  // hip.
  if (candidate.missing) return;
  limb.present = true;
  limb.root = candidate.root;
  limb.middle = candidate.middle;
  limb.end = candidate.end;
  limb.middleConfidence = candidate.middleConfidence;
  limb.endConfidence = candidate.endConfidence;
  origin = {candidate.fromTracker, candidate.source};
}

}  // namespace

PoseAssembly::PoseAssembly(const CandidateSettings& settings, const LegTrackerSettings& legTracker,
                           const LegDetector2Settings& legDetector2, const LegDetector3Settings& legDetector3)
    : m_settings(settings),
      m_armCandidates(settings),
      m_legCandidates(settings, legTracker, legDetector2, legDetector3) {
  m_poses.reserve(UsualPoseCount);
}

std::span<const PoseCandidate> PoseAssembly::BuildPoseCandidates(const PoseAssemblyInput& input,
                                                                 std::span<const PartialPose> partials) {
  m_poses.clear();
  // Starts afresh for each frame but not for each partial pose, because mirrored torsos are
  // compared with the trusted ones before them.
  m_nMostSeenHands = 0;
  const PoseCandidateChecks checks(m_settings, input.frame, input.previous, input.motion, input.facing);
  for (size_t i = 0; i < partials.size(); ++i) {
    const PartialPose& partial = partials[i];
    const auto& arms = m_armCandidates.Update(partial, input.frame.body, input.candidates.hands, input.arms,
                                              input.jointLimits.shoulder);
    const auto& legs = m_legCandidates.Update(input.frame, partial, input.candidates.feet, input.legs,
                                              input.previous.has_value(), input.contours, input.jointLimits.hip);
    LogLimbs(i, arms, legs);
    CombineLimbs(checks, partial, arms, legs);
    // Legs come before arms. If one pose has both legs and one arm, and another both arms and one
    // leg, the second is already invalid when the arms are looked at. Each call goes over the
    // poses of earlier partial poses too.
    PreferBoth(&SkeletonPose::legs);
    PreferBoth(&SkeletonPose::arms);
  }
  return m_poses;
}

void PoseAssembly::CombineLimbs(const PoseCandidateChecks& checks, const PartialPose& partial,
                                const PerSide<ArmCandidateInfoArray>& arms,
                                const PerSide<LegCandidateInfoArray>& legs) {
  ForEachValidPair(arms, [&](int leftArmIndex, int rightArmIndex) {
    const ArmCandidateInfo &leftArm = arms[LeftSide][leftArmIndex], &rightArm = arms[RightSide][rightArmIndex];
    // A user is turned round only when that explains more of the hands.
    const int seenHands = HasSeenEnd(leftArm) + HasSeenEnd(rightArm);
    // An equal number is not enough. After a valid trusted pose with two seen hands no mirrored
    // one is built, and with none before it a mirrored torso still needs at least one seen hand.
    if (partial.IsMirrored() && seenHands <= m_nMostSeenHands) return;

    ForEachValidPair(legs, [&](int leftIndex, int rightIndex) {
      const LegCandidateInfo &left = legs[LeftSide][leftIndex], &right = legs[RightSide][rightIndex];
      if (!Accepts(left, right, rightIndex) || !Accepts(right, left, leftIndex)) return;
      const bool isValid = AddPose(checks, partial, {{&leftArm, &rightArm}, {&left, &right}});
      // Only poses that passed the checks raise the number, so a trusted torso that fits no limbs
      // does not hold back a mirrored one. It is not lowered when PreferBoth later makes the pose
      // invalid.
      if (isValid && partial.IsTorsoTrusted()) m_nMostSeenHands = std::max(m_nMostSeenHands, seenHands);
    });
  });
}

// Answers whether the pose is valid.
bool PoseAssembly::AddPose(const PoseCandidateChecks& checks, const PartialPose& partial,
                           const LimbCombination& limbs) {
  // The reference holds only until the list grows again, so it must not outlive this call.
  PoseCandidate& candidate = m_poses.emplace_back();
  SkeletonPose& pose = candidate.pose;
  pose = partial.pose;
  candidate.head = partial.head;
  candidate.trustedTorso = partial.IsTorsoTrusted();
  candidate.mirrored = partial.IsMirrored();
  for (const int side : BothSides) {
    SetLimb(*limbs.arms[side], pose.arms[side], candidate.armOrigins[side]);
    SetLimb(*limbs.legs[side], pose.legs[side], candidate.legOrigins[side]);
  }
  // SetLimb writes only the float joints. The fixed-point ones are still those of the partial pose
  // until this call, which has to come before the checks.
  pose.UpdateFixedPoint();

  // Both flags are set before the last check, which receives the whole candidate.
  candidate.legsCrossed = checks.AreLegsCrossed(pose);
  candidate.legRaised = checks.IsLegRaised(pose);
  candidate.valid = checks.IsPoseCandidateValid(candidate, limbs);
  return candidate.valid;
}

// When a valid pose has both of these limbs, no pose without them is valid.
void PoseAssembly::PreferBoth(PerSide<LimbPose> SkeletonPose::*limbs) {
  const auto isValidWithBoth = [&](const PoseCandidate& candidate) {
    return candidate.valid && std::ranges::all_of(candidate.pose.*limbs, &LimbPose::present);
  };
  // Without this exit, a frame in which an arm or leg is lacking everywhere would lose all its
  // poses.
  if (std::ranges::none_of(m_poses, isValidWithBoth)) return;
  // A pose that was already invalid stays so, even if it has both limbs.
  for (PoseCandidate& candidate : m_poses)
    candidate.valid = isValidWithBoth(candidate);
}
