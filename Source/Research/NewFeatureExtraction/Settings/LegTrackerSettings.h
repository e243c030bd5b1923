#pragma once

#include "Research/NewFeatureExtraction/Settings/AngleThreshold.h"

// Section "LegTracker". Lengths are millimetres; a knee's angle is 0 when the leg is straight.
struct LegTrackerSettings {
  float maxHipOffsetRW = 50;                          // how far a thigh may pass its hip
  float trackingDistanceRW = 200;                     // how far from the last leg pixels are taken
  float minKneeAngleForKneeTrackingDeg = 45;          // the knee of a straighter leg is not tracked
  float kneeValidationRadiusRW = 200;                 // of the pixels that confirm a knee
  float kneeValidationLineOffset = -30;               // of the line that they must not pass
  float kneeFullyExtendedAngleThresholdDeg = 30;      // below this the leg is straight
  float kneeFullyFlexedAngleThresholdDeg = 150;       // above this it is folded
  float kneeStateHysteresisDeg = 5;                   // of both
  float footTrackingBinSize = 30;                     // of the histogram in which the foot is looked for
  float footTrackingHistogramMinAreaRW = 5000;        // square millimetres that make a foot
  float footTrackingOffsetFromApproximateFoot = 150;  // how far back from the leg's end its pixels reach
  float kneeTrackingBinSize = 32;                     // the same three for the knee
  float kneeTrackingHistogramMinAreaRW = 2000;
  float kneeTrackingOffsetFromApproximateKnee = 50;
  float minReliableFitSegmentLengthFraction = 0.4f;  // a line fitted to less of a limb is not trusted
  bool allowLostLegs = true;                         // the tracker may give a leg up
  float maxKneeSilhouetteDeviationRW = 100;          // how far a knee may lie outside the silhouette
  bool useTrackedFoot = true;                        // the tracked foot goes into the leg
  bool useTrackedKnee = true;                        // the tracked knee too
  bool useStrictOcclusionCheck = true;               // of a tracked foot or knee
  bool useSideConfidence = true;                     // keep count of how surely each leg is on its own side

  // These compute cosines: a stage asks once.
  AngleThreshold KneeExtended() const { return {kneeFullyExtendedAngleThresholdDeg, kneeStateHysteresisDeg}; }
  AngleThreshold KneeFlexed() const { return {kneeFullyFlexedAngleThresholdDeg, kneeStateHysteresisDeg}; }
  float KneeTrackingCosine() const { return CosineOfDegrees(minKneeAngleForKneeTrackingDeg); }
};
