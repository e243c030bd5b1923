#pragma once

#include <XnCppWrapper.h>

#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Maps/Rect2D.h"

// The extents of a hand's outline, in mm.
struct HandSize {
  float width = 0;
  float height = 0;
};

// Measured in the row and the column of the position, as far as the depth goes on without a jump inside the bounds.
HandSize MeasureHandSize(const ZoDepthMapContainer& frame, const XnPoint3D& position, const Rect2D& bounds);
