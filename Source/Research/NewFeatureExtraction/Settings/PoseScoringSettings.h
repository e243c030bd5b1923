#pragma once

// Section "PoseScoring": the standard deviations, in millimetres, of what makes a pose likely.
struct PoseScoringSettings {
  // The factor from a squared distance to the logarithm of its likelihood.
  static float Weight(float stdDev) { return -1 / (2 * stdDev * stdDev); }

  // How far joints usually move from one frame to the next.
  float torsoMovementStdDev = 30;
  float headMovementStdDev = 120;
  float handMovementStdDev = 150;
  float elbowMovementStdDev = 200;
  float footMovementStdDev = 300;
  float kneeMovementStdDev = 300;

  float handOverlapStdDev = 100;                // of two hands in one place; 0 or below: no penalty
  float depthSampleAvgDistanceStdDev = 50;      // from the depth samples to the pose
  float modelSampleAvgDistanceStdDev = 50;      // from the pose to the depth map
  bool useDilatedMapForImageLikelihood = true;  // the depth map of that comparison is the dilated one
  float poseTransitionMinProbability = 0;       // in spite of its name, the highest score of a change of pose
  bool poseTransitionIgnoreLegs = false;        // the legs' movement does not count
  bool imageLikelihoodIgnoreLegs = false;       // the legs' fit to the depth does not count

  // Without effect.
  float torsoFittingDistanceStdDev = 2000;
};
