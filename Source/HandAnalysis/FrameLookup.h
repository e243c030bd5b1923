#pragma once

#include <cstdlib>

#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Geometry/Vector2.h"
#include "SensorUtilities/Maps/Rect2D.h"

// The pixels up to this distance to every side.
inline Rect2D SquareAround(ImagePoint center, float distance) {
  return {static_cast<int>(center.x - distance), static_cast<int>(center.y - distance),
          static_cast<int>(center.x + distance), static_cast<int>(center.y + distance)};
}

// Whether two depths (mm) that are seen side by side are too far apart for one continuous surface.
inline bool IsDepthJump(int from, int to) {
  constexpr int JumpMm = 100;
  return std::abs(from - to) >= JumpMm;
}

// The depth in mm; 0 outside the map.
inline int DepthAt(const ZoDepthMapContainer& frame, ImagePoint p) {
  return frame.DepthAt(static_cast<int>(p.x), static_cast<int>(p.y));
}
inline ImagePoint ToImage(const ZoDepthMapContainer& frame, const XnPoint3D& position) {
  const XnPoint3D p = frame.converter->RealWorldToProjective(position);
  return {p.X, p.Y};
}
// The world position (mm) of a place in the image that has this depth (mm).
inline XnPoint3D ToWorld(const ZoDepthMapContainer& frame, ImagePoint p, int depth) {
  return frame.converter->ProjectiveToRealWorld(p.x, p.y, static_cast<float>(depth));
}
inline XnPoint3D ToWorld(const ZoDepthMapContainer& frame, int x, int y, int depth) {
  return ToWorld(frame, {static_cast<float>(x), static_cast<float>(y)}, depth);
}
