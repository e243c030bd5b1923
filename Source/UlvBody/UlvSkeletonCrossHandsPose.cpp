/*
 * Adds a pose of crossed hands to the user node, found frame by frame in the joints of tracked
 * users. m_watched keeps the users asked for with their tracks; UpdatePoses first judges them into
 * m_findings, and ReportFindings raises the events afterwards, when handlers may change m_watched
 * without disturbing the loop over it. Other pose names go on to the base class.
 */
#include "UlvBody/UlvSkeletonCrossHandsPose.h"

#include <utility>

#include "NodeUtilities/NodeGuard.h"

UlvSkeletonCrossHandsPose::UlvSkeletonCrossHandsPose(const xn::DepthGenerator& depth, const xn::SceneAnalyzer& scene,
                                                     const XnChar* configurationDir)
    : UlvSkeletonGenerator(depth, scene, configurationDir) {
  AddPose(CrossHandsPose);
}

XnStatus UlvSkeletonCrossHandsPose::StartPoseDetection(const XnChar* pose, XnUserID user) {
  if (!IsPose(pose, CrossHandsPose)) return UlvSkeletonGenerator::StartPoseDetection(pose, user);
  // A user who is watched already keeps his tracks and pose state, so asking twice changes
  // nothing.
  m_watched.try_emplace(user);
  return XN_STATUS_OK;
}

XnStatus UlvSkeletonCrossHandsPose::StopPoseDetection(XnUserID user) {
  m_watched.erase(user);
  return UlvSkeletonGenerator::StopPoseDetection(user);
}

XnStatus UlvSkeletonCrossHandsPose::StopSinglePoseDetection(XnUserID user, const XnChar* pose) {
  if (!IsPose(pose, CrossHandsPose)) return UlvSkeletonGenerator::StopSinglePoseDetection(user, pose);
  if (m_watched.erase(user) == 0) return XN_STATUS_NO_MATCH;
  return XN_STATUS_OK;
}

XnStatus UlvSkeletonCrossHandsPose::StopTracking(XnUserID user) {
  return RunGuarded(Name, [&]() -> XnStatus {
    if (const XnStatus status = UlvSkeletonGenerator::StopTracking(user); status != XN_STATUS_OK) return status;
    if (const auto found = m_watched.find(user); found != m_watched.end()) {
      // Joints from before the stop must not count for a later tracking, and a pose still held is
      // reported as left.
      found->second.tracks.Clear();
      LeavePose(user, found->second);
    }
    return XN_STATUS_OK;
  });
}

void UlvSkeletonCrossHandsPose::UpdatePoses() {
  m_findings.clear();
  for (auto& [user, watch] : m_watched) {
    Finding finding{user, std::nullopt};
    if (IsTracking(user)) finding.verdict = watch.tracks.Update(GetHandsAndElbows(user), m_nFrameTime);
    m_findings.push_back(finding);
  }
  ReportFindings();
}

// A joint that the application has not made active has confidence 0.
UlvCrossHandsTracks::Joints UlvSkeletonCrossHandsPose::GetHandsAndElbows(XnUserID user) {
  UlvCrossHandsTracks::Joints joints{};
  GetSkeletonJointPosition(user, XN_SKEL_LEFT_HAND, joints[UlvCrossHandsTracks::LeftHand]);
  GetSkeletonJointPosition(user, XN_SKEL_RIGHT_HAND, joints[UlvCrossHandsTracks::RightHand]);
  GetSkeletonJointPosition(user, XN_SKEL_LEFT_ELBOW, joints[UlvCrossHandsTracks::LeftElbow]);
  GetSkeletonJointPosition(user, XN_SKEL_RIGHT_ELBOW, joints[UlvCrossHandsTracks::RightElbow]);
  return joints;
}

// One kind of event after the other. A handler may stop the detection for anybody meanwhile.
void UlvSkeletonCrossHandsPose::ReportFindings() {
  using enum UlvCrossHandsTracks::Verdict;
  const auto forEach = [&](auto report) {
    for (const auto& [user, verdict] : m_findings)
      if (const auto found = m_watched.find(user); found != m_watched.end()) report(user, verdict, found->second);
  };
  forEach([&](XnUserID user, auto verdict, Watch&) {
    // Unsure counts as an error here but not as leaving below: the verdicts Crossed, Unsure,
    // NotCrossed send detected, then error, then error and left.
    if (verdict == NotCrossed || verdict == Unsure)
      RaisePoseInProgress(CrossHandsPose, user, XN_POSE_DETECTION_STATUS_ERROR);
  });
  forEach([&](XnUserID user, auto verdict, Watch& watch) {
    if (verdict != Crossed) return;
    // Set before the event: its handler may stop the detection, which erases this watch, or the
    // tracking, whose LeavePose needs the flag to report the end.
    watch.isInPose = true;
    RaisePoseDetected(CrossHandsPose, user);
  });
  forEach([&](XnUserID user, auto verdict, Watch& watch) {
    if (verdict == NotCrossed) LeavePose(user, watch);
  });
  forEach([&](XnUserID user, auto verdict, Watch&) {
    if (!verdict) RaisePoseInProgress(CrossHandsPose, user, XN_POSE_DETECTION_STATUS_NO_TRACKING);
  });
}

void UlvSkeletonCrossHandsPose::LeavePose(XnUserID user, Watch& watch) {
  // The flag falls before the event, so one stay in the pose is left once, even if the handler
  // stops the tracking.
  if (std::exchange(watch.isInPose, false)) RaisePoseLeft(CrossHandsPose, user);
}
