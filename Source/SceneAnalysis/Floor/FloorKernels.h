#pragma once

#include <cstdint>

#include "SensorUtilities/Maps/KernelPath.h"

// One row of a plane in shift space, with so many fraction bits: the shift at column x is start + x * step.
inline constexpr int PlaneBits = 10;
struct PlaneRow {
  int32_t start;
  int32_t step;
};

// What a row of the background says about a plane: pixels on it and pixels below it.
struct FloorCounts {
  int onFloor = 0;
  int below = 0;
};

// Sums over the marked pixels of a row, for fitting a plane: their number, and of their column x, its square, their
// shift and the product of both.
struct RowSums {
  int32_t n = 0, x = 0, xx = 0, shift = 0, xShift = 0;
};

// The inside map is 1 where the floor is searched, else 0.

// Marks the pixels on the plane (FloorPlane::OnFloor) and below it (BelowFloor).
DECLARE_KERNEL(FloorCounts MarkFloorRow(const uint16_t* background, const uint16_t* inside, int width, PlaneRow plane,
                                        int farthestShift, uint16_t* mask))
DECLARE_KERNEL(RowSums SumMarkedRow(const uint16_t* background, const uint16_t* inside, const uint16_t* mask,
                                    int width))

// Marks with 1 what lies on the plane or below it.
DECLARE_KERNEL(void MarkFrameRow(const uint16_t* shift, int width, PlaneRow plane, uint16_t* mask))
