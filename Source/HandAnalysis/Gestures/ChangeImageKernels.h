#pragma once

#include <cstdint>

#include "SensorUtilities/Maps/KernelPath.h"

// Moves the change image of a foreground on by one frame: it counts the frames since a pixel's last change, from 1 on,
// and ends at 0 after 15 still frames, or 30 where a hand is held. "smoothed" is the shift of still pixels. The maps
// have "count" pixels.
DECLARE_KERNEL(void UpdateChangeImage(const uint16_t* shift, const uint16_t* foreground, const uint16_t* held,
                                      uint16_t* smoothed, uint16_t* changes, int count))
