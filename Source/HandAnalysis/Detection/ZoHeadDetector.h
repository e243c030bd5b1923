#pragma once

#include <XnCppWrapper.h>

#include <cstdint>
#include <optional>

#include "HandAnalysis/SearchRegion.h"
#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Maps/Rect2D.h"

// Tells a head from a raised hand, by the depth map alone: a head stands free to the left, the right and above, on a
// wide torso that it has for itself.
namespace ZoHeadDetector {

struct Blob {
  Rect2D pixelBox;
  XnPoint3D position = {0, 0, 0};    // mm
  std::optional<DepthRange> depths;  // only these pixels belong to it
  ConstMap labels;                   // only pixels with its label do
  uint16_t label = 0;
  MapView<const uint32_t> mask;  // only pixels where it is not 0 do
};

bool Detect(const ZoDepthMapContainer& frame, const Blob& blob);

// The same for whatever is around a position. With recentre, the position is moved to the middle of its row.
bool DetectAtPosition(const ZoDepthMapContainer& frame, const XnPoint3D& position, bool recentre);

}  // namespace ZoHeadDetector
