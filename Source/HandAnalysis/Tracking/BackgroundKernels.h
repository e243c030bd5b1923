#pragma once

#include <cstdint>

#include "SensorUtilities/Maps/KernelPath.h"

// A pixel without background has this shift, which is above every real one.
inline constexpr uint16_t NoBackgroundShift = 10000;

// The kernels work on "count" pixels of maps of equal size.

// Takes a frame's shifts into the background, but for the pixels whose hand mask carries the label. "missing" counts
// the frames without depth, "stability" those that agreed with the background.
DECLARE_KERNEL(void LearnBackground(const uint16_t* shift, const uint16_t* handMask, uint16_t label,
                                    uint16_t* background, uint16_t* stability, uint16_t* missing, int count))

// The background where it is stable enough, else NoBackgroundShift.
DECLARE_KERNEL(void SelectStableBackground(const uint16_t* background, const uint16_t* stability, uint16_t minStability,
                                           uint16_t* target, int count))

// How surely a pixel lies in front of the background, from 0 to 1000.
DECLARE_KERNEL(void RateForeground(const uint16_t* shift, const uint16_t* background, const uint16_t* missing,
                                   uint16_t* probability, int count))
