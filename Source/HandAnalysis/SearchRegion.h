#pragma once

#include <XnCppWrapper.h>

#include <limits>

#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Geometry/Box3D.h"
#include "SensorUtilities/Maps/Rect2D.h"

// An interval of depths (mm), bounds included. A default one is empty.
struct DepthRange {
  int min = std::numeric_limits<int>::max();
  int max = std::numeric_limits<int>::min();

  bool IsEmpty() const { return min > max; }
  bool Contains(int depth) const { return min <= depth && depth <= max; }
};

// Where a hand is looked for: around its position, widened by how uncertain that is.
struct SearchRegion {
  Box3D<float> offsets;  // mm around the position
  Rect2D pixels;
  DepthRange depths;

  bool IsEmpty() const { return pixels.IsEmpty() || depths.IsEmpty(); }
};

// How far around its position a hand is looked for, in mm.
struct SearchSize {
  Box3D<float> size;   // when the position is certain
  Box3D<float> limit;  // the region never reaches beyond it, however uncertain the position
};

// The region also reaches to where the hand was last seen. The uncertainty is a distance in mm. Empty for a position
// that is not in front of the camera.
SearchRegion ComputeSearchRegion(const ZoDepthMapContainer& frame, const XnPoint3D& position, float uncertainty,
                                 const XnPoint3D& lastSeen, const SearchSize& search);

// The box in the world (mm) that pixels at these depths span. Neither may be empty.
Box3D<float> ToWorldBounds(const ZoDepthMapContainer& frame, const Rect2D& pixels, const DepthRange& depths);
