#pragma once

#include <cstdint>

// Of section "FeatureExtractor": keys that existing files hold, and that no stage reads.
struct IneffectiveSettings {
  bool transformTrackedCandidatesToNewTorsoFrame = true;
  bool reallyTrackArms = true;
  bool reallyTrackLegs = true;
  float handCandidateTrackingDistanceThresholdRW = 200;
  float footCandidateTrackingDistanceThresholdRW = 200;
  bool useOptimizedPose = false;
  bool keepInvalidTrackedHead = false;
  bool keepInvalidTrackedHand = true;
  bool keepInvalidTrackedFoot = false;
  bool computeSampledTorsoCandidates = false;
  int32_t QQQQVGAEdgeThreshold = 100;
  int32_t QQQVGAEdgeThreshold = 100;
  int32_t QQVGAEdgeThreshold = 80;
  int32_t QVGAEdgeThreshold = 50;
  int32_t VGAEdgeThreshold = 50;
  int32_t SXGAEdgeThreshold = 50;
  bool allowMissingLimbsAsLastResortOnly = true;
  bool addICPRotationTestSamples = false;
  bool addICPIntermediateTorsoSamples = false;
  bool staggeredICP = true;  // the choice of the head decides in every frame
  int32_t distanceTransformMethod = 3;
};
