#pragma once

#include <cstdint>

#include "Research/NewFeatureExtraction/Settings/AngleThreshold.h"

// Section "ArmTracker": how arms are followed from frame to frame. Lengths are millimetres; an elbow's angle is 0 when
// the arm is straight.
struct ArmTrackerSettings {
  float elbowFullyExtendedAngleThresholdDeg = 30;     // below this the arm is straight
  float elbowFullyFlexedAngleThresholdDeg = 150;      // above this it is folded
  float elbowStateHysteresisDeg = 5;                  // of both angles above
  float minElbowAngleForElbowTrackingDeg = 45;        // the elbow of a straighter arm is not tracked
  bool elbowTrackingClampPosition = false;            // keep the tracked elbow at a likely distance from the shoulder
  bool fixedLengths = false;                          // a clamped elbow is at exactly the upper arm's length
  bool allowLostArms = true;                          // an arm that was not found is looked for a while longer
  float elbowConstraintTorsoDistanceThreshold = 125;  // only an elbow further from the torso constrains its fit
  float elbowConstraintTorsoDistanceHysteresis = 25;  // of the distance above
  float maxElbowSilhouetteDeviationRW = 100;          // how far an elbow may lie outside the silhouette
  float lowerArmFacingSensorAngleThresholdDeg = 50;   // within this angle a lower arm points at the camera
  float lowerArmFacingSensorAngleHysteresisDeg = 10;  // of the angle above
  float approximateHandMinAreaRW = 5000;              // square millimetres that make a hand
  float approximateHandBinSize = 10;                  // of the histogram in which a hand is looked for
  bool useTrackedHand = true;                         // the tracked hand goes into the arm
  bool useTrackedElbow = false;                       // the tracked elbow goes into the arm too
  int32_t handTrackingMethod = 1;                     // 1: the weighted mean first; else only mean shift
  int32_t handTrackingMaxIterations = 1;              // steps of the mean shift

  // Without effect.
  float torsoTouchingDistanceThreshold = 175;
  float torsoTouchingDistanceHysteresis = 25;
  float wristLocationOffset = 50;
  float wristLocationParamRadius = 50;

  // These compute cosines: a stage asks once.
  AngleThreshold ElbowExtended() const { return {elbowFullyExtendedAngleThresholdDeg, elbowStateHysteresisDeg}; }
  AngleThreshold ElbowFlexed() const { return {elbowFullyFlexedAngleThresholdDeg, elbowStateHysteresisDeg}; }
  AngleThreshold FacingSensor() const {
    return {lowerArmFacingSensorAngleThresholdDeg, lowerArmFacingSensorAngleHysteresisDeg};
  }
  float ElbowTrackingCosine() const { return CosineOfDegrees(minElbowAngleForElbowTrackingDeg); }
};
