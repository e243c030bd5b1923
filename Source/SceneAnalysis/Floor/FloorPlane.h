#pragma once

#include <XnTypes.h>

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
    m_sums.xx += row.xx;
    m_sums.xy += int64_t{y} * row.x;
    m_sums.yy += int64_t{y} * y * row.n;
    m_sums.x += row.x;
    m_sums.y += int64_t{y} * row.n;
    m_sums.n += row.n;
    m_sums.xs += row.xShift;
    m_sums.ys += int64_t{y} * row.shift;
    m_sums.s += row.shift;
  }

  int64_t Count() const { return m_sums.n; }
  // None when the pixels do not span a plane.
  std::optional<ShiftPlane> Solve() const;

private:
  void Change(int64_t x, int64_t y, int64_t s, int sign) {
    m_sums.xx += sign * x * x;
    m_sums.xy += sign * x * y;
    m_sums.yy += sign * y * y;
    m_sums.x += sign * x;
    m_sums.y += sign * y;
    m_sums.n += sign;
    m_sums.xs += sign * x * s;
    m_sums.ys += sign * y * s;
    m_sums.s += sign * s;
  }

  // Over all pixels, of their column x, row y and shift s.
  struct Sums {
    int64_t n = 0, x = 0, y = 0, s = 0;
    int64_t xx = 0, xy = 0, yy = 0, xs = 0, ys = 0;
  };
  Sums m_sums;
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
