#pragma once

#include "Research/NewFeatureExtraction/Model/BodyParameters.h"
#include "Research/NewFeatureExtraction/Model/Joint.h"
#include "SensorUtilities/Geometry/Frame3D.h"

// An arm or a leg of a pose. Its root belongs to the torso: it is there also when the limb is not.
struct LimbPose {
  bool present = false;
  XnPoint3D root{0, 0, 0};    // shoulder or hip
  XnPoint3D middle{0, 0, 0};  // elbow or knee
  XnPoint3D end{0, 0, 0};     // hand or foot
  Vector3DFP rootFP, middleFP, endFP;
  float middleConfidence = 0;
  float endConfidence = 0;
};

// Where a body's parts are at one moment, in millimetres. What ends in FP is the same in whole millimetres, for the
// stages that compute in integers.
struct SkeletonPose {
  bool hasTorso = false;
  Frame3D torso;  // x towards the right side, y up, z towards the back
  Frame3DFP torsoFP;
  float torsoConfidence = 0;
  PerSide<XnPoint3D> hipCorners{};  // where the torso has its hips; a leg may start beside them
  PerSide<Vector3DFP> hipCornersFP{};

  bool hasHead = false;
  XnPoint3D head{0, 0, 0};  // its center
  Vector3DFP headFP;
  float headConfidence = 0;

  PerSide<LimbPose> arms;
  PerSide<LimbPose> legs;

  // Puts shoulders, hips and hip corners where the torso's frame has them; their twins stay as they are.
  void PlaceShouldersAndHips(const BodyParameters& body);
  // Computes every twin from its float, rounded.
  void UpdateFixedPoint();

  void ClearPresence();
  void ClearConfidences();
};

// Where the head's center belongs above this torso.
XnPoint3D HeadAboveTorso(const Frame3D& torso, const BodyParameters& body);
// What the camera would see of that head: the place of a HeadCandidate.
XnPoint3D HeadSurfaceAboveTorso(const Frame3D& torso, const BodyParameters& body);
