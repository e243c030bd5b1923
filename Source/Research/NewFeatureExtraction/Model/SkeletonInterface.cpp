/*
 * Maps a joint's index to the getter for that part, so that callers can loop over joints. Left and
 * right share a case, and the side taken from the index tells them apart.
 */
#include "Research/NewFeatureExtraction/Model/SkeletonInterface.h"

XnSkeletonJointPosition SkeletonInterface::GetPosition(Joint::Index joint) const {
  // Torso, neck and head also come out as left here, but their cases do not use it.
  const int side = Joint::SideOf(joint);
  switch (joint) {
    case Joint::Torso:
      return GetTorso();
    case Joint::Neck:
      return GetNeck();
    case Joint::Head:
      return GetHead();
    case Joint::LeftShoulder:
    case Joint::RightShoulder:
      return GetShoulder(side);
    case Joint::LeftElbow:
    case Joint::RightElbow:
      return GetElbow(side);
    case Joint::LeftHand:
    case Joint::RightHand:
      return GetHand(side);
    case Joint::LeftHip:
    case Joint::RightHip:
      return GetHip(side);
    case Joint::LeftKnee:
    case Joint::RightKnee:
      return GetKnee(side);
    case Joint::LeftFoot:
    case Joint::RightFoot:
      return GetFoot(side);
    // Count and values that are no joint get confidence 0.
    default:
      return {};
  }
}

// A joint names the segment that starts there: the shoulder gives the upper arm, the elbow the
// forearm. Hands and feet end in the default, with a zero matrix and confidence 0.
XnSkeletonJointOrientation SkeletonInterface::GetOrientation(Joint::Index joint) const {
  const int side = Joint::SideOf(joint);
  switch (joint) {
    case Joint::Torso:
      return GetTorsoOrientation();
    case Joint::Neck:
      return GetNeckOrientation();
    case Joint::Head:
      return GetHeadOrientation();
    case Joint::LeftShoulder:
    case Joint::RightShoulder:
      return GetUpperArmOrientation(side);
    case Joint::LeftElbow:
    case Joint::RightElbow:
      return GetForearmOrientation(side);
    case Joint::LeftHip:
    case Joint::RightHip:
      return GetThighOrientation(side);
    case Joint::LeftKnee:
    case Joint::RightKnee:
      return GetShinOrientation(side);
    default:
      return {};
  }
}
