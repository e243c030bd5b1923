#pragma once

#include "Research/NewFeatureExtraction/Settings/AngleThreshold.h"

// Section "LegTracker": how legs are followed from frame to frame. Lengths are millimetres; a knee's angle is 0 when
// the leg is straight.
struct LegTrackerSettings {
  float maxHipOffsetRW = 50;                          // how far a tracked hip may lie from the torso's
  float trackingDistanceRW = 200;                     // how far from the last leg pixels are taken
  float minKneeAngleForKneeTrackingDeg = 45;          // the knee of a straighter leg is not tracked
  float kneeValidationRadiusRW = 200;                 // of the ring whose pixels confirm a knee
  float kneeValidationLineOffset = -30;               // of that ring's center, along the knee's normal
  float kneeFullyExtendedAngleThresholdDeg = 30;      // below this the leg is straight
  float kneeFullyFlexedAngleThresholdDeg = 150;       // above this it is folded
  float kneeStateHysteresisDeg = 5;                   // of both angles above
  float footTrackingBinSize = 30;                     // of the histogram in which the foot is looked for
  float footTrackingHistogramMinAreaRW = 5000;        // square millimetres that make a foot
  float footTrackingOffsetFromApproximateFoot = 150;  // how far back from the leg's end its pixels reach
  float kneeTrackingBinSize = 32;                     // of the histogram in which the knee is looked for
  float kneeTrackingHistogramMinAreaRW = 2000;        // square millimetres that make a knee
  float kneeTrackingOffsetFromApproximateKnee = 50;   // how far back from the expected knee its pixels reach
  float minReliableFitSegmentLengthFraction = 0.4f;   // a line fitted to less of a limb is not trusted
  bool allowLostLegs = true;                          // a leg that was not found is looked for a while longer
  bool useStrictOcclusionCheck = true;                // of a foot that the last pose did not take
  bool useSideConfidence = true;                      // keep count of how surely each leg is on its own side

  // Without effect.
  float maxKneeSilhouetteDeviationRW = 100;
  bool useTrackedFoot = true;
  bool useTrackedKnee = true;

  // These compute cosines: a stage asks once.
  AngleThreshold KneeExtended() const { return {kneeFullyExtendedAngleThresholdDeg, kneeStateHysteresisDeg}; }
  AngleThreshold KneeFlexed() const { return {kneeFullyFlexedAngleThresholdDeg, kneeStateHysteresisDeg}; }
  float KneeTrackingCosine() const { return CosineOfDegrees(minKneeAngleForKneeTrackingDeg); }
};
