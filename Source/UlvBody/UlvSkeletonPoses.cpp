#include <algorithm>
#include <cstring>

#include "SensorUtilities/Reports/Log.h"
#include "UlvBody/UlvSkeletonGenerator.h"

namespace {

XnPoseDetectionStatus PoseStatusOfFailure(uint32_t bits) {
  if (bits == 0) return XN_POSE_DETECTION_STATUS_OK;
  if (bits & CalibrationFailure::NoUser) return XN_POSE_DETECTION_STATUS_ERROR;
  if (bits & CalibrationFailure::TopFOV) return XN_POSE_DETECTION_STATUS_TOP_FOV;
  if (bits & CalibrationFailure::SideFOV) return XN_POSE_DETECTION_STATUS_SIDE_FOV;
  return XN_POSE_DETECTION_STATUS_ERROR;
}

}  // namespace

// The caller does not tell how much room he has; the calibration pose has always fitted.
XnStatus UlvSkeletonGenerator::GetAvailablePoses(XnChar** names, XnUInt32& count) {
  return GetAllAvailablePoses(names, static_cast<XnUInt32>(std::strlen(CalibrationPose)) + 1, count);
}

// A name is never cut: to find out whether a pose is supported, the framework compares it with these at its own length.
XnStatus UlvSkeletonGenerator::GetAllAvailablePoses(XnChar** names, XnUInt32 nameLength, XnUInt32& count) {
  if (count == 0) return XN_STATUS_ERROR;
  count = std::min(count, GetNumberOfPoses());
  for (XnUInt32 i = 0; i < count && nameLength > 0; ++i)
    std::strcpy(names[i], m_poseNames[i].size() < nameLength ? m_poseNames[i].c_str() : "");
  return XN_STATUS_OK;
}

XnStatus UlvSkeletonGenerator::StartPoseDetection(const XnChar* pose, XnUserID user) {
  FeatureExtractor* tracker = m_trackers.FindUser(user);
  if (!tracker || !IsPose(pose, CalibrationPose) || !CheckDepthMode("Start pose detection")) return XN_STATUS_ERROR;
  tracker->StartPoseDetection();
  return XN_STATUS_OK;
}

XnStatus UlvSkeletonGenerator::StopPoseDetection(XnUserID user) {
  return UlvSkeletonGenerator::StopSinglePoseDetection(user, CalibrationPose);
}

XnStatus UlvSkeletonGenerator::StopSinglePoseDetection(XnUserID user, const XnChar* pose) {
  FeatureExtractor* tracker = m_trackers.FindUser(user);
  if (!tracker || !IsPose(pose, CalibrationPose)) return XN_STATUS_ERROR;
  tracker->StopPoseDetection();
  return XN_STATUS_OK;
}

// The calibration pose raises the two forms of an event in the other order than the other poses do.
void UlvSkeletonGenerator::OnCalibrationPoseDetected(XnUserID user) {
  LogLine(Name, XN_LOG_VERBOSE) << "Pose detected for user " << user << '\n';
  m_poseEvents.RaiseStart(CalibrationPose, user);
  m_poseDetectedEvent.Raise(CalibrationPose, user);
}

void UlvSkeletonGenerator::OnCalibrationPoseLeft(XnUserID user) {
  m_poseEvents.RaiseEnd(CalibrationPose, user);
  m_outOfPoseEvent.Raise(CalibrationPose, user);
}

void UlvSkeletonGenerator::OnCalibrationPoseInProgress(XnUserID user, uint32_t failureBits) {
  RaisePoseInProgress(CalibrationPose, user, PoseStatusOfFailure(failureBits));
}

void UlvSkeletonGenerator::RaisePoseDetected(const char* pose, XnUserID user) {
  m_poseDetectedEvent.Raise(pose, user);
  m_poseEvents.RaiseStart(pose, user);
}

void UlvSkeletonGenerator::RaisePoseLeft(const char* pose, XnUserID user) {
  m_outOfPoseEvent.Raise(pose, user);
  m_poseEvents.RaiseEnd(pose, user);
}

void UlvSkeletonGenerator::RaisePoseInProgress(const char* pose, XnUserID user, XnPoseDetectionStatus status) {
  m_poseInProgressEvent.Raise(pose, user, status);
}
