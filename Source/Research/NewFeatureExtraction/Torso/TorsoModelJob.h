#pragma once

#include "Research/NewFeatureExtraction/Model/CalibrationData.h"
#include "Research/NewFeatureExtraction/Model/CalibrationState.h"
#include "Research/NewFeatureExtraction/Model/FittedTorso.h"
#include "Research/NewFeatureExtraction/Torso/ImplicitSurfaceBuilder.h"
#include "Research/NewFeatureExtraction/Torso/TorsoModelCreator.h"

// The second half of a calibration: measures the torso in one frame, builds its surface in the next 13, and then makes
// the calibration valid. A measurement that fails leaves its failure bits and is tried again.
//
// The state's "torsoBuildRunning" is all that tells whether a job is under way: whoever clears it gives the job up. The
// job works on a model of its own, so that a valid one, which may be being fitted, is always whole.
//
// With "computePoseBeforeCalibration" a user is tracked before all this, on the model of BuildDefaultTorsoModel. That
// is due, with a reset of both fixed skeletons, in a frame in which the body is measured (not stopped, not calibrated,
// no job under way) and the model is not valid; with the learned search, just before "bodyMeasured" is set.
class TorsoModelJob {
public:
  // What the tracker has to do, in this order.
  struct Result {
    FittedTorso firstTorso;  // the model is complete: this is the frame's fitted torso; reset the fixed skeletons
    bool calibrationEnded = false;  // report the success; the state's flags are cleared already
  };

  explicit TorsoModelJob(const FeatureExtractorSettings& settings);

  // To be called in every frame outside the learned search's mode, after the heads are detected. Starts when the body
  // is measured and the pose is held in full view. A tracker that has a learned search reports no end from here.
  Result Update(const TrackerFrame& frame, const CalibrationPose& pose, const TorsoDetection& detection,
                std::span<const HeadCandidate> heads, bool hasLearnedSearch, CalibrationState& state,
                CalibrationData& data);

  // To be called in the learned search's mode, in each frame in which its skeleton is good enough or a job is under
  // way. The model is valid from the measurement on, the calibration when the frame's fitted torso comes back. With
  // "BuildTorsoModelEveryFrame" each call is a whole job. There is nothing to reset or to report.
  FittedTorso UpdateFromSkeleton(const TrackerFrame& frame, const GuidingSkeleton& skeleton,
                                 const TorsoDetection& detection, CalibrationState& state, CalibrationData& data);

private:
  bool IsDue(const TrackerFrame& frame, const CalibrationPose& pose, CalibrationState& state) const;
  bool Begin(const TorsoModelCreator::Result& measurement, CalibrationState& state, CalibrationData& data);
  FittedTorso Continue(CalibrationState& state, CalibrationData& data);
  FittedTorso Complete(CalibrationState& state, CalibrationData& data) const;

  CalibrationControlSettings m_settings;
  bool m_bBuildEveryFrame;
  int m_nResolution;

  TorsoModelCreator m_creator;
  ImplicitSurfaceBuilder m_surfaceBuilder;
  TorsoModel m_model;
  Frame3D m_torso;  // where the model was measured
};
