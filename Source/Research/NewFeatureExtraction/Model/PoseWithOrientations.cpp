/*
 * Answers the questions of SkeletonInterface from a stored pose and the limb axes beside it.
 * Positions are read straight from the pose and are zero with confidence 0 where the part is
 * absent. Limb orientations are built from a segment's axis and the normal of the plane in which
 * the limb bends, then turned so that the rest pose gives the identity. Whoever fills the pose
 * must also fill armFrames and legFrames, since nothing here computes them.
 */
#include "Research/NewFeatureExtraction/Model/PoseWithOrientations.h"

#include <algorithm>

#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

// What turns the frame of a limb's segment into the identity when the limb is stretched out as in the rest pose.
constexpr PerSide<XnMatrix3X3> ArmAtRest = {{{{-1, 0, 0, 0, 0, -1, 0, -1, 0}}, {{1, 0, 0, 0, 0, -1, 0, 1, 0}}}};
// The rows are the columns of the segment's frame at rest, so the product is the identity. For a
// leg they are: axis down, across to the back, where the shin bends, and side axis to the left.
constexpr XnMatrix3X3 LegAtRest = {{0, -1, 0, 0, 0, 1, -1, 0, 0}};

XnSkeletonJointPosition PositionIf(bool present, const XnPoint3D& position, float confidence) {
  return present ? XnSkeletonJointPosition{position, confidence} : XnSkeletonJointPosition{};
}

// Needs a side axis that is neither zero nor parallel to the axis, or there is no direction across
// to normalize. The third column is computed anew, so the frame is orthogonal even if the side
// axis is a little off.
XnMatrix3X3 SegmentOrientation(const XnVector3D& axis, const XnVector3D& sideAxis, const XnMatrix3X3& atRest) {
  const XnVector3D across = Normalize3(Cross(sideAxis, axis));
  return FromColumns(axis, across, Cross(axis, across)) * atRest;
}

// Takes the middle joint's confidence, as that joint ends the upper segment. For an absent limb
// the matrix is all zeros, not the identity, so read the confidence first.
XnSkeletonJointOrientation UpperOrientation(const LimbPose& limb, const LimbOrientation& axes,
                                            const XnMatrix3X3& atRest) {
  if (!limb.present) return {};
  return {SegmentOrientation(axes.upperAxis, axes.sideAxis, atRest), limb.middleConfidence};
}

// Shares the side axis with the upper segment, so the two orientations differ by a turn about that
// axis, and are equal when the limb is straight.
XnSkeletonJointOrientation LowerOrientation(const LimbPose& limb, const LimbOrientation& axes,
                                            const XnMatrix3X3& atRest) {
  if (!limb.present) return {};
  return {SegmentOrientation(axes.lowerAxis, axes.sideAxis, atRest), limb.endConfidence};
}

}  // namespace

XnSkeletonJointPosition PoseWithOrientations::GetHead() const {
  return PositionIf(pose.hasHead, pose.head, pose.headConfidence);
}

// The same place as GetShoulderCenter, but it depends on the head being there, while the
// confidence is the torso's.
XnSkeletonJointPosition PoseWithOrientations::GetNeck() const {
  return PositionIf(pose.hasHead, Midpoint(pose.arms[LeftSide].root, pose.arms[RightSide].root), pose.torsoConfidence);
}

XnSkeletonJointPosition PoseWithOrientations::GetTorso() const {
  return PositionIf(pose.hasTorso, pose.torso.origin, pose.torsoConfidence);
}

// Depends on the torso and not on the arm: a root is placed with the torso, also when the limb is
// absent.
XnSkeletonJointPosition PoseWithOrientations::GetShoulder(int side) const {
  return PositionIf(pose.hasTorso, pose.arms[side].root, pose.torsoConfidence);
}

XnSkeletonJointPosition PoseWithOrientations::GetElbow(int side) const {
  return PositionIf(pose.arms[side].present, pose.arms[side].middle, pose.arms[side].middleConfidence);
}

XnSkeletonJointPosition PoseWithOrientations::GetHand(int side) const {
  return PositionIf(pose.arms[side].present, pose.arms[side].end, pose.arms[side].endConfidence);
}

XnSkeletonJointPosition PoseWithOrientations::GetHip(int side) const {
  return PositionIf(pose.hasTorso, pose.legs[side].root, pose.torsoConfidence);
}

XnSkeletonJointPosition PoseWithOrientations::GetKnee(int side) const {
  return PositionIf(pose.legs[side].present, pose.legs[side].middle, pose.legs[side].middleConfidence);
}

XnSkeletonJointPosition PoseWithOrientations::GetFoot(int side) const {
  return PositionIf(pose.legs[side].present, pose.legs[side].end, pose.legs[side].endConfidence);
}

XnSkeletonJointPosition PoseWithOrientations::GetHipCenter() const {
  return PositionIf(pose.hasTorso, Midpoint(pose.legs[LeftSide].root, pose.legs[RightSide].root), pose.torsoConfidence);
}

XnSkeletonJointPosition PoseWithOrientations::GetShoulderCenter() const {
  return PositionIf(pose.hasTorso, Midpoint(pose.arms[LeftSide].root, pose.arms[RightSide].root), pose.torsoConfidence);
}

// The torso's, tilted from the neck towards the head.
XnSkeletonJointOrientation PoseWithOrientations::GetHeadOrientation() const {
  if (!pose.hasHead) return {IdentityMatrix3x3, 0};
  const XnSkeletonJointPosition neck = GetNeck();
  const XnMatrix3X3& torso = pose.torso.orientation;
  // Turns the torso's up axis onto the line from neck to head. The tilt is in world coordinates
  // and so multiplies from the left; a head straight above the neck leaves the torso's orientation
  // as it is.
  const Quaternion tilt = RotationBetweenVectors(GetColumn(torso, 1), Normalize3(pose.head - neck.position));
  return {QuaternionToMatrix(tilt) * torso, std::min(pose.headConfidence, neck.fConfidence)};
}

XnSkeletonJointOrientation PoseWithOrientations::GetTorsoOrientation() const {
  if (!pose.hasTorso) return {IdentityMatrix3x3, 0};
  return {pose.torso.orientation, pose.torsoConfidence};
}

XnSkeletonJointOrientation PoseWithOrientations::GetUpperArmOrientation(int side) const {
  return UpperOrientation(pose.arms[side], armFrames[side], ArmAtRest[side]);
}

XnSkeletonJointOrientation PoseWithOrientations::GetForearmOrientation(int side) const {
  return LowerOrientation(pose.arms[side], armFrames[side], ArmAtRest[side]);
}

XnSkeletonJointOrientation PoseWithOrientations::GetThighOrientation(int side) const {
  return UpperOrientation(pose.legs[side], legFrames[side], LegAtRest);
}

XnSkeletonJointOrientation PoseWithOrientations::GetShinOrientation(int side) const {
  return LowerOrientation(pose.legs[side], legFrames[side], LegAtRest);
}
