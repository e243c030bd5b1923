#pragma once

#include <cstdint>

#include "SensorUtilities/Maps/KernelPath.h"

// The kernels of EdgeMaps. They take a map for one long row, in which a pixel's neighbours along one axis lie "step"
// places before and behind it. The places that are that far outside must be readable.

inline constexpr uint16_t SilhouetteStrength = 2000;

// Whose steps are measured, and from which size on.
struct EdgeTest {
  uint16_t userId;
  uint16_t edgeThreshold;
  uint16_t jumpThreshold;
};

// A step belongs to the pixel on its near side: "own" gets a pixel's silhouette or its step to the neighbour before it,
// "ofPrevious" that neighbour's step to the pixel.
DECLARE_KERNEL(void MeasureSteps(const uint16_t* values, const uint16_t* labels, int step, int count, EdgeTest test,
                                 uint16_t* own, uint16_t* ofPrevious))

// Replaces each strength by the other one at its place where that is larger.
DECLARE_KERNEL(void RaiseTo(uint16_t* strengths, const uint16_t* others, int count))

// 1 where the larger of the two strengths falls to the next pixel of its axis and did not fall from the one before.
DECLARE_KERNEL(void MarkPossiblePeaks(const uint16_t* horizontal, const uint16_t* vertical, int width, int count,
                                      uint8_t* marks))
