#pragma once

#include <optional>
#include <span>

#include "Research/NewFeatureExtraction/BodyParts/JointLimitTable.h"
#include "Research/NewFeatureExtraction/BodyParts/LegDetector2.h"
#include "Research/NewFeatureExtraction/BodyParts/LegDetector3.h"
#include "Research/NewFeatureExtraction/BodyParts/LimbCandidateInfo.h"
#include "Research/NewFeatureExtraction/Model/PoseCandidate.h"
#include "Research/NewFeatureExtraction/Model/TrackedLeg.h"
#include "Research/NewFeatureExtraction/Settings/CandidateSettings.h"
#include "Research/NewFeatureExtraction/Settings/LegDetector3Settings.h"
#include "Research/NewFeatureExtraction/Settings/LegTrackerSettings.h"

// The legs that a partial pose may have on each side, in this order: the tracked one, the other side's tracked one, one
// to each foot that was found, those of the two leg detectors, and none at all.
class LegCandidates {
public:
  LegCandidates(const CandidateSettings& settings, const LegTrackerSettings& legTracker,
                const LegDetector2Settings& legDetector2, const LegDetector3Settings& legDetector3);

  // The lists hold until the next call; the other side's tracked leg may stand in them without being valid. The
  // contours are read only with "addLegDetector3Candidates", and must then be this frame's.
  const PerSide<LegCandidateInfoArray>& Update(const TrackerFrame& frame, const PartialPose& partial,
                                               std::span<const FootCandidate> feet, const TrackedLegs& tracked,
                                               bool hasPreviousPose, const Contours& contours,
                                               const JointLimitTable& hipLimits);

private:
  // What a leg must fit to.
  struct Torso {
    const SkeletonPose& pose;
    bool trusted;
    const BodyParameters& body;
    const JointLimitTable& hipLimits;
  };

  void AddTrackedLegs(const Torso& torso, const TrackedLegs& tracked);
  void AddOtherSideLegs(const Torso& torso, const TrackedLegs& tracked);
  void AddLegsToFoot(const Torso& torso, const FootCandidate& foot, const PerSide<size_t>& trackedCounts);
  void AddOutlineLegs(const PerSide<std::optional<LimbCandidateInfo>>& found);
  void AddMissingLegs(const Frame3D& torso);
  bool IsPossible(const Torso& torso, const LimbCandidateInfo& leg, int side) const;

  CandidateSettings m_settings;
  float m_fMaxHipOffsetMm;
  bool m_bOutlineLegsOnlyIfNotTracked;
  LegDetector2 m_footPointDetector;
  LegDetector3 m_outlineDetector;

  PerSide<LegCandidateInfoArray> m_legs;
  PerSide<bool> m_hasTrackedLeg{};
};
