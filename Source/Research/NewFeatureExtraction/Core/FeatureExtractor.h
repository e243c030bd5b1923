#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "Research/NewFeatureExtraction/BodyParts/BodyPartDetector.h"
#include "Research/NewFeatureExtraction/BodyParts/PartialPoses.h"
#include "Research/NewFeatureExtraction/BodyParts/PoseAssembly.h"
#include "Research/NewFeatureExtraction/BodyParts/TorsoCandidates.h"
#include "Research/NewFeatureExtraction/Calibration/Calibration.h"
#include "Research/NewFeatureExtraction/Core/FeatureExtractorSharedData.h"
#include "Research/NewFeatureExtraction/LearnedSearch/LearnedSearchStage.h"
#include "Research/NewFeatureExtraction/Limbs/ArmTracker.h"
#include "Research/NewFeatureExtraction/Limbs/HeadTracker.h"
#include "Research/NewFeatureExtraction/Limbs/LegTracker.h"
#include "Research/NewFeatureExtraction/Limbs/TrackerSync.h"
#include "Research/NewFeatureExtraction/Pose/FrameOutput.h"
#include "Research/NewFeatureExtraction/Pose/PoseScoring.h"
#include "Research/NewFeatureExtraction/Pose/WindowedPoseOptimizer.h"
#include "Research/NewFeatureExtraction/Records/GroundTruth.h"
#include "Research/NewFeatureExtraction/Silhouette/BodySegmentation.h"
#include "Research/NewFeatureExtraction/Silhouette/HandFilter.h"
#include "Research/NewFeatureExtraction/Silhouette/MedialAxis.h"
#include "Research/NewFeatureExtraction/Silhouette/SegmentGraph.h"
#include "Research/NewFeatureExtraction/Silhouette/TorsoSegmentation.h"
#include "Research/NewFeatureExtraction/Torso/TorsoDetector.h"
#include "Research/NewFeatureExtraction/Torso/TorsoFitting.h"
#include "Research/NewFeatureExtraction/Torso/TorsoModelJob.h"

// One user's tracker: it owns the stages, runs them in their order (FeatureExtractorStages.cpp), leads through a
// calibration by the pose (FeatureExtractorCalibration.cpp) or by the learned search (FeatureExtractorLbs.cpp), and
// takes the node's requests (FeatureExtractor.cpp).
//
// Listeners make requests from inside the events. So the state is put in order before an event, and read anew after it.
class FeatureExtractor {
public:
  // No stage reads a finer level, and calibration and head need this one.
  static constexpr int FinestResolution = QVGA;

  // What the tracker does for its user.
  enum class Mode {
    Tracking,
    Calibrating,  // also when that has ended and tracking has not been started
    NotTracking,
  };

  FeatureExtractor(FeatureExtractorSharedData& shared, XnUserID id);
  FeatureExtractor(const FeatureExtractor&) = delete;
  FeatureExtractor& operator=(const FeatureExtractor&) = delete;

  // To be called for every frame, when the shared data are up to date.
  void SetUser(const UserInfo& user) { m_user = user; }
  void Update(const FrameStamp& stamp);

  const UserInfo& User() const { return m_user; }
  const SkeletonInterface& Skeleton() const { return m_output.Skeleton(ModuleOutputSettings()); }
  const BodyParameters& Body() const { return m_calibrationData.body; }

  Mode GetMode() const { return m_nMode; }
  // The state as the application sees it. With the learned search, calibrated means taken for a person.
  bool IsTracking() const { return m_nMode == Mode::Tracking && (!m_pLearnedSearch || m_pLearnedSearch->IsAccepted()); }
  bool IsCalibrated() const { return m_pLearnedSearch ? m_pLearnedSearch->IsAccepted() : m_calibrationData.valid; }
  bool IsCalibrating() const {
    return m_pLearnedSearch ? m_bLbsMode && !IsCalibrated() : m_calibrationState.calibrationStarted;
  }
  bool IsInLbsMode() const { return m_bLbsMode; }

  // While the detection is on, the calibration pose is looked for in every frame, and reported by events.
  void StartPoseDetection();
  void StopPoseDetection() { m_poseDetection.on = false; }

  // A user who is calibrated already is reported as a success at once.
  void RequestCalibration();
  void AbortCalibration();
  void StartTracking();
  void StopTracking();
  // Forgets the calibration and stops, without an event. Reset also stops the pose detection.
  void ResetCalibration();
  void Reset();

  // The bytes in which applications store a calibration; none for a user who is not calibrated.
  std::optional<std::string> SaveCalibrationData() const;
  // False, and nothing changes, for bytes that are no calibration.
  bool LoadCalibrationData(std::string_view blob);

  // These are for evaluation; the manager (MultiUserFeatureExtractor.h) says what they do.
  void LoadGroundTruth(const std::string& iniPath) { m_groundTruth.Load(iniPath); }
  const GroundTruth& GetGroundTruth() const { return m_groundTruth; }
  void StartRecording(const std::string& dataDirectory) { m_bodySegmentation.StartRecording(dataDirectory); }
  void StopRecording() { m_bodySegmentation.StopRecording(); }

private:
  // The search for the calibration pose that an application has asked for.
  struct PoseDetection {
    bool on = false;
    bool inPoseLatched = false;  // between the events of the pose and of its end
    uint32_t lastInPoseFrame = 0;
  };

  // What the stages of one frame find for those after them.
  struct FrameCandidates {
    BodyPartCandidates parts;
    TrackedHead trackedHead;
    FittedTorso fittedTorso;

    void Clear() {
      parts.Clear();
      trackedHead = {};
      fittedTorso.reset();
    }
  };

  // How the torso was turned when the head was last followed: while less of him is in view, that cannot be told.
  struct LastSight {
    XnMatrix3X3 torsoOrientation;
    uint64_t timestamp;  // microseconds
    bool wasHidden = false;
  };

  void SetMode(Mode mode);
  void ResetTracking();
  void LoseSight();
  void ForgetPose();
  void Notify(FeatureExtractorEventKind kind, bool success = false);

  bool IsBeingMeasured() const;
  bool IsMeasurementDue() const;
  uint32_t CutFailureBits(const TrackerFrame& frame) const;
  bool IsInCalibrationPose(const TrackerFrame& frame) const;
  void TraceContours(const TrackerFrame& frame);
  void UpdateBodyMeasurement(const TrackerFrame& frame);
  void UseDefaultTorsoModel();
  void WatchCalibrationPose(const TrackerFrame& frame);
  void FinalizeBodyParameters(const TrackerFrame& frame);
  void UpdateTorsoModelCreation(const TrackerFrame& frame);
  void SignalCalibrationStart();
  void EndCalibration(bool success);
  void NotifyTrackingEvents(const TrackerFrame& frame);

  void UpdateLbsDetection(const TrackerFrame& frame);
  void TakeLbsSkeleton(const TrackerFrame& frame);
  void DecideHumanFromLbs(const TrackerFrame& frame);
  void MeasureFromLbsSkeleton(const TrackerFrame& frame);
  void FinishCalibration();
  void RunLbs(const TrackerFrame& frame);
  void HandOverFromLbs();
  void FinishFrameLbsMode(const TrackerFrame& frame);

  bool HasWalkedOn() const;
  void RunStages(const TrackerFrame& frame);
  bool IsTrackingGateOpen() const;
  bool CanChoosePose() const;
  void Preprocess(const TrackerFrame& frame);
  void RunTracking(const TrackerFrame& frame);
  void DetectBodyParts(const TrackerFrame& frame);
  void ChoosePose(const TrackerFrame& frame);
  const XnMatrix3X3* OrientationWhenHidden(uint64_t now) const;
  void FinishFrame(const TrackerFrame& frame);
  SkeletonPose* ChosenSkeleton() { return m_chosenPose ? &m_chosenPose->pose : nullptr; }
  const SkeletonPose* PreviousSkeleton() const { return m_previousPose ? &m_previousPose->pose : nullptr; }

  FeatureExtractorSharedData& m_shared;
  const FeatureExtractorSettings& m_settings;
  GroundTruth m_groundTruth;

  // What has been asked for, and how far it has come. ResetCalibration clears all of it but PoseDetection::on, which
  // Reset clears too.
  //
  //   state                  set by                                          cleared by
  //   ---------------------  ----------------------------------------------  ------------------------------------
  //   PoseDetection
  //     on                   StartPoseDetection                              StopPoseDetection
  //     inPoseLatched        NotifyTrackingEvents: he is in the pose         NotifyTrackingEvents: he has left it
  //   Mode
  //     Calibrating          RequestCalibration, without a search            AbortCalibration, StartTracking,
  //                                                                          StopTracking
  //     Tracking             StartTracking                                   StopTracking
  //   CalibrationState
  //     calibrationStarted   WatchCalibrationPose: he is in the pose;        EndCalibration, m_torsoModelJob
  //                          RequestCalibration, with a search
  //     bodyMeasured         FinalizeBodyParameters, LoadCalibrationData;
  //                          FinishCalibration, with a search
  //     torsoBuildRunning    m_torsoModelJob: it has begun                   m_torsoModelJob: it is done;
  //                                                                          EndCalibration, LoadCalibrationData
  //   CalibrationData
  //     torsoModel.valid     UseDefaultTorsoModel, m_torsoModelJob,
  //                          LoadCalibrationData
  //     valid                m_torsoModelJob, LoadCalibrationData
  //   learned search
  //     m_bLbsMode           RequestCalibration; StartTracking, when he is   HandOverFromLbs, StopTracking
  //                          not calibrated
  //     m_bChosenInLbsMode   HandOverFromLbs                                 UpdateLbsDetection: the pose is lost
  //     IsAccepted()         DecideHumanFromLbs: he is a person
  Mode m_nMode = Mode::NotTracking;
  PoseDetection m_poseDetection;
  CalibrationState m_calibrationState;
  CalibrationData m_calibrationData;
  bool m_bLbsMode = false;          // the learned search is in charge
  bool m_bChosenInLbsMode = false;  // and yet the last pose was the tracker's own choice

  // What belongs to this frame.
  FrameStamp m_stamp;
  UserInfo m_user;
  FrameCandidates m_candidates;
  bool m_bContoursTraced = false;

  // What is kept from frame to frame, until ForgetPose, and the last sight until ResetTracking. The chosen pose is the
  // last frame's until this frame's is chosen.
  std::optional<PoseCandidate> m_chosenPose;
  std::optional<PoseCandidate> m_previousPose;
  std::optional<LastSight> m_lastSight;
  MotionModel m_motionModel;
  HeadVisibility m_headVisibility;

  // The stages, in their order.
  std::unique_ptr<LearnedSearchStage> m_pLearnedSearch;  // only where there is a model
  SegmentGraph m_segmentGraph;
  Calibration m_calibration;
  HandFilter m_handFilter;
  MedialAxis m_medialAxis;
  TorsoDetector m_torsoDetector;
  BodySegmentation m_bodySegmentation;
  ArmTracker m_armTracker;
  LegTracker m_legTracker;
  HeadTracker m_headTracker;
  TorsoSegmentation m_torsoSegmentation;
  BodyPartDetector m_bodyPartDetector;
  TorsoModelJob m_torsoModelJob;
  TorsoFitting m_torsoFitting;
  TorsoCandidates m_torsoCandidates;
  PartialPoses m_partialPoses;
  PoseAssembly m_poseAssembly;
  PoseScoring m_poseScoring;
  WindowedPoseOptimizer m_windowedPoseOptimizer;
  TrackerSync m_trackerSync;
  FrameOutput m_output;
};
