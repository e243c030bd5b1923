/*
 * Takes one user through a frame, from his silhouette and last pose to a newly chosen pose and the
 * skeleton that is put out. Update prepares the frame, RunStages runs the stages so that each
 * finds the results it needs, and the progress events follow. The chosen pose links the frames:
 * until ChoosePose replaces it, it is the last frame's, and RunTracking copies it to
 * m_previousPose to follow the body from there. While m_bLbsMode holds, the learned search
 * supplies the skeleton until the tracker can choose a pose of its own.
 */
#include "Research/NewFeatureExtraction/BodyParts/LegSideConfidence.h"
#include "Research/NewFeatureExtraction/Core/FeatureExtractor.h"
#include "Research/NewFeatureExtraction/Model/TrackerDebugLog.h"
#include "SceneAnalysis/SceneAnalyzer.h"
#include "SensorUtilities/Frames/FrameGap.h"

void FeatureExtractor::Update(const FrameStamp& stamp) {
  // This must come before the new stamp is stored, as it compares the two. SetUser has already
  // brought this frame's user, while the chosen pose is still the last one.
  if (GapBetween(m_stamp.timestamp, stamp.timestamp) != 0 && HasWalkedOn()) LoseSight();
  m_stamp = stamp;
  m_bContoursTraced = false;
  m_calibrationData.failureBits = 0;
  const TrackerFrame frame{.id = stamp.id,
                           .timestamp = stamp.timestamp,
                           .workLevel = m_shared.workLevel,
                           .levels = m_shared.levels,
                           .store = SensorDataStore::Instance(),
                           .sceneLabels = m_shared.sceneAnalyzer->Labels(),
                           .edges = m_shared.edges,
                           .floor = m_shared.floor,
                           .user = m_user,
                           .body = m_calibrationData.body};
  TrackerDebugLog::Line("Frame ", frame.id, ", user ", frame.user.id);
  RunStages(frame);
  if (m_chosenPose) TrackerDebugLog::Line(*m_chosenPose);
  // Asked after the stages, since they or a listener may have ended the measuring in this frame.
  if (IsBeingMeasured()) Notify(FeatureExtractorEventKind::CalibrationInProgress);
  NotifyTrackingEvents(frame);
}

// Is he so far from his last pose that it would be fitted to whatever stands there?
bool FeatureExtractor::HasWalkedOn() const {
  // A distance of 350 counts as walked on, exactly 300 does not. Without a chosen pose the answer
  // is false, as there is nothing to lose.
  constexpr float StepMm = 300;
  return m_chosenPose && Distance3(m_user.com, m_chosenPose->pose.torso.origin) > StepMm;
}

void FeatureExtractor::RunStages(const TrackerFrame& frame) {
  // The search goes first because the body measurement in this mode works from its result. The
  // flag is read anew at each step: a listener's request or HandOverFromLbs can change it within
  // the frame.
  if (m_bLbsMode) UpdateLbsDetection(frame);
  m_candidates.Clear();
  // Done before the test for pixels, so that a calibration can still run out of time when the user
  // has vanished.
  UpdateBodyMeasurement(frame);
  if (!frame.user.HasPixels()) {
    LoseSight();
  } else if (IsTrackingGateOpen()) {
    Preprocess(frame);
    if (m_bLbsMode) RunLbs(frame);
    RunTracking(frame);
    DetectBodyParts(frame);
    // Needs the torso from Preprocess and the heads from DetectBodyParts, and comes before
    // CanChoosePose because it can make the torso model valid. In the other mode RunLbs has done
    // this already.
    if (!m_bLbsMode) UpdateTorsoModelCreation(frame);
    if (CanChoosePose()) ChoosePose(frame);
  }
  FinishFrame(frame);
}

// Calibrating is enough here, since the torso model is built behind this gate; choosing a pose
// takes Tracking as well. The last condition closes it when the search runs in every frame and its
// output is preferred.
bool FeatureExtractor::IsTrackingGateOpen() const {
  return m_nMode != Mode::NotTracking &&
         (m_calibrationState.bodyMeasured || m_settings.calibrationControl.computePoseBeforeCalibration) &&
         !(m_settings.lbs.RunLBSEveryFrame && m_settings.lbs.PreferLBSOutput);
}

bool FeatureExtractor::CanChoosePose() const {
  return m_nMode == Mode::Tracking && m_calibrationData.torsoModel.valid &&
         (m_calibrationData.valid || m_settings.calibrationControl.computePoseBeforeCalibration);
}

// Finds what the silhouette tells by itself.
void FeatureExtractor::Preprocess(const TrackerFrame& frame) {
  // The torso detector reads the hand filter's result, so the filter runs before it.
  m_handFilter.Update(frame);
  m_medialAxis.Update(frame);
  // The search's skeleton guides the detection until the tracker has chosen a pose itself. After
  // that the silhouette is used even if the search stays in charge, unless the torso model is to
  // be built in every frame.
  if (m_bLbsMode && (!m_bChosenInLbsMode || m_settings.lbs.BuildTorsoModelEveryFrame))
    m_torsoDetector.DetectFromSkeleton(frame, m_handFilter.Result(), m_pLearnedSearch->Skeleton());
  else
    m_torsoDetector.DetectFromSilhouette(frame, m_handFilter.Result());
}

// Finds what follows from the pose of the frame before.
void FeatureExtractor::RunTracking(const TrackerFrame& frame) {
  const TorsoModel& torsoModel = m_calibrationData.torsoModel;
  // The prediction for this time must be ready before segmentation and trackers use the motion
  // model.
  m_motionModel.Predict(frame.timestamp);
  // The learned search's pose is followed only once there is a model for it.
  const bool canFollow = !m_bLbsMode || m_calibrationData.valid;
  m_previousPose = canFollow ? m_chosenPose : std::nullopt;
  // ChoosePose reads the body labels, so they are made without a pose too. The tracked head stays
  // empty, as Clear left it.
  if (!m_previousPose) {
    m_bodySegmentation.Run(frame, {}, m_motionModel, torsoModel);
    return;
  }
  const SkeletonPose& previous = m_previousPose->pose;
  if (torsoModel.valid) m_bodySegmentation.Run(frame, previous, m_motionModel, torsoModel);
  const BodyLabels& labels = m_bodySegmentation.Labels();
  m_armTracker.Update(frame, previous, m_motionModel, labels);
  m_legTracker.Update(frame, previous, m_motionModel, labels, torsoModel);
  m_candidates.trackedHead =
      m_headTracker.Update(frame, *m_previousPose, m_motionModel, labels, m_headVisibility, m_candidates.parts.heads);
  // The facing is the negated column of the last orientation: (0, 0, 1) becomes (0, 0, -1). It is
  // applied to the torso that Preprocess has just detected, before the fitting reads it.
  m_torsoDetector.FixFacing(-GetColumn(previous.torso.orientation, 2));
  m_torsoSegmentation.Update(frame, previous.torso, torsoModel);
}

void FeatureExtractor::DetectBodyParts(const TrackerFrame& frame) {
  // m_chosenPose is not yet this frame's choice here, but the last one or the search's skeleton.
  const DetectionGate gate{m_calibrationData.valid, IsInLbsMode(), m_chosenPose.has_value()};
  m_bodyPartDetector.Update(frame, gate, m_medialAxis.Result(), m_handFilter.Result(), m_candidates.parts);
  // The head tracker has used the old value already; this one is for the torso fitting that
  // follows and for the next frame.
  if (m_previousPose)
    m_headVisibility.CheckHeadAboveTopEdge(frame, m_previousPose->pose);
  else
    m_headVisibility = {};
}

// From the torso outwards: torsos, heads on them, limbs on those, and of all these poses one.
void FeatureExtractor::ChoosePose(const TrackerFrame& frame) {
  const TorsoModel& torsoModel = m_calibrationData.torsoModel;
  const BodyLabels& labels = m_bodySegmentation.Labels();
  const Frame3D* learnedTorso = m_bLbsMode ? &m_pLearnedSearch->Skeleton().pose.torso : nullptr;
  const XnMatrix3X3* orientationWhenHidden = OrientationWhenHidden(frame.timestamp);
  auto& [parts, trackedHead, fittedTorso] = m_candidates;
  // The fitted torso goes in and comes out: RunLbs or UpdateTorsoModelCreation may have filled it
  // before.
  m_torsoFitting.FitTorso(
      {frame, torsoModel, m_torsoDetector.Result(), m_handFilter.Result(), labels, parts, trackedHead, m_headVisibility,
       m_armTracker.Arms(), m_motionModel, m_previousPose, learnedTorso, orientationWhenHidden},
      fittedTorso);
  UpdateLegSideConfidence(m_settings.legTracker, frame, fittedTorso, labels, m_armTracker.Arms(), m_legTracker.Legs());

  const auto torsos =
      m_torsoCandidates.Update(fittedTorso, m_torsoDetector.Result().frame, m_previousPose, m_motionModel);
  const auto partialPoses = m_partialPoses.Update(frame, torsos, parts.heads, trackedHead);
  if (m_settings.candidates.addLegDetector3Candidates) TraceContours(frame);
  const auto poses = m_poseAssembly.BuildPoseCandidates(
      {frame, parts, m_armTracker.Arms(), m_legTracker.Legs(), m_previousPose, m_motionModel, m_trackerSync.Facing(),
       m_shared.jointLimits, m_segmentGraph.Result()},
      partialPoses);
  const auto scores = m_poseScoring.Update(frame, torsoModel, m_handFilter.Result().tips, PreviousSkeleton(), poses);
  // If no pose is chosen, the next frame has no previous pose and must start from detection.
  m_chosenPose = m_windowedPoseOptimizer.Update(poses, scores, frame.body);
  // The short initialiser also sets wasHidden back to false, so OrientationWhenHidden returns null
  // until the user is marked as hidden again.
  if (m_chosenPose && m_chosenPose->head.m_nPlacement == HeadPlacement::Tracked)
    m_lastSight = {m_chosenPose->pose.torso.orientation, frame.timestamp};
  if (m_bLbsMode) HandOverFromLbs();
}

// For somebody who was hidden, until his head is followed again; null once he may have turned.
const XnMatrix3X3* FeatureExtractor::OrientationWhenHidden(uint64_t now) const {
  constexpr uint64_t LongestMicroseconds = 2'000'000;
  // Two seconds: a sight at 5,000,000 still serves at 7,000,000 but not one microsecond later. A
  // time before the sight wraps round to a huge difference and gives null too.
  const bool isKnown = m_lastSight && m_lastSight->wasHidden && now - m_lastSight->timestamp <= LongestMicroseconds;
  return isKnown ? &m_lastSight->torsoOrientation : nullptr;
}

// Runs also without a pose: the skeletons then lose their confidence.
void FeatureExtractor::FinishFrame(const TrackerFrame& frame) {
  if (m_chosenPose) m_headVisibility.CheckHeadReacquired(*m_chosenPose, frame.body);
  if (m_bLbsMode) return FinishFrameLbsMode(frame);
  // The sync runs before the output, which takes the facing from it.
  m_trackerSync.Update(frame, m_chosenPose, m_bodySegmentation.Labels(), m_calibrationData.torsoModel, m_armTracker,
                       m_legTracker, m_motionModel);
  m_output.FinishFrameTrackingMode(ChosenSkeleton(), PreviousSkeleton(), m_trackerSync.Facing(), frame.id, frame.body,
                                   ModuleOutputSettings());
  m_output.ValidateFrameOutput(ChosenSkeleton());
}
