#pragma once

#include <cstdint>

#include "SensorUtilities/Maps/KernelPath.h"

// The steps of ZoFarfield that visit every pixel, for one row of a map.

// The square of a depth, in whole units of DepthUnit: what a pixel's area is proportional to.
inline constexpr int DepthUnit = 512;  // mm
inline uint16_t DepthSquare(uint16_t depth) {
  const uint16_t units = ((depth >> 8) + 1) >> 1;
  return units * units;
}

// One row of what the background model sees of a frame.
struct FarfieldRow {
  const uint16_t* shift;  // of this frame and the two before
  const uint16_t* previousShift;
  const uint16_t* olderShift;
  const uint16_t* depth;
  const uint16_t* previousDepth;
};

// How a row compares with its background.
struct LearnedRow {
  int noDepth = 0;   // pixels without depth
  int receding = 0;  // pixels farther away than their background
};

// How much more foreground a row has than in the frame before.
struct ForegroundGrowth {
  int squares = 0;  // depth squares that the row gained; what had no depth in the frame before is no gain
  bool isEmpty = true;
};

// What is known of a pixel of the foreground.
enum FarfieldPixel : uint8_t { StablePixel = 1, OnBackground = 2, EdgePixel = 4 };

DECLARE_KERNEL(
    // Counts for how many frames in a row a pixel has had no depth.
    void CountNoDepth(const uint16_t* shift, uint16_t* ages, int width);

    // Clears the background where depth has been missing for long, and moves it away to where a farther shift is
    // stable. "Receding" becomes the old background of every pixel that is farther away, else 0.
    LearnedRow LearnRow(const FarfieldRow& row, const uint16_t* ages, uint16_t* background, uint16_t* receding,
                        int width);

    // Fills in the depth of every pixel that is nearer than its background, else 0, and marks the used columns.
    ForegroundGrowth ForegroundRow(const FarfieldRow& row, const uint16_t* background, int margin,
                                   const uint16_t* previousForeground, uint16_t* foreground, uint16_t* usedColumns,
                                   int width);

    void MarkStablePixels(const FarfieldRow& row, const uint16_t* background, uint8_t* pixels, int width);
    // Marks pixels whose label is not that of all four neighbours. The labels around the row must be there.
    void MarkEdgePixels(const uint16_t* labels, int stride, uint8_t* pixels, int width);)
