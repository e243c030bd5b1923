#pragma once

#include <cstdint>

#include "SensorUtilities/Maps/KernelPath.h"
#include "SensorUtilities/Maps/Rect2D.h"

// What counts as the depth where there is none.
constexpr uint16_t FarDepthMm = 10000;

// Depth steps from the left neighbour of each pixel to it, and from it to the upper one, in 16 bits. Where there is no
// depth, FarDepthMm counts. The first row of the region has no steps, nor have the first so many columns; where the
// first column has them, its step is the one that follows the end of the row above.
DECLARE_KERNEL(void ComputeSteps(const uint16_t* depth, int width, const Rect2D& region, int columnsWithout,
                                 int16_t* fromLeft, int16_t* toAbove))

// For a row of pixels: how many pixels below the last upper edge of its column each one lies, or FarFromTopEdge when
// that is too far: when the distance times the edge's depth >> EdgeDepthShift reaches the limit. "Above" are the same
// distances one row up; edgeDepth is the depth of each column's last upper edge.
constexpr uint16_t FarFromTopEdge = 50;
constexpr int EdgeDepthShift = 4;
DECLARE_KERNEL(void CountBelowTopEdge(const uint16_t* depth, const int16_t* stepToAbove, const uint16_t* above,
                                      int count, int minStep, int limit, uint16_t* edgeDepth, uint16_t* distance))

// Pixels with a depth below the limit.
DECLARE_KERNEL(int CountNearer(const uint16_t* depth, int count, int limit))
