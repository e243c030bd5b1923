#pragma once

#include "Research/NewFeatureExtraction/Model/FacingState.h"
#include "Research/NewFeatureExtraction/Pose/FixedSkeleton.h"

// Gives a fixed skeleton the place, the orientations and the confidences of a pose, in one of three ways. Its bones and
// positions are left to the caller.
class FixedSkeletonUpdate {
public:
  // Takes everything as it is in the source.
  static void CopyPose(const PoseWithOrientations& source, FixedSkeleton& skeleton);

  // Takes everything but a leg that the source has lost, which stays as it was.
  static void CopyPoseKeepingLostLegs(const PoseWithOrientations& source, FixedSkeleton& skeleton);

  // A lost limb sinks down, and an arm that is found again rises over some frames. The far leg of somebody who is seen
  // from the side does what the near one does. Joints that are guessed so have confidence 0.5. The previous pose may be
  // absent.
  void FollowPose(const PoseWithOrientations& source, const SkeletonPose* previous, FacingState facing,
                  FixedSkeleton& skeleton);

  // Sets the pose towards which lost limbs sink. To be called for every new calibration.
  void ResetToRestPose(const BodyParameters& body, const XnPoint3D& torsoPosition);

private:
  // How far an arm that was lost is on its path down, and back to where it is seen.
  struct ArmState {
    bool relaxed = false;  // it has sunk and is not back yet
    int blendCount = 0;    // frames of its way back
  };

  void FollowArm(const PoseWithOrientations& source, const SkeletonPose* previous, int side, FixedSkeleton& skeleton);
  void GuessLostLegs(const PoseWithOrientations& source, FacingState facing, FixedSkeleton& skeleton) const;
  void RelaxLeg(int side, FixedSkeleton& skeleton) const;
  void RelaxLimb(Joint::Index root, Joint::Index middle, Joint::Index end, FixedSkeleton& skeleton) const;

  FixedSkeleton m_armsDownSkeleton;
  PerSide<ArmState> m_arms;
};
