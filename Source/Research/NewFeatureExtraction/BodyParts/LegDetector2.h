#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/BodyParts/LegChain.h"
#include "Research/NewFeatureExtraction/BodyParts/LimbCandidateInfo.h"
#include "Research/NewFeatureExtraction/Model/SkeletonPose.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "Research/NewFeatureExtraction/Settings/CandidateSettings.h"
#include "Research/NewFeatureExtraction/Settings/LegDetector2Settings.h"

// Finds two foot points in the lowest 150 mm of a user, and proposes straight legs from each hip to each of them.
class LegDetector2 {
public:
  LegDetector2(const LegDetector2Settings& settings, const CandidateSettings& candidates);

  // Appends to the lists. "Frontal" is for a user who faces the camera and has no pose yet: his legs are taken without
  // the tests against the lists and the depth map, and the two that do not cross go only with each other.
  void Detect(const TrackerFrame& frame, const SkeletonPose& pose, bool frontal, PerSide<LegCandidateInfoArray>& legs);

private:
  void AddHangingLegs(const TrackerFrame& frame, const SkeletonPose& pose, PerSide<LegCandidateInfoArray>& legs) const;
  void CollectBand(const TrackerFrame& frame, Pixel pelvis, int top, int bottom);
  std::optional<PerSide<XnPoint3D>> FindFeet(const TrackerFrame& frame, const Frame3D& torso, bool frontal);
  bool AddLegToFoot(const TrackerFrame& frame, const XnPoint3D& hip, const XnPoint3D& footPoint, CandidateSource source,
                    bool frontal, LegCandidateInfoArray& legs) const;
  bool IsDuplicateFoot(const XnPoint3D& foot, const LegCandidateInfoArray& legs) const;

  int m_nMinSeparationMm;
  float m_fSameFootSquared;
  LegChain m_chain;
};
