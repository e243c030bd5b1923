#pragma once

#include <cstdint>

#include "SceneAnalysis/ScenePoint.h"
#include "SensorUtilities/Maps/Array2D.h"

// The pixels inside a polygon of scene points. Less than three points bound nothing: every pixel counts.
class RegionMask {
public:
  void Set(const ScenePoints& points, int width, int height);
  bool Contains(int x, int y) const { return m_inside(x, y) != 0; }
  const uint16_t* Row(int y) const { return m_inside.Row(y); }  // 1 inside, else 0

private:
  ScenePoints m_points;  // the polygon that the mask shows
  Array2D<uint16_t> m_inside;
};
