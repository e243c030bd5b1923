#pragma once

#include <cstdint>

#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/Rect2D.h"

// The smallest value in a window around every pixel of the region, written to a map of the source's size. The window
// is given by its offsets from the pixel and is cut at the region's edges; an empty one gives 65535.
void BoxMinFilter(const Rect2D& window, const Array2D<uint16_t>& source, const Rect2D& region, uint16_t* destination);
