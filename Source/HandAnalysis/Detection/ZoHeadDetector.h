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

// What may be a head: the pixels of a box that pass all tests that are given.
struct Blob {
  Rect2D pixelBox;
  XnPoint3D position = {0, 0, 0};    // its middle, mm
  std::optional<DepthRange> depths;  // only pixels at these depths belong to it
  ConstMap labels;                   // with a label map, only pixels with the label do
  uint16_t label = 0;
  MapView<const uint32_t> mask;  // with a mask, only pixels where it is not 0 do
};

bool Detect(const ZoDepthMapContainer& frame, const Blob& blob);

// Whether what is seen around a position is a head. With moveToMiddle, the position may lie at the head's side: the
// test is made for the middle of what is seen in its row.
bool DetectAtPosition(const ZoDepthMapContainer& frame, const XnPoint3D& position, bool moveToMiddle);

}  // namespace ZoHeadDetector
