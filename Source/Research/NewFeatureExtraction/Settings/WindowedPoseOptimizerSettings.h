#pragma once

#include <cstdint>

// Section "WindowedPoseOptimizer": the size of the window through which the best path of poses is sought.
struct WindowedPoseOptimizerSettings {
  int32_t maxPosesPerFrame = 5;  // the likeliest ones of each frame take part
  int32_t numFrames = 5;         // this frame and those before it
};
