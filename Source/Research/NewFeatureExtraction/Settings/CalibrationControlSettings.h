#pragma once

#include <cstdint>

// Of section "FeatureExtractor": when a calibration starts, goes on and ends.
struct CalibrationControlSettings {
  bool autoCalibrate = true;                          // build the torso model as soon as the pose is held
  int32_t calibrationPoseFrameCountThreshold = 1;     // frames in the pose before the torso model is built
  bool computePoseBeforeCalibration = false;          // run the tracking stages on a user who is not measured yet
  bool strictCalibrationPose = true;                  // take the strict test of the pose, not the lenient one
  bool autoBodyParameters = true;                     // measure the body; else "BodyParameters" holds as it is
  float OverrideHeight = 0;                           // mm; above 0, the proportions come from this height
  int32_t psiPoseDetectorNoDetectionThreshold = 5;    // frames without the pose until the user is out of it
  int32_t calibrationEventNoDetectionThreshold = 10;  // frames without the pose until a calibration fails
  bool alwaysRunCalibration = false;                  // measure in every frame, also when calibrated or stopped
  bool AsyncCalibrationEnabled = true;                // spread the building of the torso model over frames
};
