#pragma once

#include <cstdint>
#include <optional>

// Whether the user held the calibration pose when his body was last measured.
struct CalibrationPose {
  std::optional<uint32_t> frameId;     // of that measurement
  bool IsInCalibrationPose = false;    // both arms spread and bent, the head between them
  bool IsInUserSelectionPose = false;  // and both hands well above the elbows

  bool IsHeldIn(uint32_t frame, bool strict) const {
    return frameId == frame && (strict ? IsInUserSelectionPose : IsInCalibrationPose);
  }
};

// How far one user's calibration has come. It measures the body, then builds the torso model, and is complete when
// CalibrationData::valid is set.
struct CalibrationState {
  bool calibrationStarted = false;  // between the events of its start and of its end
  bool bodyMeasured = false;        // the body parameters are final
  bool torsoBuildRunning = false;   // the torso model is begun and not finished; the pose no longer matters

  uint32_t lastFrameInPose = 0;  // for giving up a calibration that has started
  int poseFrameCount = 0;        // frames in a row in the pose, since the body was measured
};
