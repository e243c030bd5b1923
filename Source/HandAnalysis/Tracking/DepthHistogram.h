#pragma once

#include <cstdint>

#include "HandAnalysis/SearchRegion.h"
#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/Rect2D.h"

// Cuts a range of depths down to the nearest block of probable pixels in the box: what is behind a gap, as the body is
// behind a hand, is no part of the hand.
DepthRange FindHandDepths(const ZoDepthMapContainer& frame, const Array2D<int32_t>& probability, const Rect2D& box,
                          const DepthRange& depths);
