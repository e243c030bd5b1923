#pragma once

#include <cstdint>

#include "SensorUtilities/Maps/KernelPath.h"

// The two loops that take in a depth frame.

// Copies depth, with 0 in place of every value above the maximum. Source and destination may be the same.
DECLARE_KERNEL(void CopyDepth(const uint16_t* source, uint16_t* destination, int count, uint16_t maxDepth))

// Looks up the shift value of every depth, none of which may lie outside the table.
DECLARE_KERNEL(void ConvertToShift(const uint16_t* depth, uint16_t* shift, int count, const uint16_t* depthToShift))
