#pragma once

#include <cstdint>

#include "Maps/Array2D.h"
#include "Maps/Rect2D.h"
#include "Tracking/SearchRegion.h"
#include "ZoDepthMapContainer.h"

// Cuts a range of depths down to the nearest block of probable pixels in the box: what is behind a gap, as the body is
// behind a hand, is no part of the hand.
DepthRange FindHandDepths(const ZoDepthMapContainer& frame, const Array2D<int32_t>& probability, const Rect2D& box,
                          const DepthRange& depths);
