#pragma once

#include <cstdint>

#include "Array2D.h"
#include "ScenePoint.h"

// The pixels inside a polygon of scene points. Less than three points bound nothing: every pixel counts.
class RegionMask {
public:
  void Set(const ScenePoints& points, int width, int height);
  bool Contains(int x, int y) const { return !m_bounded || m_inside(x, y); }

private:
  bool m_bounded = false;
  ScenePoints m_points;  // the polygon that the mask shows
  Array2D<uint8_t> m_inside;
};
