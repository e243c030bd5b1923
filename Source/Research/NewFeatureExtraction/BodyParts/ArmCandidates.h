#pragma once

#include <span>

#include "Research/NewFeatureExtraction/BodyParts/JointLimitTable.h"
#include "Research/NewFeatureExtraction/BodyParts/LimbCandidateInfo.h"
#include "Research/NewFeatureExtraction/Model/PoseCandidate.h"
#include "Research/NewFeatureExtraction/Model/TrackedArm.h"
#include "Research/NewFeatureExtraction/Settings/CandidateSettings.h"

// The arms that a partial pose may have on each side, in this order: the tracked one, one to each hand that was found,
// and none at all.
class ArmCandidates {
public:
  explicit ArmCandidates(const CandidateSettings& settings);

  // The lists hold until the next call.
  const PerSide<ArmCandidateInfoArray>& Update(const PartialPose& partial, const BodyParameters& body,
                                               std::span<const HandCandidate> hands, const TrackedArms& tracked,
                                               const JointLimitTable& shoulderLimits);

private:
  // What an arm must fit to.
  struct Torso {
    const SkeletonPose& pose;
    const BodyParameters& body;
    const JointLimitTable& shoulderLimits;
  };

  void AddTrackedArms(const Torso& torso, const TrackedArms& tracked, bool mirrored);
  void AddArmsToHand(const Torso& torso, const HandCandidate& hand);
  bool AddIfPossible(const Torso& torso, const LimbEndCandidate& hand, int side, bool fromTracker);
  bool IsTrackedForearm(int side, const Vector3DFP& elbow, const Vector3DFP& hand) const;

  CandidateSettings m_settings;
  PerSide<ArmCandidateInfoArray> m_arms;
  PerSide<bool> m_hasTrackedArm{};  // it is the first of its list
};
