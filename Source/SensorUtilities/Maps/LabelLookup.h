#pragma once

#include <cstdint>

#include "SensorUtilities/Geometry/Vector2.h"
#include "SensorUtilities/Maps/MapView.h"

// The label of a depth map's pixel in a label map that is coarser by a power of two. No label leaks across a depth
// edge: a pixel whose depth fits none of the four cells around it gets the default, as does one without depth or
// outside.
uint16_t LookupLabelWithDepthCheck(ConstMap labels, ConstMap depth, Pixel pixel, int toleranceMm,
                                   uint16_t defaultLabel);

// Tells which pixels of a depth map show one user. The label map may be coarser.
struct UserPixelTest {
  static constexpr int ToleranceMm = 100;

  ConstMap labels;
  ConstMap depth;
  int userId = 0;

  bool Contains(Pixel pixel) const {
    if (labels.Width() == depth.Width()) return labels.ValueOrZero(pixel.x, pixel.y) == userId;
    return LookupLabelWithDepthCheck(labels, depth, pixel, ToleranceMm, 0) == userId;
  }
};
