#pragma once

// Of section "FeatureExtractor": what becomes of the chosen pose before an application reads it. The node's properties
// and its smoothing request change these while users are tracked, so stages get them with every call and keep no copy.
struct OutputSettings {
  bool UseFixedLengthSkeleton = false;    // limbs keep their calibrated lengths
  bool UseSkeletonPostProcessing = true;  // limbs that are not seen hang down
  bool UseLinearPrediction = false;       // joints are moved ahead along their recent path

  // These two have no key.
  float smoothingFactor = 0.5f;  // 0 to 1: the share of the last frame in the smoothed skeleton
  bool smoothingEnabled = true;
};
