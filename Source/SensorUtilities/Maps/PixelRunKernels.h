#pragma once

#include <cstdint>

#include "SensorUtilities/Maps/KernelPath.h"

// A map, or a part of one, in which neighbours with similar values belong together.
struct LinkedMap {
  const uint16_t* values;
  const uint16_t* second;  // a second map whose similar values link pixels too, or null
  int stride;              // values from row to row
  int columns, rows;
  int threshold;  // by which linked values differ at most
  int secondThreshold;
};

// What is known of a pixel. Pixels without a value have no flags.
enum PixelLink : uint8_t { HasValue = 1, LinkedLeft = 2, LinkedUp = 4 };
DECLARE_KERNEL(void LinkPixels(const LinkedMap& map, uint8_t* links, int linkStride))

// A run is a stretch of a row in which every pixel but the first is linked to the left. Where it touches a run of the
// row above, one pixel is marked. There must be readable links above the first row.
enum PixelMark : uint8_t { InRun = HasValue, StartsRun = 2, TouchesAbove = LinkedUp };
DECLARE_KERNEL(void MarkRuns(const uint8_t* links, uint8_t* marks, int stride, int rows))
