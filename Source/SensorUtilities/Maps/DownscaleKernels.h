#pragma once

#include <cstdint>

#include "SensorUtilities/Maps/KernelPath.h"

// Keeps the top-left sample of every factor x factor block. Writes ceil(height / factor) rows of
// ceil(width / factor) samples, but no more than maxRows rows.
DECLARE_KERNEL(void DownscaleDepth(const uint16_t* source, uint16_t* destination, int width, int height, int factor,
                                   int maxRows))
