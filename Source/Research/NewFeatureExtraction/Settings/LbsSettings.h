#pragma once

#include <cstdint>
#include <string>

#include "SensorUtilities/Frames/Resolution.h"

// Section "LBS": the learned body-part search, which calibrates a user without a pose.
struct LbsSettings {
  bool UseAutoCalibration = true;  // the search runs if this is set and both of its files are named
  std::string DatabaseFilename;    // of the examples, relative to the data directory; empty when not given
  std::string ParameterFilename;   // the base name of the parameter files, given and left out in the same manner
  int32_t Resolution = QQVGA;      // QQQVGA to QVGA, given as a number
  int32_t LBSPatchN = 70;          // patches sampled in a frame
  int32_t LBSSearchN = 8;          // the effort spent on the neighbours of each patch

  int32_t FramesToDecideIfHuman = 150;     // a user who is not accepted by then is no person
  bool UseValidation = true;               // check poses against the depth before they are trusted
  bool BuildTorsoModelEveryFrame = false;  // build it also after the user is calibrated
  bool RunLBSEveryFrame = false;           // search also while the user is tracked by the model
  bool PreferLBSOutput = false;            // stay with the search's joints, without handing over to the model
  bool SaveTorsoModel = false;             // without effect
};
