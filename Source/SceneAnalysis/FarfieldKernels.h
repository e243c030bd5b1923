#pragma once

#include <cstdint>

#include "SensorUtilities/Maps/KernelPath.h"

// The steps of Farfield that visit every pixel, for one row of a map.

DECLARE_KERNEL(
    // Counts for how many frames in a row a pixel has had neither depth nor shadow, and for how many it has lain in
    // shadow. Clears a background that is nearer than what casts the shadow on it.
    void CountShadow(const uint16_t* shift, const uint16_t* shadow, uint16_t* ages, uint16_t* shadowCounters,
                     uint16_t* background, int width);

    // 1 where a pixel is nearer than every background value around it. "Nearest" holds width + 2 values.
    void ImproveFgRow(const uint16_t* shift, const uint16_t* above, const uint16_t* background, const uint16_t* below,
                      uint16_t* nearest, uint16_t* mask, int width);

    // Takes foreground that belonged to nobody for long into the background.
    void LearnStaleForeground(const uint16_t* shift, const uint16_t* mask, const uint16_t* userLabels,
                              uint16_t* staleCounters, uint16_t* background, int count);
    // Copies the background where it is known.
    void CopyBackground(const uint16_t* background, uint16_t* reference, int count);)
