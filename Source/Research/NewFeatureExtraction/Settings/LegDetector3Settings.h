#pragma once

// Section "LegDetector3": legs along the user's outline.
struct LegDetector3Settings {
  bool addDetectedLegOnlyIfNotTracked = false;  // leave a side alone whose leg is tracked

  // Without effect.
  bool addDuplicatesAsInvalid = false;
  float upperLegMaxAngleFromVerticalDeg = 60;
  float lowerLegMaxAngleFromVerticalDeg = 45;
  float maxSegmentAngleFromVerticalDeg = 45;
};
