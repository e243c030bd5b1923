#pragma once

#include "Research/NewFeatureExtraction/Model/SkeletonInterface.h"
#include "Research/NewFeatureExtraction/Model/SkeletonPose.h"

// How a limb lies and in which plane it bends; unit vectors.
struct LimbOrientation {
  Frame3D torso;                  // against which it was measured
  XnVector3D upperAxis{0, 0, 0};  // from the root to the middle joint
  XnVector3D lowerAxis{0, 0, 0};  // from there to the end
  XnVector3D sideAxis{0, 0, 0};   // the plane's normal: upper x lower
  bool straight = false;          // or folded: the two axes do not tell the plane
};

// A pose read as a skeleton. Parts that the pose lacks have confidence 0.
struct PoseWithOrientations final : SkeletonInterface {
  SkeletonPose pose;
  PerSide<LimbOrientation> armFrames;
  PerSide<LimbOrientation> legFrames;

  XnSkeletonJointPosition GetHead() const override;
  XnSkeletonJointPosition GetNeck() const override;
  XnSkeletonJointPosition GetTorso() const override;
  XnSkeletonJointPosition GetShoulder(int side) const override;
  XnSkeletonJointPosition GetElbow(int side) const override;
  XnSkeletonJointPosition GetHand(int side) const override;
  XnSkeletonJointPosition GetHip(int side) const override;
  XnSkeletonJointPosition GetKnee(int side) const override;
  XnSkeletonJointPosition GetFoot(int side) const override;
  XnSkeletonJointPosition GetHipCenter() const;
  XnSkeletonJointPosition GetShoulderCenter() const;

  XnSkeletonJointOrientation GetHeadOrientation() const override;
  XnSkeletonJointOrientation GetNeckOrientation() const override { return GetHeadOrientation(); }
  XnSkeletonJointOrientation GetTorsoOrientation() const override;
  XnSkeletonJointOrientation GetUpperArmOrientation(int side) const override;
  XnSkeletonJointOrientation GetForearmOrientation(int side) const override;
  XnSkeletonJointOrientation GetThighOrientation(int side) const override;
  XnSkeletonJointOrientation GetShinOrientation(int side) const override;
};
