#pragma once

#include <cstdint>

#include "SensorUtilities/Maps/KernelPath.h"

inline constexpr int MaxUpscaleFactor = 32;  // from the coarsest resolution to the finest

// Carries coarse labels over to a depth map that is "factor" times as wide and as high, and fineWidth pixels per row.
// The fine labels must be 0 beforehand.
DECLARE_KERNEL(void UpscaleLabels(const uint16_t* coarse, int width, int height, int factor, const uint16_t* fineDepth,
                                  uint16_t* fine, int fineWidth))
