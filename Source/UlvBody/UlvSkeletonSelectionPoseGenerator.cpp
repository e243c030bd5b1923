#include "UlvBody/UlvSkeletonSelectionPoseGenerator.h"

#include <algorithm>

#include "NodeUtilities/NodeGuard.h"

namespace {

constexpr XnUInt64 PoseTimeOutMicroseconds = 1'000'000;

std::vector<std::string> ListGestures(const xn::GestureGenerator& gestures) {
  constexpr XnUInt16 MaxGestures = 15;
  constexpr XnUInt32 NameLength = 100;
  XnChar buffers[MaxGestures][NameLength + 1] = {};
  XnChar* names[MaxGestures];
  std::ranges::copy(buffers, names);
  XnUInt16 count = MaxGestures;
  if (gestures.EnumerateAllGestures(names, NameLength, count) != XN_STATUS_OK) return {};
  return {names, names + std::min(count, MaxGestures)};
}

}  // namespace

UlvSkeletonSelectionPoseGenerator::UlvSkeletonSelectionPoseGenerator(const xn::DepthGenerator& depth,
                                                                     const xn::SceneAnalyzer& scene,
                                                                     const xn::GestureGenerator& gestures,
                                                                     const XnChar* configurationDir)
    : UlvSkeletonCrossHandsPose(depth, scene, configurationDir), m_gestures(gestures) {
  for (const std::string& name : ListGestures(m_gestures)) {
    m_gesturePoses.push_back({name, {}});
    AddPose(name);
  }
  if (!m_gesturePoses.empty() &&
      m_gestures.RegisterGestureCallbacks(OnGestureRecognized, OnGestureProgress, this, m_hGestures) != XN_STATUS_OK)
    m_hGestures = nullptr;
}

UlvSkeletonSelectionPoseGenerator::~UlvSkeletonSelectionPoseGenerator() {
  const ModuleUnlock unlock;  // a gesture that is just being reported waits for this module
  if (m_hGestures) m_gestures.UnregisterGestureCallbacks(m_hGestures);
}

UlvSkeletonSelectionPoseGenerator::UlvGesturePose* UlvSkeletonSelectionPoseGenerator::FindGesturePose(
    const XnChar* name) {
  const auto found = std::ranges::find_if(m_gesturePoses, [&](const auto& pose) { return IsPose(name, pose.name); });
  return found == m_gesturePoses.end() ? nullptr : &*found;
}

XnStatus UlvSkeletonSelectionPoseGenerator::StartPoseDetection(const XnChar* pose, XnUserID user) {
  return RunGuarded(Name, [&]() -> XnStatus {
    if (IsPose(pose, CalibrationPose) || IsPose(pose, CrossHandsPose))
      return UlvSkeletonCrossHandsPose::StartPoseDetection(pose, user);
    UlvGesturePose* gesture = FindGesturePose(pose);
    if (!gesture) return XN_STATUS_ERROR;
    gesture->users.try_emplace(user);
    SwitchGesture(*gesture);
    return XN_STATUS_OK;
  });
}

XnStatus UlvSkeletonSelectionPoseGenerator::StopPoseDetection(XnUserID user) {
  return RunGuarded(Name, [&] {
    const XnStatus status = UlvSkeletonCrossHandsPose::StopPoseDetection(user);
    for (UlvGesturePose& gesture : m_gesturePoses)
      StopWatching(gesture, user);
    return status;
  });
}

XnStatus UlvSkeletonSelectionPoseGenerator::StopSinglePoseDetection(XnUserID user, const XnChar* pose) {
  return RunGuarded(Name, [&]() -> XnStatus {
    if (UlvSkeletonCrossHandsPose::StopSinglePoseDetection(user, pose) == XN_STATUS_OK) return XN_STATUS_OK;
    UlvGesturePose* gesture = FindGesturePose(pose);
    if (!gesture || !StopWatching(*gesture, user)) return XN_STATUS_ERROR;
    return XN_STATUS_OK;
  });
}

bool UlvSkeletonSelectionPoseGenerator::StopWatching(UlvGesturePose& pose, XnUserID user) {
  if (pose.users.erase(user) == 0) return false;
  SwitchGesture(pose);
  return true;
}

// The gesture node tells its own clients, who may want something of this module. If somebody starts or stops the pose
// meanwhile, that is made good here, so that the gesture node hears of it in the right order.
void UlvSkeletonSelectionPoseGenerator::SwitchGesture(UlvGesturePose& pose) {
  if (pose.isSwitching) return;
  pose.isSwitching = true;
  while (pose.isLookedFor == pose.users.empty()) {
    pose.isLookedFor = !pose.isLookedFor;
    const bool isLookedFor = pose.isLookedFor;
    const ModuleUnlock unlock;
    if (isLookedFor)
      m_gestures.AddGesture(pose.name.c_str(), nullptr);
    else
      m_gestures.RemoveGesture(pose.name.c_str());
  }
  pose.isSwitching = false;
}

// The gesture node is updated before the scene node: these are the labels of the frame before.
XnUserID UlvSkeletonSelectionPoseGenerator::GetUserAtPoint(const XnPoint3D* point) const {
  XnPoint3D pixel;
  if (!point || !(point->Z > 0) || m_depth.ConvertRealWorldToProjective(1, point, &pixel) != XN_STATUS_OK) return 0;
  xn::SceneMetaData labels;
  m_scene.GetMetaData(labels);
  const auto isInside = [](float place, XnUInt32 size) { return -1 < place && place < static_cast<float>(size); };
  if (!isInside(pixel.X, labels.XRes()) || !isInside(pixel.Y, labels.YRes())) return 0;
  return ConstMap(labels)(static_cast<int>(pixel.X), static_cast<int>(pixel.Y));
}

void XN_CALLBACK_TYPE UlvSkeletonSelectionPoseGenerator::OnGestureRecognized(xn::GestureGenerator&,
                                                                             const XnChar* gesture, const XnPoint3D*,
                                                                             const XnPoint3D* end, void* cookie) {
  const ModuleLock lock;
  auto& node = *static_cast<UlvSkeletonSelectionPoseGenerator*>(cookie);
  UlvGesturePose* pose = node.FindGesturePose(gesture);
  const XnUserID user = node.GetUserAtPoint(end);
  if (!pose || user == 0 || !pose->users.contains(user)) return;
  pose->users[user] = node.m_nFrameTime;  // first, for a handler may stop the detection
  node.RaisePoseDetected(pose->name.c_str(), user);
}

void XN_CALLBACK_TYPE UlvSkeletonSelectionPoseGenerator::OnGestureProgress(xn::GestureGenerator&, const XnChar* gesture,
                                                                           const XnPoint3D* position, XnFloat,
                                                                           void* cookie) {
  const ModuleLock lock;
  auto& node = *static_cast<UlvSkeletonSelectionPoseGenerator*>(cookie);
  const UlvGesturePose* pose = node.FindGesturePose(gesture);
  const XnUserID user = node.GetUserAtPoint(position);
  if (pose && user != 0 && pose->users.contains(user))
    node.RaisePoseInProgress(pose->name.c_str(), user, XN_POSE_DETECTION_STATUS_OK);
}

void UlvSkeletonSelectionPoseGenerator::UpdatePoses() {
  UlvSkeletonCrossHandsPose::UpdatePoses();
  for (UlvGesturePose& pose : m_gesturePoses) {
    m_timedOut.clear();
    for (auto& [user, time] : pose.users)
      if (time && *time + PoseTimeOutMicroseconds < m_nFrameTime) {
        time.reset();
        m_timedOut.push_back(user);
      }
    for (XnUserID user : m_timedOut)
      RaisePoseLeft(pose.name.c_str(), user);
  }
}
