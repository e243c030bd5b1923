#pragma once

#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/BodyParts/ArmCandidates.h"
#include "Research/NewFeatureExtraction/BodyParts/LegCandidates.h"
#include "Research/NewFeatureExtraction/BodyParts/PoseCandidateChecks.h"

// What the earlier stages of a frame give to the assembly, besides the partial poses.
struct PoseAssemblyInput {
  const TrackerFrame& frame;
  const BodyPartCandidates& candidates;
  const TrackedArms& arms;
  const TrackedLegs& legs;
  const std::optional<PoseCandidate>& previous;
  const MotionModel& motion;
  FacingState facing;
  const JointLimits& jointLimits;
  const Contours& contours;  // of this frame with "addLegDetector3Candidates", else not read
};

// Gives each partial pose every combination of the arms and legs that it may have. Those that fail a check stay in the
// list as invalid, and so do those that lack an arm or a leg while another has both.
class PoseAssembly {
public:
  PoseAssembly(const CandidateSettings& settings, const LegTrackerSettings& legTracker,
               const LegDetector2Settings& legDetector2, const LegDetector3Settings& legDetector3);

  // The result holds until the next call.
  std::span<const PoseCandidate> BuildPoseCandidates(const PoseAssemblyInput& input,
                                                     std::span<const PartialPose> partials);

private:
  void CombineLimbs(const PoseCandidateChecks& checks, const PartialPose& partial,
                    const PerSide<ArmCandidateInfoArray>& arms, const PerSide<LegCandidateInfoArray>& legs);
  bool AddPose(const PoseCandidateChecks& checks, const PartialPose& partial, const LimbCombination& limbs);
  void PreferBoth(PerSide<LimbPose> SkeletonPose::*limbs);

  CandidateSettings m_settings;
  ArmCandidates m_armCandidates;
  LegCandidates m_legCandidates;

  std::vector<PoseCandidate> m_poses;
  int m_nMostSeenHands = 0;  // of this frame's valid poses on a trusted torso
};
