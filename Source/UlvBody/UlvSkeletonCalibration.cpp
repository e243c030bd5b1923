/*
 * Runs a user's calibration from request to result and keeps finished calibrations in files,
 * numbered slots or a caller's buffer. Application calls find the user's tracker in m_trackers and
 * act on it; the tracker's reports come back through the OnCalibration methods, which turn failure
 * bits into a status and raise the events. m_heldFailureBits joins the two ways: while
 * StopCalibration has it set, an end report is put away there instead of raised. Handlers of these
 * events may lose the user, so a tracker has to be looked up again after them.
 */
#include <algorithm>
#include <charconv>
#include <cstring>
#include <utility>

#include "NodeUtilities/NodeGuard.h"
#include "SensorUtilities/Reports/Log.h"
#include "UlvBody/SkeletonCalibrationFile.h"
#include "UlvBody/UlvSkeletonGenerator.h"

namespace {

// Why a calibration fails. When there are several reasons, the first of this list is reported.
constexpr struct {
  uint32_t bit;
  const char* name;
  XnCalibrationStatus status;
} FailureReasons[] = {
    {CalibrationFailure::NoUser, "NoUser", XN_CALIBRATION_STATUS_NO_USER},
    {CalibrationFailure::TopFOV, "TopFOV", XN_CALIBRATION_STATUS_TOP_FOV},
    {CalibrationFailure::SideFOV, "SideFOV", XN_CALIBRATION_STATUS_SIDE_FOV},
    {CalibrationFailure::ArmProb, "ArmProb", XN_CALIBRATION_STATUS_ARM},
    {CalibrationFailure::HeadProb, "HeadProb", XN_CALIBRATION_STATUS_HEAD},
    {CalibrationFailure::TorsoProb, "TorsoProb", XN_CALIBRATION_STATUS_TORSO},
    {CalibrationFailure::PoseFailure, "PoseFailure", XN_CALIBRATION_STATUS_POSE},
    {CalibrationFailure::NonHuman, "NonHuman", XN_CALIBRATION_STATUS_TIMEOUT_FAIL},
};

// Goes through the table from the top, so ArmProb and TopFOV together give
// XN_CALIBRATION_STATUS_TOP_FOV. Empty when no listed bit is set; the callers have different
// answers to that.
std::optional<XnCalibrationStatus> StatusOfFailure(uint32_t bits) {
  for (const auto& reason : FailureReasons)
    if (bits & reason.bit) return reason.status;
  return {};
}

std::string CalibrationFailureString(uint32_t bits) {
  std::string text;
  for (const auto& reason : FailureReasons)
    if (bits & reason.bit) text.append(text.empty() ? "" : "|").append(reason.name);
  return text;
}

// The user in a property's name; what follows the number does not count.
std::optional<XnUserID> UserOfCalibrationProperty(std::string_view name) {
  constexpr std::string_view Prefix = "CalibrationData_";
  XnUserID user;
  if (!name.starts_with(Prefix)) return {};
  // "CalibrationData_12abc" gives 12. No digit after the prefix, a minus sign or a number too
  // large for XnUserID is an error and so means no user; from_chars then leaves the variable
  // unset, so it is read only after success.
  if (std::from_chars(name.data() + Prefix.size(), name.data() + name.size(), user).ec != std::errc()) return {};
  return user;
}

}  // namespace

XnStatus UlvSkeletonGenerator::GetCalibrationPose(XnChar* pose) {
  std::strcpy(pose, CalibrationPose);
  return XN_STATUS_OK;
}

XnBool UlvSkeletonGenerator::IsCalibrated(XnUserID user) {
  const ModuleLock lock;
  const FeatureExtractor* tracker = m_trackers.FindUser(user);
  return tracker && tracker->IsCalibrated();
}

XnBool UlvSkeletonGenerator::IsCalibrating(XnUserID user) {
  const ModuleLock lock;
  const FeatureExtractor* tracker = m_trackers.FindUser(user);
  return tracker && tracker->IsCalibrating();
}

// Refused for an unknown user and while depth frames are too small for skeletons. With force the
// old calibration is dropped before the tracking stops; without it the tracker gets the request
// with the old one still in place.
XnStatus UlvSkeletonGenerator::RequestCalibration(XnUserID user, XnBool force) {
  return RunGuarded(Name, [&]() -> XnStatus {
    FeatureExtractor* tracker = m_trackers.FindUser(user);
    if (!tracker || !CheckDepthMode("Request calibration")) return XN_STATUS_ERROR;
    LogLine(Name, XN_LOG_VERBOSE) << "Calibration requested for user " << user << '\n';
    if (force) tracker->ResetCalibration();
    // A calibration that is there already counts like a new one, which leaves him untracked. A pose may end with the
    // tracking, and he may be lost in its handler.
    StopTracking(user);
    tracker = m_trackers.FindUser(user);
    if (!tracker) return XN_STATUS_ERROR;
    tracker->RequestCalibration();
    return XN_STATUS_OK;
  });
}

// A calibration is stopped first and reported afterwards: a handler that answers with another abort, a reset or a load
// finds nothing left to stop.
XnStatus UlvSkeletonGenerator::AbortCalibration(XnUserID user) {
  return RunGuarded(Name, [&]() -> XnStatus {
    if (!IsCalibrating(user)) return XN_STATUS_ERROR;
    // IsCalibrating has just shown that the user has a tracker, which StopCalibration relies on.
    // If the tracker reports SideFOV while it stops, listeners get two ends:
    // XN_CALIBRATION_STATUS_MANUAL_ABORT, then XN_CALIBRATION_STATUS_SIDE_FOV. Without a listed
    // bit only the first is sent.
    const std::optional<XnCalibrationStatus> reason = StatusOfFailure(StopCalibration(user));
    OnCalibrationComplete(user, XN_CALIBRATION_STATUS_MANUAL_ABORT);
    if (reason) OnCalibrationComplete(user, *reason);
    return XN_STATUS_OK;
  });
}

XnStatus UlvSkeletonGenerator::Reset(XnUserID user) {
  return RunGuarded(Name, [&]() -> XnStatus {
    FeatureExtractor* tracker = m_trackers.FindUser(user);
    if (!tracker) return XN_STATUS_ERROR;
    // Asked before the reset, which may change the answer.
    const bool wasCalibrating = tracker->IsCalibrating();
    tracker->Reset();
    if (wasCalibrating) OnCalibrationComplete(user, XN_CALIBRATION_STATUS_MANUAL_RESET);
    return XN_STATUS_OK;
  });
}

// Stops a calibration without an event, and answers the failure bits of the tracker's report.
uint32_t UlvSkeletonGenerator::StopCalibration(XnUserID user) {
  LogLine(Name, XN_LOG_VERBOSE) << "Calibration aborted for user " << user << '\n';
  FeatureExtractor& tracker = *m_trackers.FindUser(user);
  // Any value here, 0 included, makes OnCalibrationEnded store its bits and return without an
  // event. 0 stays the answer if the tracker reports no end.
  m_heldFailureBits = 0;
  tracker.AbortCalibration();
  tracker.StopTracking();
  // Takes the bits and ends the holding in one step; left set, it would swallow the end report of
  // the next calibration.
  return *std::exchange(m_heldFailureBits, std::nullopt);
}

void UlvSkeletonGenerator::OnCalibrationStarted(XnUserID user) {
  LogLine(Name, XN_LOG_VERBOSE) << "Calibration started for user " << user << '\n';
  m_calibrationEvents.RaiseStart(user);
}

void UlvSkeletonGenerator::OnCalibrationInProgress(XnUserID user, uint32_t failureBits) {
  m_calibrationInProgressEvent.Raise(user, StatusOfFailure(failureBits).value_or(XN_CALIBRATION_STATUS_OK));
}

void UlvSkeletonGenerator::OnCalibrationEnded(XnUserID user, bool success, uint32_t failureBits) {
  LogLine(Name, XN_LOG_VERBOSE) << "Calibration ended " << (success ? "successfully" : "erroneously") << " ["
                                << CalibrationFailureString(failureBits) << "] for user " << user << '\n';
  if (m_heldFailureBits) {
    m_heldFailureBits = failureBits;
    return;
  }
  // A failure without a reason must not pass for a success, nor for an abort, after which applications give up.
  const XnCalibrationStatus status =
      success ? XN_CALIBRATION_STATUS_OK : StatusOfFailure(failureBits).value_or(XN_CALIBRATION_STATUS_POSE);
  // NonHuman leads to this status, and only without a reason above it in the table: with ArmProb
  // too the status is XN_CALIBRATION_STATUS_ARM and the tracker is left as it is. An end reported
  // during the stop goes to m_heldFailureBits, so listeners get one end.
  if (status == XN_CALIBRATION_STATUS_TIMEOUT_FAIL && IsCalibrating(user)) StopCalibration(user);
  OnCalibrationComplete(user, status);
}

// Tells both kinds of listener: first the start and end pairs, which learn just success or not,
// then those who registered for the status.
void UlvSkeletonGenerator::OnCalibrationComplete(XnUserID user, XnCalibrationStatus status) {
  m_calibrationEvents.RaiseEnd(user, XnBool{status == XN_CALIBRATION_STATUS_OK});
  m_calibrationCompleteEvent.Raise(user, status);
}

XnStatus UlvSkeletonGenerator::SaveCalibrationDataToFile(XnUserID user, const XnChar* path) {
  return RunGuarded(Name, [&]() -> XnStatus {
    const FeatureExtractor* tracker = m_trackers.FindUser(user);
    if (!tracker) return XN_STATUS_ERROR;
    // With HasLbs files are refused, while the slot methods answer OK without storing or loading
    // anything.
    if (m_trackers.HasLbs()) return XN_STATUS_NOT_IMPLEMENTED;
    if (path == nullptr) return XN_STATUS_NULL_INPUT_PTR;
    const std::optional<std::string> blob = tracker->SaveCalibrationData();
    if (!blob) return XN_STATUS_ERROR;
    return SkeletonCalibrationFile::Write(path, Description, *blob);
  });
}

XnStatus UlvSkeletonGenerator::LoadCalibrationDataFromFile(XnUserID user, const XnChar* path) {
  return RunGuarded(Name, [&]() -> XnStatus {
    if (!m_trackers.FindUser(user)) return XN_STATUS_ERROR;
    if (m_trackers.HasLbs()) return XN_STATUS_NOT_IMPLEMENTED;
    if (path == nullptr) return XN_STATUS_NULL_INPUT_PTR;
    // Comes before the file is read, so a running calibration ends even if the reading then fails.
    EndCalibrationBeforeLoad(user);
    std::string blob;
    const XnStatus status = SkeletonCalibrationFile::Read(path, Description, blob);
    return status == XN_STATUS_OK ? LoadCalibration(user, blob) : status;
  });
}

XnStatus UlvSkeletonGenerator::SaveCalibrationData(XnUserID user, XnUInt32 slot) {
  return RunGuarded(Name, [&]() -> XnStatus {
    const FeatureExtractor* tracker = m_trackers.FindUser(user);
    if (!tracker) return XN_STATUS_ERROR;
    if (m_trackers.HasLbs()) return XN_STATUS_OK;
    std::optional<std::string> blob = tracker->SaveCalibrationData();
    if (!blob) return XN_STATUS_ERROR;
    // Replaces what the slot held; a save that failed above leaves the old data there.
    m_slots[slot] = std::move(*blob);
    return XN_STATUS_OK;
  });
}

XnStatus UlvSkeletonGenerator::LoadCalibrationData(XnUserID user, XnUInt32 slot) {
  return RunGuarded(Name, [&]() -> XnStatus {
    if (!m_trackers.FindUser(user)) return XN_STATUS_ERROR;
    EndCalibrationBeforeLoad(user);
    if (m_trackers.HasLbs()) return XN_STATUS_OK;
    if (!IsCalibrationData(slot)) return XN_STATUS_ERROR;
    // The check above also keeps operator[] from adding an empty slot, which IsCalibrationData
    // would then report as filled.
    return LoadCalibration(user, m_slots[slot]);
  });
}

XnStatus UlvSkeletonGenerator::ClearCalibrationData(XnUInt32 slot) {
  return RunGuarded(Name, [&]() -> XnStatus {
    // With HasLbs the erase is not even tried and the answer is OK, in step with
    // SaveCalibrationData, which fills no slot then.
    if (!m_trackers.HasLbs() && m_slots.erase(slot) == 0) return XN_STATUS_NO_MATCH;
    return XN_STATUS_OK;
  });
}

XnBool UlvSkeletonGenerator::IsCalibrationData(XnUInt32 slot) {
  const ModuleLock lock;
  return m_slots.contains(slot);
}

// Like AbortCalibration, but the tracker's failure bits are dropped: listeners hear of the manual
// abort alone.
void UlvSkeletonGenerator::EndCalibrationBeforeLoad(XnUserID user) {
  if (!IsCalibrating(user)) return;
  StopCalibration(user);
  OnCalibrationComplete(user, XN_CALIBRATION_STATUS_MANUAL_ABORT);
}

XnStatus UlvSkeletonGenerator::LoadCalibration(XnUserID user, std::string_view blob) {
  FeatureExtractor* tracker = m_trackers.FindUser(user);
  if (!tracker || !tracker->LoadCalibrationData(blob)) return XN_STATUS_ERROR;
  return XN_STATUS_OK;
}

// "CalibrationData_%d": as much of that user's calibration as the buffer takes.
XnStatus UlvSkeletonGenerator::GetGeneralProperty(const XnChar* name, XnUInt32 size, void* buffer) const {
  const ModuleLock lock;
  if (name == nullptr) return XN_STATUS_NULL_INPUT_PTR;
  const std::optional<XnUserID> user = UserOfCalibrationProperty(name);
  const FeatureExtractor* tracker = user ? m_trackers.FindUser(*user) : nullptr;
  const std::optional<std::string> blob = tracker ? tracker->SaveCalibrationData() : std::nullopt;
  if (!blob) return XN_STATUS_ERROR;
  // With a size of 100, a blob of 4000 bytes is cut to 100 and one of 40 leaves 60 bytes of the
  // buffer untouched. Both answer OK.
  std::copy_n(blob->data(), std::min<std::size_t>(size, blob->size()), static_cast<char*>(buffer));
  return XN_STATUS_OK;
}
