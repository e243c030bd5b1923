#pragma once

#include "SensorUtilities/Frames/ShiftTables.h"

// What counts as a step in the surface, in the unit of the map that is searched.
struct EdgeThresholds {
  int edge;  // a strong edge
  int jump;  // a weak one
};

// How contours are traced at one resolution.
struct ContourParameters {
  static ContourParameters ForSegmentGraph(int resolution, const ShiftTables& tables);
  static ContourParameters ForLearnedSearch(int resolution, const ShiftTables& tables);

  // Far away a device's depths are too coarse for a threshold in millimetres, and the shifts are searched.
  bool UsesShift(int comDepth) const;
  EdgeThresholds Thresholds(int comDepth) const { return UsesShift(comDepth) ? shiftThresholds : depthThresholds; }
  // A point is smoothed with this many on either side.
  int HalfWindow(int comDepth) const;

  EdgeThresholds depthThresholds;
  EdgeThresholds shiftThresholds;
  int shiftDepthLimit;   // mm; from here on a strong edge in depth is none in shifts
  int matchRadius;       // pixels between the ends of two contours that are joined
  int middleHalfWindow;  // beyond two metres
  int farHalfWindow;     // beyond three

  // What is beyond these is dropped.
  int maxPoints;
  int maxContours;
  int maxEnds;
};
