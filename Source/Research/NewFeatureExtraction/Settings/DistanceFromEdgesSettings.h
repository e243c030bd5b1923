#pragma once

#include <cstdint>

// Section "DistanceFromEdges".
struct DistanceFromEdgesSettings {
  int32_t depthEdgeStartThreshold = 100;  // the step in depth (mm) at which a run of pixels starts
  int32_t depthEdgeEndThreshold = 100;    // and the one at which it ends
};
