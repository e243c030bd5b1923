/*
 * Turns the three joints of a limb into unit directions for its two halves and a side axis at
 * right angles to both, and marks limbs whose bend is too slight to give that axis reliably.
 */
#include "Research/NewFeatureExtraction/Pose/JointOrientation.h"

namespace {

constexpr float MinBendSine = 0.5f;  // 30 degrees

}  // namespace

LimbOrientation ComputeJointOrientation(const Frame3D& torso, const LimbPose& limb) {
  const XnVector3D upper = Normalize3(limb.middle - limb.root);
  const XnVector3D lower = Normalize3(limb.end - limb.middle);
  const XnVector3D normal = Cross(upper, lower);
  // The cross product of unit vectors is as long as the sine of the bend, so a limb folded back by
  // more than 150 degrees counts as straight too.
  return {torso, upper, lower, Normalize3(normal), Length(normal) < MinBendSine};
}

void ComputeJointOrientations(PoseWithOrientations& skeleton) {
  const SkeletonPose& pose = skeleton.pose;
  for (const int side : BothSides) {
    if (pose.arms[side].present) skeleton.armFrames[side] = ComputeJointOrientation(pose.torso, pose.arms[side]);
    if (pose.legs[side].present) skeleton.legFrames[side] = ComputeJointOrientation(pose.torso, pose.legs[side]);
  }
}
