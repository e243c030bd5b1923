#pragma once

#include <cstdint>
#include <string>

// Section "Calibration": the measurement of the body.
struct CalibrationSettings {
  int32_t HistoryLength = 6;              // frames whose measurements make an estimate
  bool ClampElbow = false;                // keep the elbow estimate within its range
  bool ImproveLimbs = true;               // run a further pass over the limbs
  bool CompareToGroundTruthMode = false;  // append a comparison with the true body to "calibrationOutput.txt"
  std::string PathToGroundTruth;          // the folder of the recordings' ".truth.out" files
  bool Fix2 = false;                      // without effect
};
