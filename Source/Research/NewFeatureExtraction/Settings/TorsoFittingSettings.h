#pragma once

#include <cstdint>

#include "Research/NewFeatureExtraction/Settings/AngleThreshold.h"

// Section "TorsoFitting": the fit of the torso model to the depth by iterated closest points.
struct TorsoFittingSettings {
  // The depth samples.
  int32_t DepthMapSampleDownscale = 2;     // the grid step of the first step's samples
  int32_t DepthMapSampleDownscale2 = 1;    // the grid step of the second step's samples
  bool UseTorsoMaskForFitting = true;      // take them only from the fitting mask
  bool RemoveNarrowPixelsFromMask = true;  // the mask starts as the torso detector's, not as all the user's pixels
  bool RemoveHeadFromMask = true;          // clear a sphere round the head
  bool AddHeadToMask = false;              // set that sphere
  bool RemoveShouldersFromMask = false;    // clear a sphere round each shoulder
  bool RemoveStomachFromMask = false;      // clear what is further from the head than the shoulders are
  bool RemoveLegsFromMask = true;          // clear what lies below the torso

  // A run ends after so many iterations, or when one of them turns and moves the torso no more than this.
  int32_t MaxICPIterations = 16;
  float ICPStopAngleThresholdDeg = 0.5f;
  float ICPStopDisplacementThreshold = 1;  // mm

  // Correspondences.
  float OutlierOutsideDistanceThreshold = 100;  // mm outside the model; also the margin of its implicit surface
  float OutlierInsideDistanceThreshold = 0;     // mm inside the model
  bool AddPointCorrespondenceFromCloserModelPoints = false;            // of points in front of the visible surface
  bool AddPointCorrespondenceFromModelPointsOutsideSilhouette = true;  // of points beside the user
  bool UseDepthMapNormalsForPointsInside = true;                       // samples inside the model go by their normal
  bool approximateNormalValidationForPointsInside = false;  // without normals: drop those whose cell faces away
  bool UseRayIntersectionForPointsInside = true;            // samples inside the model meet its surface along a ray
  bool applyRayIntersectionThreshold = true;                // drop those deeper than half the model
  int32_t TorsoModelPointSamplesNumVerticalDivisions = 10;  // the model's own points, along the torso
  int32_t TorsoModelPointSamplesNumAngleDivisions = 10;     // the model's own points, round the torso

  // Constraints.
  bool UseElbowConstraints = true;                     // the shoulders stay within reach of tracked elbows
  bool ElbowConstraintFixedLength = false;             // that reach is exactly the upper arm's length
  bool UseHeadConstraint = true;                       // the neck stays within reach of the head
  bool ConstrainTorsoToContainApproximateCOM = false;  // the detector's position stays inside the model

  // Without effect.
  bool UseRandomSampling = false;
  int32_t NumRandomSamples = 200;
  bool RemoveNarrowPixelsFromMask2 = false;
  bool RemoveHeadFromMask2 = true;
  bool AddHeadToMask2 = false;
  bool RemoveShouldersFromMask2 = false;
  bool RemoveStomachFromMask2 = true;
  bool RemoveLegsFromMask2 = true;
  bool UsePointCorrespondenceWeights = false;
  float PointCorrespondenceMinWeight = 0.3f;
  float ElbowConstraintWeight = 100;
  float HeadConstraintWeight = 100;
  bool ConstrainRotationToYAxis1 = true;
  bool ConstrainRotationToYAxis2 = false;
  bool ConstrainRotationToBend = true;

  float StopAngleCosine() const { return CosineOfDegrees(ICPStopAngleThresholdDeg); }
  float StopDisplacementSquared() const { return ICPStopDisplacementThreshold * ICPStopDisplacementThreshold; }
};
