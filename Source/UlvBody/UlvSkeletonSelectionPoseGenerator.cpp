#include "UlvBody/UlvSkeletonSelectionPoseGenerator.h"

#include <algorithm>
#include <mutex>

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
}

void UlvSkeletonSelectionPoseGenerator::ListenToGestures() {
  if (!m_gesturePoses.empty() &&
      m_gestures.RegisterGestureCallbacks(OnGestureRecognized, OnGestureProgress, this, m_hGestures) != XN_STATUS_OK)
    m_hGestures = nullptr;
}

void UlvSkeletonSelectionPoseGenerator::IgnoreGestures() {
  if (m_hGestures) m_gestures.UnregisterGestureCallbacks(m_hGestures);
}

UlvSkeletonSelectionPoseGenerator::UlvGesturePose* UlvSkeletonSelectionPoseGenerator::FindGesturePose(
    const XnChar* name) {
  const auto found = std::ranges::find_if(m_gesturePoses, [&](const auto& pose) { return IsPose(name, pose.name); });
  return found == m_gesturePoses.end() ? nullptr : &*found;
}

XnStatus UlvSkeletonSelectionPoseGenerator::StartPoseDetection(const XnChar* pose, XnUserID user) {
  const UlvGesturePose* newGesture = nullptr;
  const XnStatus status = RunGuarded(Name, [&]() -> XnStatus {
    if (IsPose(pose, CalibrationPose) || IsPose(pose, CrossHandsPose))
      return UlvSkeletonCrossHandsPose::StartPoseDetection(pose, user);
    UlvGesturePose* gesture = FindGesturePose(pose);
    if (!gesture) return XN_STATUS_ERROR;
    if (gesture->users.empty()) newGesture = gesture;
    gesture->users.try_emplace(user);
    return XN_STATUS_OK;
  });
  if (newGesture) TellGestureNode(*newGesture);
  return status;
}

XnStatus UlvSkeletonSelectionPoseGenerator::StopPoseDetection(XnUserID user) {
  const XnStatus status = RunGuarded(Name, [&] { return UlvSkeletonCrossHandsPose::StopPoseDetection(user); });
  for (UlvGesturePose& gesture : m_gesturePoses)
    StopWatching(gesture, user);
  return status;
}

XnStatus UlvSkeletonSelectionPoseGenerator::StopSinglePoseDetection(XnUserID user, const XnChar* pose) {
  const XnStatus status =
      RunGuarded(Name, [&] { return UlvSkeletonCrossHandsPose::StopSinglePoseDetection(user, pose); });
  if (status == XN_STATUS_OK) return XN_STATUS_OK;
  UlvGesturePose* gesture = FindGesturePose(pose);
  if (!gesture || !StopWatching(*gesture, user)) return XN_STATUS_ERROR;
  return XN_STATUS_OK;
}

bool UlvSkeletonSelectionPoseGenerator::StopWatching(UlvGesturePose& pose, XnUserID user) {
  std::unique_lock lock(ModuleMutex());
  if (pose.users.erase(user) == 0) return false;
  const bool wasLast = pose.users.empty();
  lock.unlock();
  if (wasLast) TellGestureNode(pose);
  return true;
}

// The gesture node looks for a gesture as long as somebody is watched for it. It is told without the module's mutex,
// since it may hold one of its own while it calls this node; so other threads may change their mind meanwhile.
void UlvSkeletonSelectionPoseGenerator::TellGestureNode(const UlvGesturePose& pose) {
  const auto isWatched = [&] {
    const std::lock_guard lock(ModuleMutex());
    return !pose.users.empty();
  };
  bool told;
  do {
    told = isWatched();
    if (told)
      m_gestures.AddGesture(pose.name.c_str(), nullptr);
    else
      m_gestures.RemoveGesture(pose.name.c_str());
  } while (told != isWatched());
}

// The gesture node is updated before the scene node: these are the labels of the frame before.
XnUserID UlvSkeletonSelectionPoseGenerator::GetUserAtPoint(const XnPoint3D& point) const {
  XnPoint3D pixel;
  if (!(point.Z > 0) || m_depth.ConvertRealWorldToProjective(1, &point, &pixel) != XN_STATUS_OK) return 0;
  xn::SceneMetaData labels;
  m_scene.GetMetaData(labels);
  const auto isInside = [](float place, XnUInt32 size) { return -1 < place && place < static_cast<float>(size); };
  if (!isInside(pixel.X, labels.XRes()) || !isInside(pixel.Y, labels.YRes())) return 0;
  return ConstMap(labels)(static_cast<int>(pixel.X), static_cast<int>(pixel.Y));
}

void XN_CALLBACK_TYPE UlvSkeletonSelectionPoseGenerator::OnGestureRecognized(xn::GestureGenerator&,
                                                                             const XnChar* gesture, const XnPoint3D*,
                                                                             const XnPoint3D* end, void* cookie) {
  const std::lock_guard lock(ModuleMutex());
  auto& node = *static_cast<UlvSkeletonSelectionPoseGenerator*>(cookie);
  UlvGesturePose* pose = node.FindGesturePose(gesture);
  const XnUserID user = node.GetUserAtPoint(*end);
  if (!pose || user == 0 || !pose->users.contains(user)) return;
  pose->users[user] = node.m_nFrameTime;  // first, for a handler may stop the detection
  node.RaisePoseDetected(pose->name.c_str(), user);
}

void XN_CALLBACK_TYPE UlvSkeletonSelectionPoseGenerator::OnGestureProgress(xn::GestureGenerator&, const XnChar* gesture,
                                                                           const XnPoint3D* position, XnFloat,
                                                                           void* cookie) {
  const std::lock_guard lock(ModuleMutex());
  auto& node = *static_cast<UlvSkeletonSelectionPoseGenerator*>(cookie);
  const UlvGesturePose* pose = node.FindGesturePose(gesture);
  const XnUserID user = node.GetUserAtPoint(*position);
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
