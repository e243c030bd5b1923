#pragma once

#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/MapView.h"

// A shadow is one pixel long for so many shifts that its edge is nearer than this one.
inline constexpr int ShadowlessShift = 1052;
constexpr int ShiftsPerShadowPixel(int width) {
  return 5120 / width;
}

// Beside everything near, the sensor's projector leaves a shadow without depth. Marks those pixels with the shift of
// the edge that casts the shadow; all others become 0.
void ComputeShadowMask(ConstMap shift, bool isMirrored, Array2D<uint16_t>& mask);
