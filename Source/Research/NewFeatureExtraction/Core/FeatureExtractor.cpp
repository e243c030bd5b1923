/*
 * Sets up the tracking stages of one user and moves him between not tracking, calibrating and
 * tracking. The resets are nested: ForgetPose drops the pose and the state of the trackers,
 * ResetTracking also the last sight, ResetCalibration also the body's measurements, and Reset also
 * stops the pose detection. SetMode applies them on a change of mode. With a learned model,
 * calibration goes through the learned search instead of Mode::Calibrating.
 */
#include "Research/NewFeatureExtraction/Core/FeatureExtractor.h"

#include <utility>

#include "Research/NewFeatureExtraction/Calibration/CalibrationBlob.h"

// The stages take their settings from m_settings, so it must be declared before them, and m_shared
// before it. m_pLearnedSearch stays null without a model, which the other methods test for.
FeatureExtractor::FeatureExtractor(FeatureExtractorSharedData& shared, XnUserID id)
    : m_shared(shared),
      m_settings(shared.settings),
      m_segmentGraph(m_settings.SSE),
      m_calibration(m_settings.calibration, m_settings.calibrationControl.OverrideHeight),
      m_handFilter(m_settings.handFilter, !m_settings.candidates.useMedialAxisForExtremes),
      m_medialAxis(m_settings.medialAxis),
      m_torsoDetector(m_settings.resolutions),
      m_bodySegmentation(m_settings.bodySegmentation, m_settings.resolutions),
      m_armTracker(m_settings.armTracker, m_settings.resolutions.bodySegmentationRes),
      m_legTracker(m_settings.legTracker, m_settings.resolutions.legTrackerRes),
      m_headTracker(m_settings.headTracker, m_settings.candidates.useTrackedCandidates),
      m_torsoSegmentation(m_settings.torsoSegmentation, m_settings.resolutions.torsoSegmentationRes),
      m_bodyPartDetector(m_settings.bodyPartDetector, m_settings.candidates,
                         m_settings.resolutions.bodyPartDetectorRes),
      m_torsoModelJob(m_settings),
      m_torsoFitting(m_settings.torsoFitting, m_settings.torsoCandidates, m_settings.resolutions),
      m_torsoCandidates(m_settings.torsoCandidates),
      m_poseAssembly(m_settings.candidates, m_settings.legTracker, m_settings.legDetector2, m_settings.legDetector3),
      m_poseScoring(m_settings.poseScoring, m_settings.poseChoice),
      m_windowedPoseOptimizer(m_settings.windowedPoseOptimizer, m_settings.poseChoice, m_settings.poseScoring) {
  m_user.id = static_cast<int>(id);
  m_calibrationData.body = m_settings.bodyParameters;
  m_motionModel.settings = m_settings.motionModel;
  if (shared.lbsModel)
    m_pLearnedSearch = std::make_unique<LearnedSearchStage>(*shared.lbsModel, m_settings.lbs, m_settings.SSE);
  m_calibration.BeginComparison(SensorDataStore::Instance().RecordingSource(), m_user.id);
}

void FeatureExtractor::StartPoseDetection() {
  // A repeated start keeps the running detection with its latch; a new one begins from defaults.
  if (!m_poseDetection.on) m_poseDetection = {.on = true};
}

void FeatureExtractor::RequestCalibration() {
  if (IsCalibrated()) {
    EndCalibration(true);
  } else if (m_pLearnedSearch) {
    // This way the mode stays as it was; m_bLbsMode marks the calibration instead.
    m_bLbsMode = true;
    SignalCalibrationStart();
  } else {
    SetMode(Mode::Calibrating);
  }
}

// A user who is not calibrating loses his pose and last sight but keeps his mode. Otherwise
// SetMode ends the calibration as failed, unless the learned search ran it, when everything
// measured is dropped.
void FeatureExtractor::AbortCalibration() {
  if (m_pLearnedSearch && IsCalibrating()) return ResetCalibration();
  ResetTracking();
  if (IsCalibrating()) SetMode(Mode::NotTracking);
}

void FeatureExtractor::StartTracking() {
  // The learned search stands in only while there is no valid calibration.
  m_bLbsMode = m_pLearnedSearch && !m_calibrationData.valid;
  m_nMode = Mode::Tracking;
  m_output.ClearConfidences(ChosenSkeleton());
}

// The pose is dropped here because SetMode returns at once if the mode is NotTracking already, and
// would then reset nothing.
void FeatureExtractor::StopTracking() {
  // The search has a pose also for a user who is not tracked.
  if (std::exchange(m_bLbsMode, false)) m_chosenPose.reset();
  SetMode(Mode::NotTracking);
}

void FeatureExtractor::ResetCalibration() {
  ResetTracking();
  if (m_pLearnedSearch) m_pLearnedSearch->Reset();
  m_bLbsMode = m_bChosenInLbsMode = false;
  m_calibration.Reset();
  m_calibrationState = {};
  m_calibrationData.valid = m_calibrationData.torsoModel.valid = false;
  m_calibrationData.failureBits = 0;
  BodyParameters& body = m_calibrationData.body;
  // Only these measured values go back to 0; the other body parameters stay.
  body.heightStd = body.heightStdTolerance = body.shoulderWidthStd = 0;
  m_poseDetection.inPoseLatched = false;
  m_stamp = {};
  // Comes last, so that SetMode's check for a running calibration sees the cleared state.
  SetMode(Mode::NotTracking);
}

void FeatureExtractor::Reset() {
  ResetCalibration();
  StopPoseDetection();
}

std::optional<std::string> FeatureExtractor::SaveCalibrationData() const {
  return WriteCalibrationBlob(m_calibrationData);
}

bool FeatureExtractor::LoadCalibrationData(std::string_view blob) {
  // Read into a separate object, so a blob that is refused leaves the present calibration
  // untouched.
  std::optional<CalibrationData> loaded = ReadCalibrationBlob(blob, m_settings.bodyParameters);
  if (!loaded) return false;
  m_calibrationData = std::move(*loaded);
  m_calibrationState.bodyMeasured = true;
  m_calibrationState.torsoBuildRunning = false;
  ResetTracking();
  // Needs the loaded body, and follows ResetTracking because that resets the output too.
  m_output.ResetToRestPose(m_calibrationData.body, {0, 0, 0});
  return true;
}

// Setting the same mode again has no effect. A change to Tracking keeps the pose, while a change
// to either other mode forgets it.
void FeatureExtractor::SetMode(Mode mode) {
  if (mode == m_nMode) return;
  m_nMode = mode;
  if (mode != Mode::Tracking) ResetTracking();
  if (mode == Mode::NotTracking && IsCalibrating()) EndCalibration(false);
}

// Forgets where the body was and how it stood, and keeps what it is like.
void FeatureExtractor::ResetTracking() {
  ForgetPose();
  m_lastSight.reset();
}

// When he is seen again he may stand anywhere.
void FeatureExtractor::LoseSight() {
  if (m_chosenPose) ForgetPose();
  // Unlike ResetTracking, this keeps the last sight and only marks it as interrupted.
  if (m_lastSight) m_lastSight->wasHidden = true;
}

// Leaves mode, calibration and last sight alone, so LoseSight can use it in the middle of
// tracking.
void FeatureExtractor::ForgetPose() {
  m_chosenPose.reset();
  m_previousPose.reset();
  m_motionModel.Reset();
  m_headVisibility = {};
  m_armTracker.Reset();
  m_legTracker.Reset();
  m_windowedPoseOptimizer.Reset();
  m_trackerSync.Reset();
  m_output.ResetTracking();
  if (m_pLearnedSearch) m_pLearnedSearch->ResetTracking();
}

// The stamp and failure bits are read at the moment of the call, and ResetCalibration clears both,
// so an event about a failure has to be sent before it.
void FeatureExtractor::Notify(FeatureExtractorEventKind kind, bool success) {
  m_shared.events.Notify({kind, static_cast<XnUserID>(m_user.id), m_stamp, m_calibrationData.failureBits, success});
}
