#pragma once

#include <cstdint>

// Section "HandFilter": the narrow parts of the silhouette.
struct HandFilterSettings {
  int32_t sideJumpThreshold = 100;  // a neighbour so many mm behind a pixel opens that side
  int32_t CCDepthThreshold = 50;    // neighbours within this depth belong to one component
  int32_t narrowLinesMethod = 2;    // the rule for narrow pixels, 1 or 2
  float distanceFromEdge = 200;     // mm from an edge within which a side is open; the narrow width of rule 1
  float sideOffsetDistance = 150;   // mm beside a pixel at which its neighbour is probed

  // Without effect.
  int32_t depthEdgeStartThreshold = 100;
  int32_t depthEdgeEndThreshold = 100;
};
