#pragma once

#include "Array2D.h"
#include "MapView.h"

// Beside everything near, the sensor's projector leaves a shadow without depth. Marks those pixels with the shift of
// the edge that casts the shadow; all others become 0.
void ComputeShadowMask(ConstMap shift, bool isMirrored, Array2D<uint16_t>& mask);
