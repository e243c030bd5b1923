/*
 * Turns the detector's joints into a complete pose and decides whether its torso can be measured
 * in the picture. The torso's frame is derived from the shoulders and hips alone. The later check
 * combines the direction of that frame with the pixels of the same four corners, of the elbows and
 * of the hands.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/LearnedSkeleton.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/LearnedSearch/UserView.h"

namespace {

// Allows a turn of about 37 degrees.
constexpr double MinFacingCosine = 0.8;  // between the torso's back and the camera's axis

// How far beside the torso's box in the picture an elbow and a hand must be.
constexpr float ElbowClearanceMm = 30;
constexpr float HandClearanceMm = 60;

// Each confidence looks at the detector's own values for two neighbouring joints and is not handed
// down the limb. A doubtful root with a sure middle and end gives 0 for the middle but 1 for the
// end.
LimbPose BuildLimb(const LbsJoint& root, const LbsJoint& middle, const LbsJoint& end) {
  LimbPose limb;
  limb.present = true;
  limb.root = root.position;
  limb.middle = middle.position;
  limb.end = end.position;
  limb.middleConfidence = root.confidence > 0 && middle.confidence > 0 ? 1 : 0;
  limb.endConfidence = middle.confidence > 0 && end.confidence > 0 ? 1 : 0;
  return limb;
}

Frame3D ComputeTorsoFrameFromJoints(const SkeletonPose& pose) {
  const auto& [leftArm, rightArm] = pose.arms;
  const auto& [leftLeg, rightLeg] = pose.legs;
  const XnPoint3D top = Midpoint(leftArm.root, rightArm.root);
  const XnPoint3D bottom = Midpoint(leftLeg.root, rightLeg.root);
  // The two diagonals of the torso add up to twice top - bottom, so their cross product is square
  // to up as well and the axes need no further correction. If the diagonals are parallel, there is
  // no such direction.
  const XnVector3D back = Normalize3(Cross(rightArm.root - leftLeg.root, leftArm.root - rightLeg.root));
  const XnVector3D up = Normalize3(top - bottom);
  return {Midpoint(top, bottom), FromColumns(Normalize3(Cross(up, back)), up, back)};
}

bool IsLbsTorsoFacing(const SkeletonInterface& skeleton) {
  // Column 2 is the unit vector towards the back, so its Z is the cosine of the turn. It is
  // negative for somebody who shows his back, who is therefore refused.
  return GetColumn(skeleton.GetTorsoOrientation().orientation, 2).Z >= MinFacingCosine;
}

Rect2D TorsoImageBox(const WorldPointConverter& converter, const SkeletonInterface& skeleton) {
  Rect2D box;
  for (const int side : BothSides) {
    for (const XnSkeletonJointPosition& corner : {skeleton.GetShoulder(side), skeleton.GetHip(side)}) {
      const Pixel pixel = NearestPixel(converter, corner.position);
      box.Add(pixel.x, pixel.y);
    }
  }
  return box;
}

bool AreLbsArmsClearOfTorso(const WorldPointConverter& converter, const SkeletonInterface& skeleton,
                            const Rect2D& torsoBox) {
  // One scale, that of the torso's depth, serves all joints. At 0.1 pixels per mm the elbows need
  // 3 pixels and the hands 6.
  const float pixelsPerMm = converter.PixelsPerMm(converter.ClampDepth(Truncate(skeleton.GetTorso().position.Z)));
  const auto isClear = [&](const XnSkeletonJointPosition& joint, float clearanceMm) {
    const Pixel pixel = NearestPixel(converter, joint.position);
    // Only the picture counts here: a hand behind the torso is refused like one before it.
    return !torsoBox.WidenedBy(Truncate(pixelsPerMm * clearanceMm)).Contains(pixel.x, pixel.y);
  };
  return std::ranges::all_of(BothSides, [&](int side) {
    return isClear(skeleton.GetElbow(side), ElbowClearanceMm) && isClear(skeleton.GetHand(side), HandClearanceMm);
  });
}

}  // namespace

SkeletonPose BuildLbsSkeleton(const PerJoint<LbsJoint>& joints) {
  SkeletonPose pose;
  pose.hasHead = true;
  pose.head = joints[Joint::Head].position;
  pose.headConfidence = joints[Joint::Head].confidence > 0 ? 1 : 0;
  for (const int side : BothSides) {
    pose.arms[side] = BuildLimb(joints[Joint::Shoulder(side)], joints[Joint::Elbow(side)], joints[Joint::Hand(side)]);
    pose.legs[side] = BuildLimb(joints[Joint::Hip(side)], joints[Joint::Knee(side)], joints[Joint::Foot(side)]);
    pose.hipCorners[side] = pose.legs[side].root;
  }
  pose.hasTorso = true;
  // Reads the roots of all four limbs, so it has to follow the loop.
  pose.torso = ComputeTorsoFrameFromJoints(pose);
  pose.torsoConfidence = 1;
  return pose;
}

bool CanMeasureTorso(const TrackerFrame& frame, const PoseWithOrientations& skeleton) {
  const WorldPointConverter& converter = *frame.levels[std::min<int>(frame.workLevel, QQVGA)].converter;
  const Rect2D torsoBox = TorsoImageBox(converter, skeleton);
  // Clipping leaves the box as it was only if no corner is outside the picture.
  const bool isInImage = torsoBox.ClippedTo(Rect2D::Whole(converter.Width(), converter.Height())) == torsoBox;
  return IsLbsTorsoFacing(skeleton) && isInImage && AreLbsArmsClearOfTorso(converter, skeleton, torsoBox);
}
