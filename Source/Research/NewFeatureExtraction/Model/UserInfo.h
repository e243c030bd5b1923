#pragma once

#include <array>

#include "SensorUtilities/Frames/Resolution.h"
#include "SensorUtilities/Geometry/Box3D.h"
#include "SensorUtilities/Geometry/Vector3.h"
#include "SensorUtilities/Maps/Rect2D.h"

// Where a user's pixels of this frame are. Without pixels the boxes are empty and the center is (0, 0, 0).
struct UserInfo {
  int id = 0;
  XnPoint3D com{0, 0, 0};  // center of mass, mm; pixels without depth count too
  std::array<Rect2D, ResolutionCount> boundsPix;
  Box3D<float> boundsRW;  // whole millimetres; its z is the range of his depths

  bool HasPixels() const { return !boundsRW.IsEmpty(); }
};
