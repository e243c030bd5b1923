#pragma once

#include <cstdint>

#include "SensorUtilities/Maps/KernelPath.h"
#include "SensorUtilities/Maps/Rect2D.h"

// Moving-window minimum and maximum of a map with rows of "stride" values. The window reaches, for width W and height
// H, from column x - W/2 to x + (W-1)/2 and from row y - H/2 to y + H/2, and is cut at the rectangle's edges.
// Accepted are H 3 with W 3 or 4, and H 5 with W 3 to 6; any other window, and a stride that is not a multiple of 8,
// leaves the destination alone. Columns outside the rectangle, up to the next multiple of 8, become 0.
DECLARE_KERNEL(void DepthRowKernelSSE(const uint16_t* source, uint16_t* destination, int stride,
                                      const Rect2D& rectangle, int windowWidth, int windowHeight))
DECLARE_KERNEL(void DepthRowKernelSSEMax(const uint16_t* source, uint16_t* destination, int stride,
                                         const Rect2D& rectangle, int windowWidth, int windowHeight))
