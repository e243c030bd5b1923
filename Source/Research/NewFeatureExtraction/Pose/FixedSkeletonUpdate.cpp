/*
 * Carries a pose over to a fixed skeleton as joint orientations and confidences, with the torso's
 * position as the one place that is set. The static ways copy directly, while following a pose
 * also turns lost limbs step by step towards a stored skeleton with its arms down. Each step
 * starts from the orientation that the skeleton still has from the frame before, so the caller
 * must pass the same skeleton every time. What an arm has been through is kept per side between
 * frames; legs have no such memory.
 */
#include "Research/NewFeatureExtraction/Pose/FixedSkeletonUpdate.h"

#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

// The shares of the remaining angle that a joint turns in a frame.
constexpr float RootRelaxRate = 0.2f;
// Slower than the root, so the lower part of a limb lags behind: of 90 degrees to sink, the upper
// arm covers 18 in the first frame and the forearm 9.
constexpr float MiddleRelaxRate = 0.1f;
constexpr float ReturnRate = 0.3f;

// Six steps of 0.3 leave 0.7^6, about 0.12 of the angle: 90 degrees shrink to 10.6, and the next
// frame copies the rest.
constexpr int ReturnFrames = 6;
constexpr float GuessedConfidence = 0.5f;

// Turns along the shortest arc by a share of what is left, so the steps get smaller and the target
// is approached but not reached: at 0.2, 90 degrees become 72, then 57.6.
void TurnTowards(SkeletonJoint& joint, const XnMatrix3X3& target, float fraction) {
  joint.orientation =
      QuaternionToMatrix(QuaternionSlerp(MatrixToQuaternion(joint.orientation), MatrixToQuaternion(target), fraction));
}

// The knee decides. A leg with a sure knee and an unsure foot still counts as seen.
bool IsLost(const LimbPose& leg) {
  return !leg.present || leg.middleConfidence == 0;
}

// Shoulders and hips have no confidence of their own in a pose and take the torso's. Neck and head
// share one orientation.
void CopyTrunk(const PoseWithOrientations& source, FixedSkeleton& skeleton) {
  skeleton[Joint::Torso].position = source.pose.torso.origin;
  skeleton[Joint::Torso].orientation = source.GetTorsoOrientation().orientation;
  skeleton[Joint::Neck].orientation = skeleton[Joint::Head].orientation = source.GetHeadOrientation().orientation;
  skeleton[Joint::Head].confidence = source.pose.headConfidence;
  for (const Joint::Index joint :
       {Joint::Torso, Joint::Neck, Joint::LeftShoulder, Joint::RightShoulder, Joint::LeftHip, Joint::RightHip})
    skeleton[joint].confidence = source.pose.torsoConfidence;
}

// A joint holds the orientation of the bone that starts at it: the shoulder that of the upper arm,
// the elbow that of the forearm. The hand ends the chain and gets a confidence alone.
void CopyArmRotations(const PoseWithOrientations& source, int side, FixedSkeleton& skeleton) {
  skeleton[Joint::Shoulder(side)].orientation = source.GetUpperArmOrientation(side).orientation;
  skeleton[Joint::Elbow(side)].orientation = source.GetForearmOrientation(side).orientation;
  skeleton[Joint::Elbow(side)].confidence = source.pose.arms[side].middleConfidence;
  skeleton[Joint::Hand(side)].confidence = source.pose.arms[side].endConfidence;
}

void CopyLegRotations(const PoseWithOrientations& source, int side, FixedSkeleton& skeleton) {
  skeleton[Joint::Hip(side)].orientation = source.GetThighOrientation(side).orientation;
  skeleton[Joint::Knee(side)].orientation = source.GetShinOrientation(side).orientation;
  skeleton[Joint::Knee(side)].confidence = source.pose.legs[side].middleConfidence;
  skeleton[Joint::Foot(side)].confidence = source.pose.legs[side].endConfidence;
}

void CopyLegsThatAreSeen(const PoseWithOrientations& source, FixedSkeleton& skeleton) {
  for (const int side : BothSides)
    if (!IsLost(source.pose.legs[side])) CopyLegRotations(source, side, skeleton);
}

// Reads the other leg from the source, not from the skeleton, so it does not matter which leg was
// copied first. The hip is marked as guessed too, unlike in a limb that sinks.
void BorrowOtherLeg(const PoseWithOrientations& source, int side, FixedSkeleton& skeleton) {
  skeleton[Joint::Hip(side)].orientation = source.GetThighOrientation(OtherSide(side)).orientation;
  skeleton[Joint::Knee(side)].orientation = source.GetShinOrientation(OtherSide(side)).orientation;
  for (const Joint::Index joint : {Joint::Hip(side), Joint::Knee(side), Joint::Foot(side)})
    skeleton[joint].confidence = GuessedConfidence;
}

}  // namespace

void FixedSkeletonUpdate::CopyPose(const PoseWithOrientations& source, FixedSkeleton& skeleton) {
  CopyTrunk(source, skeleton);
  for (const int side : BothSides) {
    CopyArmRotations(source, side, skeleton);
    CopyLegRotations(source, side, skeleton);
  }
}

// Arms are copied even when lost. A lost leg keeps its orientations and the confidences of knee
// and foot, but its hip still gets the torso's confidence.
void FixedSkeletonUpdate::CopyPoseKeepingLostLegs(const PoseWithOrientations& source, FixedSkeleton& skeleton) {
  CopyTrunk(source, skeleton);
  for (const int side : BothSides)
    CopyArmRotations(source, side, skeleton);
  CopyLegsThatAreSeen(source, skeleton);
}

// The guess must come last: it overwrites confidences that the copies have just set, such as that
// of a borrowed leg's hip.
void FixedSkeletonUpdate::FollowPose(const PoseWithOrientations& source, const SkeletonPose* previous,
                                     FacingState facing, FixedSkeleton& skeleton) {
  CopyTrunk(source, skeleton);
  for (const int side : BothSides)
    FollowArm(source, previous, side, skeleton);
  CopyLegsThatAreSeen(source, skeleton);
  GuessLostLegs(source, facing, skeleton);
}

void FixedSkeletonUpdate::ResetToRestPose(const BodyParameters& body, const XnPoint3D& torsoPosition) {
  m_armsDownSkeleton.ResetToRestPose(FixedSkeleton::RestPose::ArmsDown, body, torsoPosition);
}

void FixedSkeletonUpdate::FollowArm(const PoseWithOrientations& source, const SkeletonPose* previous, int side,
                                    FixedSkeleton& skeleton) {
  ArmState& arm = m_arms[side];
  // The elbow alone decides whether the arm is lost; an unsure hand does not make it sink.
  if (source.pose.arms[side].middleConfidence == 0) {
    arm.relaxed = true;
    RelaxLimb(Joint::Shoulder(side), Joint::Elbow(side), Joint::Hand(side), skeleton);
  } else if (arm.relaxed || (previous && previous->arms[side].middleConfidence == 0)) {
    // The confidences are not touched on the way back, so elbow and hand keep the 0.5 they got
    // while sinking.
    TurnTowards(skeleton[Joint::Shoulder(side)], source.GetUpperArmOrientation(side).orientation, ReturnRate);
    TurnTowards(skeleton[Joint::Elbow(side)], source.GetForearmOrientation(side).orientation, ReturnRate);
    // The sixth step clears the flag and the count together, so the seventh frame copies the arm
    // as it is seen.
    if (++arm.blendCount == ReturnFrames) arm = {};
  } else {
    CopyArmRotations(source, side, skeleton);
  }
}

void FixedSkeletonUpdate::GuessLostLegs(const PoseWithOrientations& source, FacingState facing,
                                        FixedSkeleton& skeleton) const {
  const PerSide<LimbPose>& legs = source.pose.legs;
  // Seen from the front or the back, neither leg hides the other, so each is judged for itself.
  if (facing == FacingState::Front || facing == FacingState::Back) {
    for (const int side : BothSides)
      if (IsLost(legs[side])) RelaxLeg(side, skeleton);
    return;
  }

  const int farSide = facing == FacingState::TurnedNegative ? LeftSide : RightSide;
  if (legs[OtherSide(farSide)].middleConfidence == 0) {
    // Without the near leg, what passes for the far one is not believed either.
    for (const int side : BothSides)
      RelaxLeg(side, skeleton);
  } else if (IsLost(legs[farSide])) {
    BorrowOtherLeg(source, farSide, skeleton);
  }
}

void FixedSkeletonUpdate::RelaxLeg(int side, FixedSkeleton& skeleton) const {
  RelaxLimb(Joint::Hip(side), Joint::Knee(side), Joint::Foot(side), skeleton);
}

// The root keeps the torso's confidence; the end has no orientation to turn and is only marked as
// guessed.
void FixedSkeletonUpdate::RelaxLimb(Joint::Index root, Joint::Index middle, Joint::Index end,
                                    FixedSkeleton& skeleton) const {
  TurnTowards(skeleton[root], m_armsDownSkeleton[root].orientation, RootRelaxRate);
  TurnTowards(skeleton[middle], m_armsDownSkeleton[middle].orientation, MiddleRelaxRate);
  skeleton[middle].confidence = skeleton[end].confidence = GuessedConfidence;
}
