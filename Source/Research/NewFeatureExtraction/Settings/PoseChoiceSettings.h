#pragma once

#include <cstdint>

// Of section "FeatureExtractor": how one of a frame's pose candidates is chosen.
struct PoseChoiceSettings {
  bool useWindowedPoseOptimizer = true;  // choose by the best path through the last frames, not by this frame alone

  // How many times likelier a pose must be than a simpler choice; 0 or below switches the test off.
  float temporalJumpPenaltyFactor = 2;                     // the best path's pose than the frame's best one
  float legUncrossingScoreThreshold = 2;                   // crossed legs than plain ones
  bool disableCrossedLegsHysteresisWhenLegRaised = false;  // crossed legs need no such lead when one is raised
  bool usePoseSimilarityScore = false;                     // likeness to the last pose counts in a candidate's score

  // The depth samples that a pose has to explain.
  bool addExtremePointsToDepthMapPointSamples = false;    // the hand filter's tips
  int32_t addDownsampledDepthToDepthMapPointSamples = 4;  // above 0: a regular grid of the user's pixels
  bool depthMapPointSamplesAboveCOMOnly = false;          // of that grid, only the samples above the center of mass

  // Without effect.
  bool addSegmentMidpointsToDepthMapPointSamples = false;
};
