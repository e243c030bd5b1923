#pragma once

#include <cstdint>

// Section "HeadTracker": how the head is followed from frame to frame.
struct HeadTrackerSettings {
  int32_t maxIterations = 5;       // of the search for the head's center
  float distanceThresholdRW = 10;  // a step of fewer millimetres ends that search
};
