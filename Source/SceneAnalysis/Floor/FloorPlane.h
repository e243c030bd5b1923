#pragma once

#include <XnTypes.h>

#include <cmath>
#include <cstdint>
#include <optional>

#include "SceneAnalysis/Floor/FloorKernels.h"
#include "SensorUtilities/Maps/Array2D.h"

// A plane of the room as the camera sees it: the shift is a linear function of the pixel's column and row.
struct ShiftPlane {
  float a = 0, b = 0, c = 0;  // shift = a * column + b * row + c
};

// Fits a plane to pixels with their shifts by least squares.
class PlaneFit {
public:
  void Add(int x, int y, int shift) { Change(x, y, shift, 1); }
  void Remove(int x, int y, int shift) { Change(x, y, shift, -1); }
  void Add(int y, const RowSums& row) {
    m_xx += row.xx, m_xy += int64_t{y} * row.x, m_yy += int64_t{y} * y * row.n;
    m_x += row.x, m_y += int64_t{y} * row.n, m_n += row.n;
    m_xs += row.xShift, m_ys += int64_t{y} * row.shift, m_s += row.shift;
  }

  int64_t Count() const { return m_n; }
  // None when the pixels do not span a plane.
  std::optional<ShiftPlane> Solve() const;

private:
  void Change(int64_t x, int64_t y, int64_t s, int sign) {
    m_xx += sign * x * x, m_xy += sign * x * y, m_yy += sign * y * y;
    m_x += sign * x, m_y += sign * y, m_n += sign;
    m_xs += sign * x * s, m_ys += sign * y * s, m_s += sign * s;
  }

  int64_t m_xx = 0, m_xy = 0, m_yy = 0, m_x = 0, m_y = 0, m_n = 0, m_xs = 0, m_ys = 0, m_s = 0;
};

// A candidate for the floor, with what speaks for it in the background.
struct FloorPlane {
  ShiftPlane plane;
  XnPoint3D point{};           // on the plane, mm
  XnVector3D normal{1, 0, 0};  // up
  FloorCounts counts;          // of the pixels on the plane and below it
  float score = 0;             // for the former, against the latter
  bool valid = false;
  Array2D<uint16_t> mask;  // OnFloor and BelowFloor

  static constexpr uint16_t OnFloor = 1;
  static constexpr uint16_t BelowFloor = 2;

  bool IsLevel() const { return normal.Y > 0.70710677f; }  // within 45 degrees
};
