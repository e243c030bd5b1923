#pragma once

#include "Research/NewFeatureExtraction/Settings/IcpType.h"

// Of section "FeatureExtractor": how the torso is fitted, and which torsos are offered to the poses.
struct TorsoCandidateSettings {
  bool addTorsoCandidateFromFitting = true;      // fit the torso model and offer the result
  bool addSampledTorsoCandidates = false;        // without the fit, still prepare its samples; offers nothing
  bool alwaysUseTorsoDetectorCandidate = false;  // offer the detector's rough torso even when there are others
  bool backfacingTorsoFix = true;                // also offer a torso that faces away turned round
  bool upsidedownTorsoFix = true;                // also offer one that stands on its head turned round
  IcpType icpTypeStep1 = IcpType::FreeBend;      // which movements the first or only step of a fit may make
  IcpType icpTypeStep2 = IcpType::FreeTwist;     // which ones the second step may make
  float minLegalHandHeadDistanceRW = 160;        // a tracked head nearer to a tracked hand is trusted less

  // Without effect.
  bool addTorsoCandidateFromOptimization = false;

  float MinLegalHandHeadDistanceSquared() const { return minLegalHandHeadDistanceRW * minLegalHandHeadDistanceRW; }
};
