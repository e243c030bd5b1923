#include "Research/NewFeatureExtraction/Pose/PoseSmoothing.h"

#include "Research/NewFeatureExtraction/Pose/JointOrientation.h"
#include "SensorUtilities/Geometry/Angles.h"
#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

// Where the lower part of a limb goes when it bends, in the torso's coordinates, if nothing better is known.
constexpr XnVector3D ArmBendDirection{0, 0, -1};
constexpr XnVector3D LegBendDirection{0, 0, 1};

void Blend(XnPoint3D& smoothed, const XnPoint3D& output, float weight) {
  smoothed = output + (smoothed - output) * weight;
}

void SmoothTorsoRotation(XnMatrix3X3& smoothed, const XnMatrix3X3& output, float weight) {
  const Quaternion turn = MatrixToQuaternion(Transpose(smoothed) * output);
  const float angle = 2 * ClampedAcos(turn.w);
  smoothed = smoothed * QuaternionToMatrix(QuaternionFromAxisAngle(Normalize3(turn.xyz), (1 - weight) * angle));
}

void SmoothTorso(SkeletonPose& smoothed, const SkeletonPose& output, float weight) {
  smoothed.torsoConfidence = output.torsoConfidence;
  if (smoothed.hasTorso) {
    Blend(smoothed.torso.origin, output.torso.origin, weight);
    SmoothTorsoRotation(smoothed.torso.orientation, output.torso.orientation, weight);
  } else if (output.hasTorso) {
    smoothed.torso = output.torso;
    smoothed.hasTorso = true;
  }
}

void SmoothHead(SkeletonPose& smoothed, const SkeletonPose& output, float weight) {
  smoothed.headConfidence = output.headConfidence;
  if (!output.hasHead) return;
  Blend(smoothed.head, output.head, smoothed.hasHead ? weight : 0);
  smoothed.hasHead = true;
}

// The joints of a straight limb do not tell its plane. It keeps the one it had, turned along with torso and limb.
XnVector3D CarriedNormal(const LimbOrientation& previous, const LimbOrientation& now) {
  const Frame3D motion = TransformFrameToLocal(now.torso, previous.torso);
  const Quaternion swing = RotationBetweenVectors(motion.DirectionToWorld(previous.upperAxis), now.upperAxis);
  const XnVector3D normal = QuaternionRotateVector(swing, motion.DirectionToWorld(previous.sideAxis));
  // Rounding errors add up for as long as the limb stays straight; within minutes they would shrink and tilt the
  // normal.
  return Normalize3(normal - now.upperAxis * Dot(normal, now.upperAxis));
}

// What a limb needs to know of the smoothed torso.
struct TorsoStep {
  bool present;
  Frame3D frame;
  Frame3D motion;  // since the last frame
};

void SmoothLimb(LimbPose& smoothed, LimbOrientation& orientation, const LimbPose& output, const TorsoStep& torso,
                const XnVector3D& bendDirection, float weight) {
  smoothed.middleConfidence = output.middleConfidence;
  smoothed.endConfidence = output.endConfidence;
  if (!smoothed.present && !output.present) {
    if (torso.present) smoothed.root = output.root;
    return;
  }

  for (const auto joint : {&LimbPose::root, &LimbPose::middle, &LimbPose::end}) {
    if (output.present)
      Blend(smoothed.*joint, output.*joint, smoothed.present ? weight : 0);
    else
      smoothed.*joint = torso.motion.ToWorld(smoothed.*joint);
  }

  LimbOrientation now = ComputeJointOrientation(torso.frame, smoothed);
  if (now.straight)
    now.sideAxis = smoothed.present ? CarriedNormal(orientation, now)
                                    : Cross(now.upperAxis, torso.frame.DirectionToWorld(bendDirection));
  orientation = now;
  smoothed.present = true;
}

}  // namespace

void SmoothOutputPose(PoseWithOrientations& smoothed, const SkeletonPose& output, float weight) {
  SkeletonPose& pose = smoothed.pose;
  const Frame3D torsoBefore = pose.torso;
  SmoothTorso(pose, output, weight);
  SmoothHead(pose, output, weight);

  const TorsoStep torso{pose.hasTorso, pose.torso, TransformFrameToLocal(pose.torso, torsoBefore)};
  for (const int side : BothSides) {
    SmoothLimb(pose.arms[side], smoothed.armFrames[side], output.arms[side], torso, ArmBendDirection, weight);
    SmoothLimb(pose.legs[side], smoothed.legFrames[side], output.legs[side], torso, LegBendDirection, weight);
  }
}
