#pragma once

#include <XnTypes.h>

#include "Research/NewFeatureExtraction/Model/Joint.h"

// A skeleton as an application reads it: positions in millimetres and orientations, each with a confidence. All
// orientations are the identity for somebody who faces the camera with straight limbs and his arms out to the sides.
class SkeletonInterface {
public:
  virtual XnSkeletonJointPosition GetHead() const = 0;
  virtual XnSkeletonJointPosition GetNeck() const = 0;
  virtual XnSkeletonJointPosition GetTorso() const = 0;
  virtual XnSkeletonJointPosition GetShoulder(int side) const = 0;
  virtual XnSkeletonJointPosition GetElbow(int side) const = 0;
  virtual XnSkeletonJointPosition GetHand(int side) const = 0;
  virtual XnSkeletonJointPosition GetHip(int side) const = 0;
  virtual XnSkeletonJointPosition GetKnee(int side) const = 0;
  virtual XnSkeletonJointPosition GetFoot(int side) const = 0;

  virtual XnSkeletonJointOrientation GetHeadOrientation() const = 0;
  virtual XnSkeletonJointOrientation GetNeckOrientation() const = 0;
  virtual XnSkeletonJointOrientation GetTorsoOrientation() const = 0;
  virtual XnSkeletonJointOrientation GetUpperArmOrientation(int side) const = 0;
  virtual XnSkeletonJointOrientation GetForearmOrientation(int side) const = 0;
  virtual XnSkeletonJointOrientation GetThighOrientation(int side) const = 0;
  virtual XnSkeletonJointOrientation GetShinOrientation(int side) const = 0;

  // All of the above by the name of a joint. A joint's orientation is that of the segment which starts there; hands and
  // feet have none.
  XnSkeletonJointPosition GetPosition(Joint::Index joint) const;
  XnSkeletonJointOrientation GetOrientation(Joint::Index joint) const;

protected:
  ~SkeletonInterface() = default;
};
