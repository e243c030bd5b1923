/*
 * Takes each new user from detection to a tracked skeleton, and gives its bones in pixels. Create
 * finds a user node that can do skeletons and registers the callbacks, which drive the rest: a new
 * user leads to pose detection or straight to calibration, the pose to calibration, and a good
 * calibration to tracking. UsersInView, StateOf and Bones only read what the node knows at the
 * moment.
 */
#include "UserTracking.h"

#include <algorithm>
#include <utility>

namespace {

constexpr XnConfidence MaxUncertainConfidence = 0.5f;

// The joints between which a bone is drawn.
constexpr std::pair<XnSkeletonJoint, XnSkeletonJoint> Skeleton[] = {
    {XN_SKEL_HEAD, XN_SKEL_NECK},
    {XN_SKEL_LEFT_SHOULDER, XN_SKEL_RIGHT_SHOULDER},
    {XN_SKEL_LEFT_SHOULDER, XN_SKEL_LEFT_ELBOW},
    {XN_SKEL_LEFT_ELBOW, XN_SKEL_LEFT_HAND},
    {XN_SKEL_RIGHT_SHOULDER, XN_SKEL_RIGHT_ELBOW},
    {XN_SKEL_RIGHT_ELBOW, XN_SKEL_RIGHT_HAND},
    {XN_SKEL_NECK, XN_SKEL_TORSO},
    {XN_SKEL_TORSO, XN_SKEL_LEFT_HIP},
    {XN_SKEL_LEFT_HIP, XN_SKEL_LEFT_KNEE},
    {XN_SKEL_LEFT_KNEE, XN_SKEL_LEFT_FOOT},
    {XN_SKEL_TORSO, XN_SKEL_RIGHT_HIP},
    {XN_SKEL_RIGHT_HIP, XN_SKEL_RIGHT_KNEE},
    {XN_SKEL_RIGHT_KNEE, XN_SKEL_RIGHT_FOOT},
};

}  // namespace

bool UserTracking::Create(xn::Context& context, const xn::DepthGenerator& depth) {
  xn::Query query;
  query.AddNeededNode(depth.GetName());
  query.AddSupportedCapability(XN_CAPABILITY_SKELETON);
  if (m_node.Create(context, &query) != XN_STATUS_OK) return false;
  XnCallbackHandle unused;
  xn::SkeletonCapability skeleton = m_node.GetSkeletonCap();
  skeleton.SetSkeletonProfile(XN_SKEL_PROFILE_ALL);
  skeleton.RegisterToCalibrationComplete(&OnCalibrationComplete, this, unused);
  m_node.RegisterUserCallbacks(&OnNewUser, nullptr, this, unused);
  // If no pose is needed, m_strPose stays empty, and StartCalibration and StateOf go by that.
  if (skeleton.NeedPoseForCalibration()) {
    XnChar pose[XN_MAX_NAME_LENGTH] = "";
    skeleton.GetCalibrationPose(pose);
    m_strPose = pose;
    m_node.GetPoseDetectionCap().RegisterToPoseDetected(&OnPose, this, unused);
  }
  return true;
}

void UserTracking::StartCalibration(XnUserID user) {
  if (m_strPose.empty())
    m_node.GetSkeletonCap().RequestCalibration(user, TRUE);
  else
    m_node.GetPoseDetectionCap().StartPoseDetection(m_strPose.c_str(), user);
}

void XN_CALLBACK_TYPE UserTracking::OnNewUser(xn::UserGenerator&, XnUserID user, void* self) {
  static_cast<UserTracking*>(self)->StartCalibration(user);
}

void XN_CALLBACK_TYPE UserTracking::OnPose(xn::PoseDetectionCapability& poses, const XnChar*, XnUserID user,
                                           void* self) {
  // Otherwise a pose still held could be reported again while the calibration runs.
  poses.StopPoseDetection(user);
  static_cast<UserTracking*>(self)->m_node.GetSkeletonCap().RequestCalibration(user, TRUE);
}

void XN_CALLBACK_TYPE UserTracking::OnCalibrationComplete(xn::SkeletonCapability& skeleton, XnUserID user,
                                                          XnCalibrationStatus status, void* self) {
  // Any end but success or a manual abort goes back to StartCalibration, so where a pose is
  // needed, the user has to take it again.
  if (status == XN_CALIBRATION_STATUS_OK)
    skeleton.StartTracking(user);
  else if (status != XN_CALIBRATION_STATUS_MANUAL_ABORT)
    static_cast<UserTracking*>(self)->StartCalibration(user);
}

std::vector<XnUserID> UserTracking::UsersInView() const {
  if (!m_node.IsValid()) return {};
  // count goes in as the room in the vector and comes back as the number filled in, hence the
  // second resize.
  XnUInt16 count = m_node.GetNumberOfUsers();
  std::vector<XnUserID> users(count);
  if (count > 0) m_node.GetUsers(users.data(), count);
  users.resize(count);
  // Somebody who has left stays a user for some seconds, without a center.
  std::erase_if(users, [&](XnUserID user) {
    XnPoint3D center = {0, 0, 0};
    return m_node.GetCoM(user, center) != XN_STATUS_OK || center.Z <= 0;
  });
  return users;
}

const char* UserTracking::StateOf(XnUserID user) const {
  const xn::SkeletonCapability skeleton = m_node.GetSkeletonCap();
  // With no pose to wait for, a user not yet tracked counts as calibrating, even between two
  // attempts.
  if (skeleton.IsTracking(user)) return "tracked";
  return skeleton.IsCalibrating(user) || m_strPose.empty() ? "calibrating" : "waiting for the pose";
}

std::vector<Bone> UserTracking::Bones(const xn::DepthGenerator& depth) const {
  std::vector<Bone> bones;
  for (const XnUserID user : UsersInView()) {
    const xn::SkeletonCapability skeleton = m_node.GetSkeletonCap();
    if (!skeleton.IsTracking(user)) continue;
    for (const auto& [first, second] : Skeleton) {
      XnSkeletonJointPosition from{};
      XnSkeletonJointPosition to{};
      skeleton.GetSkeletonJointPosition(user, first, from);
      skeleton.GetSkeletonJointPosition(user, second, to);
      XnPoint3D ends[] = {from.position, to.position};
      // A joint that was not filled in keeps the Z of 0 from its initializer. Such a bone is
      // dropped, as projecting divides by Z.
      if (ends[0].Z <= 0 || ends[1].Z <= 0) continue;
      depth.ConvertRealWorldToProjective(2, ends, ends);
      // The flag is true only if both ends are above 0.5: confidences of 1 and 0.5 give false.
      bones.push_back({ends[0], ends[1], std::min(from.fConfidence, to.fConfidence) > MaxUncertainConfidence});
    }
  }
  return bones;
}
