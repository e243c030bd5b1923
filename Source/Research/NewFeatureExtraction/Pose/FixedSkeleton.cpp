/*
 * Keeps an offset, a world orientation and a position for each joint and derives the positions
 * from the other two. Bone lengths come from the body's parameters or are measured on another
 * skeleton; both ways end in SetBones, which writes them as offsets. A changed offset, orientation
 * or torso position reaches the other joints only through UpdateWorldPositions. ResetToRestPose
 * calls it itself, while SetBoneLengths and FitBoneLengths leave it to the caller.
 */
#include "Research/NewFeatureExtraction/Pose/FixedSkeleton.h"

#include "SensorUtilities/Geometry/Angles.h"
#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

// Every joint comes after its parent.
constexpr PerJoint<Joint::Index> Parents = {
    Joint::Torso, Joint::Torso,         Joint::Neck,        // torso, neck, head
    Joint::Torso, Joint::LeftShoulder,  Joint::LeftElbow,   // left arm
    Joint::Torso, Joint::LeftHip,       Joint::LeftKnee,    // left leg
    Joint::Torso, Joint::RightShoulder, Joint::RightElbow,  // right arm
    Joint::Torso, Joint::RightHip,      Joint::RightKnee,   // right leg
};

// The sign of x on a side.
float Outwards(int side) {
  return side == LeftSide ? -1 : 1;
}

float Distance(const XnSkeletonJointPosition& a, const XnSkeletonJointPosition& b) {
  return Distance3(a.position, b.position);
}

// Both joints count, because the middle one is an end of both bones: an unsure elbow spoils upper
// arm and forearm alike.
bool IsSure(const LimbPose& limb) {
  return limb.middleConfidence != 0 && limb.endConfidence != 0;
}

}  // namespace

// The lengths of all bones before they become offsets. Limbs have one length per side, equal when
// taken from the body, but free to differ once they are measured.
struct FixedSkeleton::BoneLengths {
  explicit BoneLengths(const BodyParameters& body)
      : shoulderWidth(body.shoulderWidth),
        hipWidth(body.hipWidth),
        halfTorso(body.torsoHeight / 2),
        neckToHead(body.headHeight / 2 + body.neckHeight),
        upperArm{body.upperArmLength, body.upperArmLength},
        forearm{body.lowerArmLength, body.lowerArmLength},
        thigh{body.upperLegLength, body.upperLegLength},
        shin{body.lowerLegLength, body.lowerLegLength} {}

  float shoulderWidth, hipWidth, halfTorso, neckToHead;
  PerSide<float> upperArm, forearm, thigh, shin;
};

void FixedSkeleton::ResetToRestPose(RestPose restPose, const BodyParameters& body, const XnPoint3D& torsoPosition) {
  SetBoneLengths(body);
  for (SkeletonJoint& joint : m_joints)
    joint.orientation = IdentityMatrix3x3;
  // Arm bones point outwards along x, so the two sides need quarter turns in opposite senses to
  // hang down. The elbow gets the same turn as the shoulder because orientations are in the world;
  // left at identity, the forearm would still stick out sideways.
  if (restPose == RestPose::ArmsDown)
    for (const int side : BothSides)
      m_joints[Joint::Shoulder(side)].orientation = m_joints[Joint::Elbow(side)].orientation =
          RotationAboutAxis({0, 0, 1}, -Outwards(side) * ToRadians(90));
  m_joints[Joint::Torso].position = torsoPosition;
  UpdateWorldPositions();
}

void FixedSkeleton::SetBoneLengths(const BodyParameters& body) {
  SetBones(BoneLengths(body));
}

void FixedSkeleton::FitBoneLengths(const PoseWithOrientations& source, const BodyParameters& body) {
  // Starting from the body's lengths leaves a usable value wherever a limb is skipped below.
  BoneLengths lengths(body);
  lengths.shoulderWidth = Distance(source.GetShoulder(LeftSide), source.GetShoulder(RightSide));
  lengths.hipWidth = Distance(source.GetHip(LeftSide), source.GetHip(RightSide));
  // This one distance also sets how far the hips lie below the torso joint.
  lengths.halfTorso = Distance(source.GetTorso(), source.GetNeck());
  lengths.neckToHead = Distance(source.GetNeck(), source.GetHead());
  for (const int side : BothSides) {
    if (IsSure(source.pose.arms[side])) {
      lengths.upperArm[side] = Distance(source.GetShoulder(side), source.GetElbow(side));
      lengths.forearm[side] = Distance(source.GetElbow(side), source.GetHand(side));
    }
    if (IsSure(source.pose.legs[side])) {
      lengths.thigh[side] = Distance(source.GetHip(side), source.GetKnee(side));
      lengths.shin[side] = Distance(source.GetKnee(side), source.GetFoot(side));
    }
  }
  SetBones(lengths);
}

// Writes the offsets for a body with its arms out and its legs straight down; the pose itself
// comes from the orientations. Shoulders are at the neck's height, and a shoulder width of 400
// puts them at x = -200 and 200.
void FixedSkeleton::SetBones(const BoneLengths& lengths) {
  m_joints[Joint::Neck].offset = {0, lengths.halfTorso, 0};
  m_joints[Joint::Head].offset = {0, lengths.neckToHead, 0};
  for (const int side : BothSides) {
    const float outwards = Outwards(side);
    m_joints[Joint::Shoulder(side)].offset = {outwards * lengths.shoulderWidth / 2, lengths.halfTorso, 0};
    m_joints[Joint::Elbow(side)].offset = {outwards * lengths.upperArm[side], 0, 0};
    m_joints[Joint::Hand(side)].offset = {outwards * lengths.forearm[side], 0, 0};
    m_joints[Joint::Hip(side)].offset = {outwards * lengths.hipWidth / 2, -lengths.halfTorso, 0};
    m_joints[Joint::Knee(side)].offset = {0, -lengths.thigh[side], 0};
    m_joints[Joint::Foot(side)].offset = {0, -lengths.shin[side], 0};
  }
}

void FixedSkeleton::UpdateWorldPositions() {
  // One pass is enough because a parent's position is final before its children read it. The torso
  // is left out, being the root whose position is given. With an unturned torso at (0, 0, 2000)
  // and half a torso of 250, the neck lands at (0, 250, 2000).
  for (int joint = Joint::Neck; joint < Joint::Count; ++joint) {
    const SkeletonJoint& parent = m_joints[Parents[joint]];
    // The parent's orientation turns the offset, so turning a joint moves what hangs on it and not
    // the joint itself.
    m_joints[joint].position = parent.position + parent.orientation * m_joints[joint].offset;
  }
}

// Bone orientations lose their confidence too, as they take it from the joint where the bone ends.
void FixedSkeleton::ClearConfidences() {
  for (SkeletonJoint& joint : m_joints)
    joint.confidence = 0;
}
