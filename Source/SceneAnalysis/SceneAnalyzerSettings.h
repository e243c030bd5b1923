#pragma once

#include <string>

#include "SensorUtilities/Frames/Resolution.h"

// What the scene node chooses for its analyzer. A frame range of a mode is inclusive.
struct SceneAnalyzerSettings {
  bool useSSE = true;              // the vectorised kernels; both kinds give the same results
  int analysisResolution = QQVGA;  // at which all stages work; QQQVGA for speed

  bool profileEnabled = false;     // write the time of every step of every stage
  std::string outputFolder = ".";  // for the files of profiling and test mode

  bool testEnabled = false;  // write the frames of this range as text
  int testFirstFrame = -1;
  int testLastFrame = -1;

  bool bitExactEnabled = false;  // record the output of every frame
  int recordResolution = QQVGA;  // of the recorded label map
  std::string recorderText;      // part of the recording's file name
};
