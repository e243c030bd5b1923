#pragma once

// Section "TorsoModelCreator": how the torso's slices are measured in the calibration pose.
struct TorsoModelCreatorSettings {
  bool oldExtractionMethod = true;          // slices from the rows' ends and depths; else from fitted ellipses
  bool includeHead = false;                 // the model reaches up to the top of the head
  float torsoCalibrationFrameManualDZ = 0;  // mm by which the torso's frame is moved in depth
  float frontRadiusScale = 1;               // factor on the measured front radii
  float suspiciousRadiusFactor = 2.5f;      // a radius this many times the usual one is not believed
  bool fixIDSharing = true;                 // guard against other things that carry the user's label
};
