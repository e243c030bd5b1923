#pragma once

#include "Research/NewFeatureExtraction/Limbs/LegInput.h"
#include "Research/NewFeatureExtraction/Model/SkeletonPose.h"
#include "Research/NewFeatureExtraction/Model/TrackedLeg.h"

// Tells a tracked leg what the next frame needs to know of the leg that was chosen for its side: how it is bent,
// whether it points at the camera, and how much of it can be seen.
class LegReseeding {
public:
  explicit LegReseeding(const LegTrackerSettings& settings)
      : m_extended(settings.KneeExtended()), m_flexed(settings.KneeFlexed()) {}

  // Takes over a leg that was newly detected, into a record that has just been reset.
  void Reseed(const MultiResLevel& level, const SkeletonPose& pose, int side, TrackedLeg& leg) const;
  // Goes on with the tracker's own leg, whose states change with hysteresis. The labels have the level's resolution.
  void Refresh(const MultiResLevel& level, const BodyLabelMap& labels, const SkeletonPose& pose, int side,
               TrackedLeg& leg) const;

private:
  LimbBend NextBend(LimbBend bend, float cosine) const;

  AngleThreshold m_extended;
  AngleThreshold m_flexed;
};
