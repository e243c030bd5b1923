#pragma once

#include <cstdint>

// Section "HeadTracker".
struct HeadTrackerSettings {
  int32_t maxIterations = 5;       // of the search for the head's centre
  float distanceThresholdRW = 10;  // a step of fewer millimetres ends it
};
