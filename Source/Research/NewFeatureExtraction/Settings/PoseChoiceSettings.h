#pragma once

#include <cstdint>

// Of section "FeatureExtractor": how one of a frame's pose candidates is chosen.
struct PoseChoiceSettings {
  bool useWindowedPoseOptimizer = true;   // choose by the best path through the last frames, not by this frame alone
  float temporalJumpPenaltyFactor = 2;    // the best path must be so much likelier than the frame's best pose
  float legUncrossingScoreThreshold = 2;  // and crossed legs than plain ones; 0 or below switches either off
  bool disableCrossedLegsHysteresisWhenLegRaised = false;  // crossed legs need no such lead when one is raised
  bool usePoseSimilarityScore = false;                     // likeness to the last pose counts in a candidate's score

  // The depth samples that a pose has to explain.
  bool addExtremePointsToDepthMapPointSamples = false;    // the hand filter's tips
  int32_t addDownsampledDepthToDepthMapPointSamples = 4;  // above 0: a regular grid of the user's pixels
  bool depthMapPointSamplesAboveCOMOnly = false;          // of those, only the ones above the centre of mass

  // Without effect.
  bool addSegmentMidpointsToDepthMapPointSamples = false;
};
