/*
 * Builds complete T poses from a torso position and rotation, alters single limbs and compares
 * points and rotations within a tolerance. Tests start from a T pose, then bend or lose limbs.
 */
#pragma once

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Model/SkeletonPose.h"
#include "SensorUtilities/Geometry/Angles.h"
#include "SensorUtilities/Geometry/Quaternion.h"

// Made-up poses of the default body, for the tests of this folder.
namespace TestPoses {

inline XnMatrix3X3 Yaw(float degrees) {
  return RotationAboutAxis({0, 1, 0}, ToRadians(degrees));
}

// The directions are in the torso's coordinates.
inline void Bend(const Frame3D& torso, LimbPose& limb, const XnVector3D& upper, const XnVector3D& lower) {
  // The end hangs from the new middle, so this order matters. The fixed-point twins are not
  // renewed here.
  limb.middle = limb.root + torso.DirectionToWorld(upper);
  limb.end = limb.middle + torso.DirectionToWorld(lower);
}

// Straight limbs, the arms out to the sides, and full confidence.
inline SkeletonPose TPose(const XnPoint3D& origin = {100, 50, 2500}, const XnMatrix3X3& turn = IdentityMatrix3x3) {
  const BodyParameters body;
  SkeletonPose pose;
  pose.hasTorso = pose.hasHead = true;
  pose.torsoConfidence = pose.headConfidence = 1;
  pose.torso = {origin, turn};
  // Head, shoulders and hips follow from the torso, and the roots must be in place before the
  // limbs are bent from them.
  pose.head = HeadAboveTorso(pose.torso, body);
  pose.PlaceShouldersAndHips(body);
  for (const int side : BothSides) {
    // The left side lies towards negative X.
    const float outwards = side == LeftSide ? -1 : 1;
    Bend(pose.torso, pose.arms[side], {outwards * body.upperArmLength, 0, 0}, {outwards * body.lowerArmLength, 0, 0});
    Bend(pose.torso, pose.legs[side], {0, -body.upperLegLength, 0}, {0, -body.lowerLegLength, 0});
    for (LimbPose* limb : {&pose.arms[side], &pose.legs[side]}) {
      limb->present = true;
      limb->middleConfidence = limb->endConfidence = 1;
    }
  }
  // Comes last, so that the twins match the finished joints.
  pose.UpdateFixedPoint();
  return pose;
}

inline void Lose(LimbPose& limb) {
  // Fields not named go back to their defaults, which clears presence and confidences. The root
  // stays, as it belongs to the torso and is still known when the limb is not.
  limb = {.root = limb.root, .rootFP = limb.rootFP, .middleFP = {}, .endFP = {}};
}

inline testing::AssertionResult IsNear(const XnPoint3D& a, const XnPoint3D& b, float tolerance = 0.1f) {
  if (Distance3(a, b) <= tolerance) return testing::AssertionSuccess();
  return testing::AssertionFailure() << "(" << a << ") is not (" << b << ")";
}

inline testing::AssertionResult IsNear(const XnMatrix3X3& a, const XnMatrix3X3& b) {
  // Compares the axes, which are the columns; 0.002 between unit vectors is about a tenth of a
  // degree.
  for (int axis = 0; axis < 3; ++axis)
    if (auto result = IsNear(GetColumn(a, axis), GetColumn(b, axis), 0.002f); !result)
      return result << " in axis " << axis;
  return testing::AssertionSuccess();
}

}  // namespace TestPoses
