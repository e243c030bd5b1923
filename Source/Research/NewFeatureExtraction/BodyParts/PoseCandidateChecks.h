#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/BodyParts/LimbCandidateInfo.h"
#include "Research/NewFeatureExtraction/Model/FacingState.h"
#include "Research/NewFeatureExtraction/Model/MotionModel.h"
#include "Research/NewFeatureExtraction/Model/PoseCandidate.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "Research/NewFeatureExtraction/Settings/CandidateSettings.h"

// The four limbs of which a pose candidate was made.
struct LimbCombination {
  PerSide<const ArmCandidateInfo*> arms;
  PerSide<const LegCandidateInfo*> legs;
};

// Judges the pose candidates of one frame. What is unlikely (limbs on top of each other, crossed legs, feet on one
// spot) passes only when it continues the pose before.
class PoseCandidateChecks {
public:
  // All of it must outlive the checks.
  PoseCandidateChecks(const CandidateSettings& settings, const TrackerFrame& frame,
                      const std::optional<PoseCandidate>& previous, const MotionModel& motion, FacingState facing);

  bool AreLegsCrossed(const SkeletonPose& pose) const;
  bool IsLegRaised(const SkeletonPose& pose) const;
  // The candidate's "legsCrossed" must have been set before.
  bool IsPoseCandidateValid(const PoseCandidate& candidate, const LimbCombination& limbs) const;

private:
  bool MayTakeOtherSideLeg(const PoseCandidate& candidate) const;
  bool IsTorsoConfirmed(const PoseCandidate& candidate) const;
  bool AreArmsConfirmed(const SkeletonPose& pose) const;
  bool AreLegsConfirmed(const PoseCandidate& candidate) const;
  bool AreLegsStillTracked(const PoseCandidate& candidate) const;
  bool TurnsAgainstElbows(const PoseCandidate& candidate) const;
  bool DoOverlap(const PerSide<LimbPose>& limbs, float thresholdMm) const;
  bool AreFeetTogether(const SkeletonPose& pose) const;

  const CandidateSettings& m_settings;
  const TrackerFrame& m_frame;
  const WorldPointConverter& m_converter;
  const SkeletonPose* m_pPrevious;
  const MotionModel& m_motion;
  FacingState m_nFacing;
};
