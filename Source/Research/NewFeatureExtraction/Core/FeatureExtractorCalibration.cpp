/*
 * Measures a user's body from the calibration pose, reports how the calibration goes, and watches
 * for the pose on behalf of applications. UpdateBodyMeasurement comes early in a frame and may
 * start a calibration, fail it or settle the body; UpdateTorsoModelCreation follows once torso and
 * heads are detected, and can end it with success. The pose events come after the stages. These
 * steps share m_calibrationState and m_calibrationData, which a listener's request may change from
 * inside an event, so the calibration's flags are written before it is sent.
 */
#include <utility>

#include "Research/NewFeatureExtraction/Core/FeatureExtractor.h"
#include "Research/NewFeatureExtraction/Model/FrameCut.h"
#include "Research/NewFeatureExtraction/Model/TrackerDebugLog.h"
#include "Research/NewFeatureExtraction/Torso/DefaultTorsoModel.h"
#include "SceneAnalysis/SceneAnalyzer.h"

namespace {

int32_t FramesSince(uint32_t earlier, const TrackerFrame& frame) {
  // The unsigned difference is read as signed: 100 to 103 gives 3, while an earlier id that lies
  // ahead, as after a restart at 2, gives -98 and does not look like a long wait.
  return static_cast<int32_t>(frame.id - earlier);
}

}  // namespace

// True from the request until the torso has been measured; the pose must be held so long.
bool FeatureExtractor::IsBeingMeasured() const {
  // Without the test of torsoBuildRunning, the pose would still be watched during the build, and
  // leaving it could fail the calibration.
  return m_nMode != Mode::NotTracking && !m_calibrationData.valid && !m_calibrationState.torsoBuildRunning;
}

bool FeatureExtractor::IsMeasurementDue() const {
  // Here the body comes from the search's skeleton, even if the pose detection is on.
  if (m_bLbsMode) return false;
  return m_settings.calibrationControl.alwaysRunCalibration || m_poseDetection.on || IsBeingMeasured();
}

uint32_t FeatureExtractor::CutFailureBits(const TrackerFrame& frame) const {
  const int resolution = m_settings.resolutions.handFilterRes;
  return FrameCutFailureBits(frame.levels[resolution].region, frame.user.boundsPix[resolution]);
}

// Whether the user holds the pose in this frame, and is in full view.
bool FeatureExtractor::IsInCalibrationPose(const TrackerFrame& frame) const {
  return m_calibration.Pose().IsHeldIn(frame.id, m_settings.calibrationControl.strictCalibrationPose) &&
         CutFailureBits(frame) == 0;
}

// Does its work once in a frame, for the first stage that needs the contours.
void FeatureExtractor::TraceContours(const TrackerFrame& frame) {
  // Update clears the flag for each frame. UpdateBodyMeasurement and ChoosePose may both ask; the
  // exchange lets the earlier one trace.
  if (!std::exchange(m_bContoursTraced, true))
    m_segmentGraph.Update(frame, &m_shared.sceneAnalyzer->Users().GetUser(frame.user.id));
}

void FeatureExtractor::UpdateBodyMeasurement(const TrackerFrame& frame) {
  if (IsMeasurementDue()) {
    TraceContours(frame);
    // The bits add up over the frame, so 1 from the estimate and 4 from the cut give 5. Update
    // starts them at zero.
    m_calibrationData.failureBits |= m_calibration.EstimateFromFrames(frame, m_segmentGraph.Result()).failureBits;
    m_calibrationData.failureBits |= CutFailureBits(frame);
    TrackerDebugLog::Line("CalibrationFailure bits: ", m_calibrationData.failureBits);
  }
  // This stands before the next test because FinishCalibration makes its own, and may be due in
  // every frame by its setting.
  if (m_bLbsMode) return MeasureFromLbsSkeleton(frame);
  if (!IsBeingMeasured()) return;

  // CanChoosePose needs a valid torso model, so a provisional one is made. Once it is valid this
  // is skipped, or the output would fall back to the rest pose in each frame.
  if (m_settings.calibrationControl.computePoseBeforeCalibration && !m_calibrationData.torsoModel.valid)
    UseDefaultTorsoModel();
  WatchCalibrationPose(frame);
  // Read after the watch, as a listener may have loaded a calibration during its event.
  if (!m_calibrationState.bodyMeasured) FinalizeBodyParameters(frame);
}

void FeatureExtractor::UseDefaultTorsoModel() {
  BuildDefaultTorsoModel(m_calibrationData.body, m_settings, m_calibrationData.torsoModel);
  m_output.ResetToRestPose(m_calibrationData.body, {0, 0, 0});
}

// A calibration starts with the pose, and fails when that is left for too long.
void FeatureExtractor::WatchCalibrationPose(const TrackerFrame& frame) {
  const CalibrationControlSettings& control = m_settings.calibrationControl;
  // Each frame in the pose restarts the count. With a threshold of 10 and the pose last held in
  // frame 200, frame 210 still passes and frame 211 fails the calibration.
  if (control.autoCalibrate && IsInCalibrationPose(frame)) {
    m_calibrationState.lastFrameInPose = frame.id;
    if (!IsCalibrating()) SignalCalibrationStart();
  } else if (IsCalibrating() &&
             FramesSince(m_calibrationState.lastFrameInPose, frame) > control.calibrationEventNoDetectionThreshold) {
    EndCalibration(false);
  }
}

void FeatureExtractor::FinalizeBodyParameters(const TrackerFrame& frame) {
  // A configured body is taken at once, without the pose. A measured one needs both an accepted
  // measurement and the pose in this very frame; otherwise the next frame tries again.
  if (!m_settings.calibrationControl.autoBodyParameters) {
    m_calibrationData.body = m_settings.bodyParameters;  // until now it may have been that of a loaded calibration
    m_calibration.FinalizeConfiguredBody(m_calibrationData.body);
  } else if (m_calibration.IsMeasurementAccepted() && IsInCalibrationPose(frame)) {
    m_calibration.FinalizeMeasuredBody(frame.store.RecordingSource(), m_calibrationData.body);
  } else {
    return;
  }
  // This ends the measuring and opens IsTrackingGateOpen within the same frame. What the tracking
  // had kept belongs to the former body, so it starts afresh.
  m_calibrationState.bodyMeasured = true;
  ResetTracking();
}

void FeatureExtractor::UpdateTorsoModelCreation(const TrackerFrame& frame) {
  const TorsoModelJob::Result result =
      m_torsoModelJob.Update(frame, m_calibration.Pose(), m_torsoDetector.Result(), m_candidates.parts.heads,
                             m_pLearnedSearch != nullptr, m_calibrationState, m_calibrationData);
  if (result.firstTorso) {
    m_candidates.fittedTorso = result.firstTorso;
    m_output.ResetToRestPose(frame.body, result.firstTorso->m_frame.origin);
  }
  // CanChoosePose is asked after this event, so it sees a mode that a listener has changed.
  if (result.calibrationEnded) EndCalibration(true);
}

void FeatureExtractor::SignalCalibrationStart() {
  m_calibrationState.calibrationStarted = true;
  Notify(FeatureExtractorEventKind::CalibrationStarted);
}

void FeatureExtractor::EndCalibration(bool success) {
  // Both flags fall before the event; clearing them afterwards would wipe out a calibration that a
  // listener has requested in answer.
  m_calibrationState.calibrationStarted = m_calibrationState.torsoBuildRunning = false;
  Notify(FeatureExtractorEventKind::CalibrationEnded, success);
}

void FeatureExtractor::NotifyTrackingEvents(const TrackerFrame& frame) {
  const CalibrationControlSettings& control = m_settings.calibrationControl;
  if (!m_poseDetection.on) return;
  if (control.autoCalibrate && IsInCalibrationPose(frame)) {
    if (!m_poseDetection.inPoseLatched) Notify(FeatureExtractorEventKind::PoseDetected);
    // After the event: a forced calibration, the usual answer, must not find the same pose once more.
    m_poseDetection.inPoseLatched = true;
    // Renewed while the pose is held, so a loss no longer than the threshold causes neither
    // OutOfPose nor a second PoseDetected.
    m_poseDetection.lastInPoseFrame = frame.id;
  } else if (m_poseDetection.inPoseLatched &&
             FramesSince(m_poseDetection.lastInPoseFrame, frame) > control.psiPoseDetectorNoDetectionThreshold) {
    m_poseDetection.inPoseLatched = false;
    Notify(FeatureExtractorEventKind::OutOfPose);
  }
  Notify(FeatureExtractorEventKind::PoseInProgress);
}
