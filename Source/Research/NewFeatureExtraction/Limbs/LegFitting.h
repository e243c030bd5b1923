#pragma once

#include <vector>

#include "Research/NewFeatureExtraction/Limbs/LegInput.h"
#include "Research/NewFeatureExtraction/Model/TrackedLeg.h"

// Splits a leg's edge samples between thigh and shank, and fits a line to each.
class LegFitting {
public:
  LegFitting();

  // Gives the evidence the lines that are reliable.
  void FitLegSegments(const LegInput& input, const TrackedLeg& leg, LegEvidence& evidence);

private:
  void AssignSamples(const LegInput& input, const PreviousLimb& previous, const LegEvidence& evidence);
  void TrimFoot(const LegInput& input, const TrackedLeg& leg, const LegEvidence& evidence);

  std::vector<Vector3DFP> m_thighSamplesQ4;
  std::vector<Vector3DFP> m_shankSamplesQ4;
};
