#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "Research/NewFeatureExtraction/Calibration/BodyEstimate.h"
#include "Research/NewFeatureExtraction/Calibration/LimbPairs.h"
#include "Research/NewFeatureExtraction/Calibration/ShoulderWidth.h"
#include "Research/NewFeatureExtraction/Model/CalibrationState.h"
#include "Research/NewFeatureExtraction/Model/Contours.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "Research/NewFeatureExtraction/Records/GroundTruthComparison.h"
#include "Research/NewFeatureExtraction/Settings/CalibrationSettings.h"

// Recognises the calibration pose in a user's contours, and measures his height and his shoulders while he holds it.
class Calibration {
public:
  // What one frame has shown.
  struct Result {
    uint32_t failureBits = 0;  // of CalibrationFailure
    UpperBody::Method method = UpperBody::Method::None;
  };

  // A height above 0 takes the place of the measured one.
  Calibration(const CalibrationSettings& settings, float overrideHeight);
  // With "CompareToGroundTruthMode", reads this user's true body in the recording that is played. The comparison is
  // written when a measurement is accepted, when the truth runs out, or at the latest when this object goes.
  void BeginComparison(const std::string& recordingSource, int userId);

  // The contours must be this frame's. The pose is still looked for when the measurement has been accepted.
  Result EstimateFromFrames(const TrackerFrame& frame, const Contours& contours);
  // Forgets all that was measured.
  void Reset();

  const CalibrationPose& Pose() const { return m_pose; }
  bool IsMeasurementAccepted() const { return m_bMeasurementAccepted; }
  const BodyParameters& Estimate() const { return m_estimate.Body(); }

  // The two ways to a tracker's final body, with their lines in the debug log. The first is for an accepted
  // measurement; while the log is open it also writes the ".calib" file of the recording, whose name may be empty.
  void FinalizeMeasuredBody(const std::string& recordingSource, BodyParameters& model) const;
  void FinalizeConfiguredBody(BodyParameters& model);

private:
  // What became of the estimate in one frame.
  enum class Completion {
    NotJudged,  // there is no user, the estimate is too young, or one was accepted earlier
    Refused,    // the heights are too far apart
    Accepted,
  };

  std::span<LimbPair> FindLimbs(const MeasurementInput& input);
  Completion CheckCompletion(uint32_t frameId, float pixelSizeMm);
  void SetBodyParametersFromHeight(float height);
  void CompareToGroundTruth(uint32_t frameId, const Vector3DFP& center, Completion completion);

  CalibrationSettings m_settings;
  float m_fOverrideHeight;

  // Across frames.
  BodyEstimate m_estimate;
  bool m_bMeasurementAccepted = false;
  CalibrationPose m_pose;
  std::unique_ptr<GroundTruthComparison> m_pComparison;
  int64_t m_nFirstPoseFrame = GroundTruthComparison::NoFrame;  // for the comparison

  // Storage of the steps.
  LimbPairs m_limbPairs;
  ShoulderWidth m_shoulderWidth;
};
