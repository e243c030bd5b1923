#pragma once

#include "Research/NewFeatureExtraction/Model/PoseWithOrientations.h"

// A joint of a FixedSkeleton.
struct SkeletonJoint {
  XnVector3D offset{0, 0, 0};  // from its parent, in the parent's turned coordinates
  XnPoint3D position{0, 0, 0};
  XnMatrix3X3 orientation = IdentityMatrix3x3;  // in the world, not against the parent
  float confidence = 0;
};

// A tree of joints with the torso as its root. Positions follow from the torso's, from the joints' orientations and
// from the lengths of the bones.
class FixedSkeleton final : public SkeletonInterface {
public:
  // How the arms are held at rest; the legs are straight.
  enum class RestPose { ArmsOut, ArmsDown };

  SkeletonJoint& operator[](Joint::Index joint) { return m_joints[joint]; }
  const SkeletonJoint& operator[](Joint::Index joint) const { return m_joints[joint]; }

  // Upright and facing the camera, with the body's bones. Confidences stay.
  void ResetToRestPose(RestPose restPose, const BodyParameters& body, const XnPoint3D& torsoPosition);
  // Takes the body's bones; positions stay until they are updated.
  void SetBoneLengths(const BodyParameters& body);
  // Makes the bones as long as the source's. A limb that the source is not sure of has the body's lengths.
  void FitBoneLengths(const PoseWithOrientations& source, const BodyParameters& body);
  void UpdateWorldPositions();
  void ClearConfidences();

  XnSkeletonJointPosition GetHead() const override { return Position(Joint::Head); }
  XnSkeletonJointPosition GetNeck() const override { return Position(Joint::Neck); }
  XnSkeletonJointPosition GetTorso() const override { return Position(Joint::Torso); }
  XnSkeletonJointPosition GetShoulder(int side) const override { return Position(Joint::Shoulder(side)); }
  XnSkeletonJointPosition GetElbow(int side) const override { return Position(Joint::Elbow(side)); }
  XnSkeletonJointPosition GetHand(int side) const override { return Position(Joint::Hand(side)); }
  XnSkeletonJointPosition GetHip(int side) const override { return Position(Joint::Hip(side)); }
  XnSkeletonJointPosition GetKnee(int side) const override { return Position(Joint::Knee(side)); }
  XnSkeletonJointPosition GetFoot(int side) const override { return Position(Joint::Foot(side)); }

  XnSkeletonJointOrientation GetHeadOrientation() const override { return Orientation(Joint::Head, Joint::Head); }
  XnSkeletonJointOrientation GetNeckOrientation() const override { return Orientation(Joint::Neck, Joint::Neck); }
  XnSkeletonJointOrientation GetTorsoOrientation() const override { return Orientation(Joint::Torso, Joint::Torso); }
  XnSkeletonJointOrientation GetUpperArmOrientation(int side) const override {
    return Orientation(Joint::Shoulder(side), Joint::Elbow(side));
  }
  XnSkeletonJointOrientation GetForearmOrientation(int side) const override {
    return Orientation(Joint::Elbow(side), Joint::Hand(side));
  }
  XnSkeletonJointOrientation GetThighOrientation(int side) const override {
    return Orientation(Joint::Hip(side), Joint::Knee(side));
  }
  XnSkeletonJointOrientation GetShinOrientation(int side) const override {
    return Orientation(Joint::Knee(side), Joint::Foot(side));
  }

private:
  struct BoneLengths;
  void SetBones(const BoneLengths& lengths);

  XnSkeletonJointPosition Position(Joint::Index joint) const {
    return {m_joints[joint].position, m_joints[joint].confidence};
  }
  // A bone's orientation is kept where it starts; it is as sure as where it ends.
  XnSkeletonJointOrientation Orientation(Joint::Index start, Joint::Index end) const {
    return {m_joints[start].orientation, m_joints[end].confidence};
  }

  PerJoint<SkeletonJoint> m_joints;
};
