#pragma once

#include <cstdint>

#include "SensorUtilities/Maps/KernelPath.h"

// Stands for pixels without depth, which are far behind everything.
inline constexpr uint16_t NoDepthDistance = 20000;  // mm

// At a rising edge the next pixel to the right is markedly nearer, at a falling one this pixel is nearer than the next.
enum DepthEdge : int16_t { NoEdge = 0, RisingEdge = 1, FallingEdge = -1 };

// A frame's maps, all of one size.
struct EdgeInputs {
  int width = 0;
  int height = 0;
  const uint16_t* depth = nullptr;
  const uint16_t* shift = nullptr;
  const uint16_t* shadow = nullptr;  // the shift of what casts the sensor's shadow on a pixel, else 0
  bool isMirrored = false;
};

// Fills in the missing depths and finds the edges of whatever is near enough for a person. Where the sensor's shadow
// falls, an edge counts only when the shadow is not its own.
DECLARE_KERNEL(void Derivate(const EdgeInputs& in, uint16_t* depth, int16_t* edges))
