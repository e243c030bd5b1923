#pragma once

#include <cstdint>

// Section "HandFilter": the narrow parts of the silhouette.
struct HandFilterSettings {
  int32_t depthEdgeStartThreshold = 100;  // the step in depth (mm) at which a run of pixels starts
  int32_t depthEdgeEndThreshold = 100;    // and the one at which it ends
  int32_t sideJumpThreshold = 100;        // the step in depth (mm) beside a narrow part
  int32_t CCDepthThreshold = 50;          // neighbours within this depth belong to one component
  int32_t narrowLinesMethod = 2;          // the rule for narrow pixels, 1 or 2
  float distanceFromEdge = 200;           // mm
  float sideOffsetDistance = 150;         // mm
};
