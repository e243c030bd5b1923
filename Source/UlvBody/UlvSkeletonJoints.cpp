#include <algorithm>
#include <cmath>

#include "NodeUtilities/NodeGuard.h"
#include "SensorUtilities/Reports/Log.h"
#include "UlvBody/UlvSkeletonGenerator.h"

namespace {

// The framework's joints that a skeleton has, in the order of their ids. "Head and hands" belong to the upper body too.
struct AvailableJoint {
  XnSkeletonJoint id;
  Joint::Index joint;
  XnSkeletonProfile profile;
};
constexpr AvailableJoint AvailableJoints[] = {
    {XN_SKEL_HEAD, Joint::Head, XN_SKEL_PROFILE_HEAD_HANDS},
    {XN_SKEL_NECK, Joint::Neck, XN_SKEL_PROFILE_UPPER},
    {XN_SKEL_TORSO, Joint::Torso, XN_SKEL_PROFILE_UPPER},
    {XN_SKEL_LEFT_SHOULDER, Joint::LeftShoulder, XN_SKEL_PROFILE_UPPER},
    {XN_SKEL_LEFT_ELBOW, Joint::LeftElbow, XN_SKEL_PROFILE_UPPER},
    {XN_SKEL_LEFT_HAND, Joint::LeftHand, XN_SKEL_PROFILE_HEAD_HANDS},
    {XN_SKEL_RIGHT_SHOULDER, Joint::RightShoulder, XN_SKEL_PROFILE_UPPER},
    {XN_SKEL_RIGHT_ELBOW, Joint::RightElbow, XN_SKEL_PROFILE_UPPER},
    {XN_SKEL_RIGHT_HAND, Joint::RightHand, XN_SKEL_PROFILE_HEAD_HANDS},
    {XN_SKEL_LEFT_HIP, Joint::LeftHip, XN_SKEL_PROFILE_LOWER},
    {XN_SKEL_LEFT_KNEE, Joint::LeftKnee, XN_SKEL_PROFILE_LOWER},
    {XN_SKEL_LEFT_FOOT, Joint::LeftFoot, XN_SKEL_PROFILE_LOWER},
    {XN_SKEL_RIGHT_HIP, Joint::RightHip, XN_SKEL_PROFILE_LOWER},
    {XN_SKEL_RIGHT_KNEE, Joint::RightKnee, XN_SKEL_PROFILE_LOWER},
    {XN_SKEL_RIGHT_FOOT, Joint::RightFoot, XN_SKEL_PROFILE_LOWER},
};

// An application may pass any number.
const AvailableJoint* FindJoint(int id) {
  for (const AvailableJoint& joint : AvailableJoints)
    if (joint.id == id) return &joint;
  return nullptr;
}

bool IsInProfile(const AvailableJoint& joint, XnSkeletonProfile profile) {
  return profile == XN_SKEL_PROFILE_ALL || profile == joint.profile ||
         (profile == XN_SKEL_PROFILE_UPPER && joint.profile == XN_SKEL_PROFILE_HEAD_HANDS);
}

}  // namespace

XnBool UlvSkeletonGenerator::IsJointAvailable(XnSkeletonJoint joint) {
  return FindJoint(joint) != nullptr;
}

XnBool UlvSkeletonGenerator::IsProfileAvailable(XnSkeletonProfile profile) {
  return XN_SKEL_PROFILE_NONE <= profile && profile <= XN_SKEL_PROFILE_HEAD_HANDS;
}

XnStatus UlvSkeletonGenerator::SetSkeletonProfile(XnSkeletonProfile profile) {
  const ModuleLock lock;
  if (!IsProfileAvailable(profile)) return XN_STATUS_ERROR;
  for (const AvailableJoint& joint : AvailableJoints)
    m_activeJoints[joint.id] = IsInProfile(joint, profile);
  m_jointConfigurationEvent.Raise();
  return XN_STATUS_OK;
}

XnStatus UlvSkeletonGenerator::SetJointActive(XnSkeletonJoint joint, XnBool state) {
  const ModuleLock lock;
  if (!IsJointAvailable(joint)) return XN_STATUS_ERROR;
  m_activeJoints[joint] = state != FALSE;
  m_jointConfigurationEvent.Raise();
  return XN_STATUS_OK;
}

XnBool UlvSkeletonGenerator::IsJointActive(XnSkeletonJoint joint) {
  const ModuleLock lock;
  return IsJointAvailable(joint) && m_activeJoints[joint];
}

XnStatus UlvSkeletonGenerator::EnumerateActiveJoints(XnSkeletonJoint* joints, XnUInt16& count) {
  const ModuleLock lock;
  const XnUInt16 capacity = count;
  count = 0;
  for (const AvailableJoint& joint : AvailableJoints)
    if (m_activeJoints[joint.id] && count < capacity) joints[count++] = joint.id;
  return XN_STATUS_OK;
}

XnStatus UlvSkeletonGenerator::GetSkeletonJoint(XnUserID user, XnSkeletonJoint joint,
                                                XnSkeletonJointTransformation& result) {
  const ModuleLock lock;
  const XnStatus status = GetSkeletonJointPosition(user, joint, result.position);
  return status != XN_STATUS_OK ? status : GetSkeletonJointOrientation(user, joint, result.orientation);
}

XnStatus UlvSkeletonGenerator::GetSkeletonJointPosition(XnUserID user, XnSkeletonJoint joint,
                                                        XnSkeletonJointPosition& result) {
  const ModuleLock lock;
  result.fConfidence = 0;
  if (!IsJointActive(joint)) return XN_STATUS_ERROR;
  if (const FeatureExtractor* tracker = m_trackers.FindUser(user))
    result = tracker->Skeleton().GetPosition(FindJoint(joint)->joint);
  return XN_STATUS_OK;
}

XnStatus UlvSkeletonGenerator::GetSkeletonJointOrientation(XnUserID user, XnSkeletonJoint joint,
                                                           XnSkeletonJointOrientation& result) {
  const ModuleLock lock;
  if (!IsJointActive(joint)) return XN_STATUS_ERROR;
  result.fConfidence = 0;
  if (const FeatureExtractor* tracker = m_trackers.FindUser(user))
    result = tracker->Skeleton().GetOrientation(FindJoint(joint)->joint);
  return XN_STATUS_OK;
}

XnBool UlvSkeletonGenerator::IsTracking(XnUserID user) {
  const ModuleLock lock;
  const FeatureExtractor* tracker = m_trackers.FindUser(user);
  return tracker && tracker->IsTracking();
}

XnStatus UlvSkeletonGenerator::StartTracking(XnUserID user) {
  return RunGuarded(Name, [&]() -> XnStatus {
    FeatureExtractor* tracker = m_trackers.FindUser(user);
    if (!tracker || !CheckDepthMode("Start tracking")) return XN_STATUS_ERROR;
    if (!tracker->IsCalibrated() && NeedPoseForCalibration()) {
      LogLine(Name, XN_LOG_VERBOSE) << "Start tracking: Couldn't start because not calibrated";
      return XN_STATUS_ERROR;
    }
    LogLine(Name, XN_LOG_VERBOSE) << "Starting skeleton for user " << user << '\n';
    tracker->StartTracking();
    return XN_STATUS_OK;
  });
}

XnStatus UlvSkeletonGenerator::StopTracking(XnUserID user) {
  return RunGuarded(Name, [&]() -> XnStatus {
    if (!IsTracking(user)) return XN_STATUS_ERROR;
    LogLine(Name, XN_LOG_VERBOSE) << "Stopping skeleton for user " << user << '\n';
    m_trackers.FindUser(user)->StopTracking();
    return XN_STATUS_OK;
  });
}

XnStatus UlvSkeletonGenerator::SetSmoothing(XnFloat factor) {
  const ModuleLock lock;
  if (!std::isfinite(factor)) return XN_STATUS_BAD_PARAM;
  ModuleOutputSettings().smoothingEnabled = factor > 0;
  ModuleOutputSettings().smoothingFactor = std::clamp(factor, 0.0f, 1.0f);
  return XN_STATUS_OK;
}
