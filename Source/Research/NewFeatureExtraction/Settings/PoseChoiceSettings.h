#pragma once

#include <cstdint>

// Of section "FeatureExtractor": how one of a frame's pose candidates is chosen.
struct PoseChoiceSettings {
  bool useWindowedPoseOptimizer = true;   // choose by the best path through the last frames, not by this frame alone
  float temporalJumpPenaltyFactor = 2;    // how much likelier a pose must be to be jumped to; 0 or below: no penalty
  float legUncrossingScoreThreshold = 2;  // how much likelier crossed legs must be than plain ones; 0 or below: off
  bool disableCrossedLegsHysteresisWhenLegRaised = false;  // a raised leg may change sides freely
  bool usePoseSimilarityScore = false;                     // likeness to the last pose counts in a candidate's score

  // The depth samples that a pose has to explain.
  bool addExtremePointsToDepthMapPointSamples = false;     // the medial axis's extreme points
  bool addSegmentMidpointsToDepthMapPointSamples = false;  // the middles of its segments
  int32_t addDownsampledDepthToDepthMapPointSamples = 4;   // every n-th pixel of every n-th row; 0: none
  bool depthMapPointSamplesAboveCOMOnly = false;           // only above the centre of mass
};
