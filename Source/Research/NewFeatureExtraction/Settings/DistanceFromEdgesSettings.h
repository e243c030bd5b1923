#pragma once

#include <cstdint>

// Section "DistanceFromEdges": the runs of pixels in which distances from edges are measured.
struct DistanceFromEdgesSettings {
  int32_t depthEdgeStartThreshold = 100;  // the step in depth (mm) at which a run of pixels starts
  int32_t depthEdgeEndThreshold = 100;    // the step in depth (mm) at which it ends
};
