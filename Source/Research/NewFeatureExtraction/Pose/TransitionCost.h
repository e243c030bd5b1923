#pragma once

#include <cstdint>

#include "Research/NewFeatureExtraction/Model/SkeletonPose.h"
#include "Research/NewFeatureExtraction/Settings/PoseScoringSettings.h"

// How unlikely it is that a body goes from one pose to another within a frame.
class TransitionCost {
public:
  explicit TransitionCost(const PoseScoringSettings& settings);

  // The negative logarithm of the likelihood.
  int64_t ComputeQ10(const SkeletonPose& previous, const SkeletonPose& pose) const;
  // The logarithm itself. Without a previous pose nothing has moved.
  float Score(const SkeletonPose* previous, const SkeletonPose& pose) const;

private:
  // Twice the variances of a limb's joints. Distances and variances are both divided by "scale", which lets the cost of
  // a leg grow over a longer distance before it is capped.
  struct LimbSpread {
    int64_t middle, end, scale;
  };

  static int64_t LimbCostQ10(const LimbPose& previous, const LimbPose& limb, const LimbSpread& spread);
  int64_t ArmOverlapCostQ10(const PerSide<LimbPose>& arms) const;

  PoseScoringSettings m_settings;
  int64_t m_nTorsoSpread, m_nHeadSpread, m_nOverlapSpread;
  LimbSpread m_armSpread, m_legSpread;
};
