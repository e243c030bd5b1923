#pragma once

#include <cstdint>
#include <vector>

#include "SceneAnalysis/Floor/FloorPlane.h"
#include "SensorUtilities/Frames/ShiftTables.h"
#include "SensorUtilities/Frames/WorldPointConverter.h"

// The device's geometry, prepared for planes in shift space.
class FloorGeometry {
public:
  FloorGeometry() = default;
  // For pictures of the converter's size.
  FloorGeometry(const ShiftTables& tables, const WorldPointConverter& converter);

  int Width() const { return m_nWidth; }
  int Height() const { return m_nHeight; }
  int FarthestShift() const { return m_nFarthestShift; }  // of a floor that can be told from noise

  // Fills in the world point and the normal of a plane. One that runs along the rows is no valid floor.
  void CalcFloor(FloorPlane& floor) const;

  // The direction in which a surface faces, from the shifts of three pixels: one, its neighbour "distance" pixels to
  // the left, and the one as far above. x and y count from the picture's middle. The length has no meaning.
  struct Direction {
    int64_t x, y, z;
  };
  Direction SurfaceNormal(int x, int y, int shift, int left, int above, int distance) const;

private:
  int m_nWidth = 0, m_nHeight = 0;
  int m_nFarthestShift = 0;
  // The depth of a shift is 1 / (m_fScale * (m_fInfinity - shift)).
  float m_fInfinity = 0, m_fScale = 0;
  float m_fPixelFactor = 0, m_fCenterX = 0, m_fCenterY = 0;
  float m_fReferenceDepth = 0;                              // at ReferenceShift
  std::vector<int32_t> m_slope, m_offset, m_squaredOffset;  // by shift, with 14 fraction bits
};
