#pragma once

// Section "TorsoModelCreator": how the torso's slices are measured in the calibration pose.
struct TorsoModelCreatorSettings {
  bool oldExtractionMethod = true;          // slices from fitted parabolas; else from fitted ellipses
  bool includeHead = false;                 // the model reaches up to the top of the head
  float torsoCalibrationFrameManualDZ = 0;  // mm by which the torso's frame is moved in depth
  float frontRadiusScale = 1;               // factor on the front radius of a fitted ellipse
  float suspiciousRadiusFactor = 2.5f;      // the widest torso, in shoulder widths; 0 or below: any
  bool fixIDSharing = true;                 // leave out what lies behind a gap in depth behind the user
};
