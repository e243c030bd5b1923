#pragma once

#include <cstdint>

#include "SensorUtilities/Frames/MultiResContainer.h"
#include "SensorUtilities/Maps/Array2D.h"

// For each pixel of a tracked user: how many pixels it is to the edge of the surface that it lies on, in each of the
// four directions. Unknown where something nearer hides that edge, and on all other pixels.
struct EdgeDistances {
  static constexpr int32_t Unknown = MultiResContainer::NoDistance;

  int resolution = NoResolution;
  Array2D<int32_t> leftDistance, rightDistance, upDistance, downDistance;
};
