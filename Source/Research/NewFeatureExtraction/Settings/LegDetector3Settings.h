#pragma once

// Section "LegDetector3".
struct LegDetector3Settings {
  bool addDuplicatesAsInvalid = false;          // keep a leg that is known already, marked as invalid
  bool addDetectedLegOnlyIfNotTracked = false;  // leave a side alone whose leg is tracked

  // Without effect.
  float upperLegMaxAngleFromVerticalDeg = 60;
  float lowerLegMaxAngleFromVerticalDeg = 45;
  float maxSegmentAngleFromVerticalDeg = 45;
};
