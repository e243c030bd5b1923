#pragma once

#include <cstdint>

#include "SensorUtilities/Geometry/Frame3D.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/Rect2D.h"

// The rough torso of one frame, found without a model, at the hand filter's resolution.
struct TorsoDetection {
  XnPoint3D position{0, 0, 0};  // the middle of the torso's visible surface
  // At that position. Unlike a fitted torso's, its axes go by the pixels' spread: the widest first, so along the body.
  Frame3D frame;
  Array2D<uint8_t> mask;  // 1 on the torso and on arms that were cut off the box, else 0
  Rect2D box;             // may be empty; else inside the mask

  bool Contains(int x, int y) const { return box.Contains(x, y) && mask(x, y) != 0; }
};
