#pragma once

#include <algorithm>
#include <cstdint>

#include "SensorUtilities/Geometry/Box3D.h"
#include "SensorUtilities/Geometry/FixedPoint.h"
#include "SensorUtilities/Geometry/Vector3.h"

// A box cut into equal cells. In the arrays that go with it z runs fastest and x slowest.
class CellGrid {
public:
  // Whether a grid from outside may be used: it has cells, none is below a millimetre, and it is of a body's scale.
  static bool IsUsable(const Box3D<float>& box, const Vector3DFP& counts);

  CellGrid() = default;
  CellGrid(const Box3D<float>& box, const Vector3DFP& counts);  // must be usable

  const Box3D<float>& Box() const { return m_box; }
  XnPoint3D Minimum() const { return {m_box.minX, m_box.minY, m_box.minZ}; }
  XnPoint3D Maximum() const { return {m_box.maxX, m_box.maxY, m_box.maxZ}; }
  const Vector3DFP& Counts() const { return m_counts; }
  const XnVector3D& CellSize() const { return m_cellSize; }
  int CellCount() const { return m_counts.X * m_counts.Y * m_counts.Z; }

  int Index(const Vector3DFP& cell) const { return (cell.X * m_counts.Y + cell.Y) * m_counts.Z + cell.Z; }
  XnPoint3D CellCenter(const Vector3DFP& cell) const {
    return {m_box.minX + (static_cast<float>(cell.X) + 0.5f) * m_cellSize.X,
            m_box.minY + (static_cast<float>(cell.Y) + 0.5f) * m_cellSize.Y,
            m_box.minZ + (static_cast<float>(cell.Z) + 0.5f) * m_cellSize.Z};
  }
  // The cell of a point, or the nearest one at the border. Not for an empty grid.
  Vector3DFP NearestCell(const XnPoint3D& p) const;

private:
  Box3D<float> m_box;
  Vector3DFP m_counts;
  XnVector3D m_cellSize{0, 0, 0};
};

// Finds the cell of a point in whole millimetres without a division. The default one contains no point.
struct CellLookup {
  Vector3DFP minimum{0, 0, 0};  // both corners belong to the grid
  Vector3DFP maximum{-1, -1, -1};
  Vector3DFP lastCell;
  Vector3DFP cellsPerMm;  // with "fractionBits"
  int fractionBits = 0;

  static CellLookup Make(const Vector3DFP& minimum, const Vector3DFP& maximum, const Vector3DFP& counts,
                         const XnVector3D& cellSize, int fractionBits);

  bool Contains(const Vector3DFP& p) const {
    return minimum.X <= p.X && p.X <= maximum.X && minimum.Y <= p.Y && p.Y <= maximum.Y && minimum.Z <= p.Z &&
           p.Z <= maximum.Z;
  }
  Vector3DFP NearestCell(const Vector3DFP& p) const {
    const auto along = [&](int64_t offset, int32_t scale, int32_t last) {
      return static_cast<int32_t>(std::clamp<int64_t>(offset * scale >> fractionBits, 0, last));
    };
    return {along(int64_t{p.X} - minimum.X, cellsPerMm.X, lastCell.X),
            along(int64_t{p.Y} - minimum.Y, cellsPerMm.Y, lastCell.Y),
            along(int64_t{p.Z} - minimum.Z, cellsPerMm.Z, lastCell.Z)};
  }
};
