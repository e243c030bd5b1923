/*
 * Keeps a grid of distances to the torso's surface and answers how far a point is from it.
 * ResizeGrid derives three integer look-ups from the grid and sizes the arrays; the caller then
 * writes the distances, from which ComputeNormals takes directions and closest points. The
 * look-ups read the distances alone and differ in how they round a point to a cell and in what
 * they add for a point away from it.
 */
#include "Research/NewFeatureExtraction/Model/ImplicitSurface.h"

#include <algorithm>

namespace {

// The distance is rounded, and never more than FarOutsideMm.
int32_t BoundedDistance(const Vector3DFP& a, const Vector3DFP& b) {
  // The cap comes before the cast, because a float too large for int32_t has no defined
  // conversion.
  return static_cast<int32_t>(std::min(Distance3(ToFloat(a), ToFloat(b)), ImplicitSurface::FarOutsideMm) + 0.5f);
}

}  // namespace

void ImplicitSurface::ResizeGrid(const CellGrid& grid) {
  m_grid = grid;
  const Vector3DFP minimum = ToFixedPoint(grid.Minimum(), 0);
  const Vector3DFP maximum = ToFixedPoint(grid.Maximum(), 0);
  m_lookupQ16 = CellLookup::Make(minimum, maximum, grid.Counts(), grid.CellSize(), 16);
  m_lookupQ10 = CellLookup::Make(minimum, maximum, grid.Counts(), grid.CellSize(), 10);
  // Needed by the look-up below, which counts in whole millimetres.
  m_wholeCellSize = ToFixedPoint(grid.CellSize(), 0);
  m_lookupQ15 =
      CellLookup::Make(Truncate(grid.Minimum()), Truncate(grid.Maximum()), grid.Counts(), ToFloat(m_wholeCellSize), 15);

  // Resizing keeps old values and can move the arrays: distances must be written afresh for a new
  // grid, and spans taken earlier must not be used again.
  m_distances.resize(grid.CellCount());
  m_closestPoints.resize(grid.CellCount());
  m_normalsQ12.resize(grid.CellCount());
}

void ImplicitSurface::ComputeNormals(int part, int partCount) {
  const Vector3DFP& counts = m_grid.Counts();
  const XnVector3D& cellSize = m_grid.CellSize();
  // At the border the cell itself stands in for the missing neighbour.
  const auto slope = [&](int index, int position, int count, int stride, float size) {
    // Widened to 64 bits, so that the difference of two extreme distances cannot overflow.
    const int64_t before = m_distances[position > 0 ? index - stride : index];
    const int64_t after = m_distances[position + 1 < count ? index + stride : index];
    return static_cast<float>(after - before) / (2 * size);
  };

  // Rounded up, so that no row is left over: 5 rows in 2 parts give 3 and 2. Parts write separate
  // cells and only read the distances, so they may run side by side while nobody changes those.
  const int rowsPerPart = (counts.X + partCount - 1) / partCount;
  const int endRow = std::min((part + 1) * rowsPerPart, counts.X);
  for (int x = part * rowsPerPart; x < endRow; ++x) {
    for (int y = 0; y < counts.Y; ++y) {
      for (int z = 0; z < counts.Z; ++z) {
        const int index = m_grid.Index({x, y, z});
        const XnVector3D normal = Normalize3(XnVector3D{slope(index, x, counts.X, counts.Y * counts.Z, cellSize.X),
                                                        slope(index, y, counts.Y, counts.Z, cellSize.Y),
                                                        slope(index, z, counts.Z, 1, cellSize.Z)});
        // Steps from the center against the outward normal; inside, the negative distance turns
        // this into a step outwards.
        m_closestPoints[index] =
            ToFixedPoint(m_grid.CellCenter({x, y, z}) - normal * static_cast<float>(m_distances[index]), 0);
        m_normalsQ12[index] = ToFixedPoint(normal, NormalBits);
      }
    }
  }
}

float ImplicitSurface::GetSignedDistance(const XnPoint3D& p) const {
  const Vector3DFP rounded = ToFixedPoint(p, 0);
  if (!m_lookupQ15.Contains(rounded)) return FarOutsideMm;

  const XnVector3D offset = ToFloat(rounded - m_lookupQ15.minimum);
  const XnVector3D& cellSize = m_grid.CellSize();
  const Vector3DFP& last = m_lookupQ15.lastCell;
  // A point on the far face would fall one cell too far: 90 / 30 gives 3 where the last cell is 2.
  // Offsets are not negative after the check above, so the cast rounds down.
  const Vector3DFP cell{std::min(static_cast<int32_t>(offset.X / cellSize.X), last.X),
                        std::min(static_cast<int32_t>(offset.Y / cellSize.Y), last.Y),
                        std::min(static_cast<int32_t>(offset.Z / cellSize.Z), last.Z)};
  return static_cast<float>(m_distances[m_grid.Index(cell)]);
}

int32_t ImplicitSurface::IntegerDistance(const Vector3DFP& p) const {
  if (Empty()) return static_cast<int32_t>(FarOutsideMm);
  const Vector3DFP& minimum = m_lookupQ15.minimum;
  const Vector3DFP& maximum = m_lookupQ15.maximum;
  const Vector3DFP inBox{std::clamp(p.X, minimum.X, maximum.X), std::clamp(p.Y, minimum.Y, maximum.Y),
                         std::clamp(p.Z, minimum.Z, maximum.Z)};
  // By way of the box the path can only be longer than the straight one, so for exact distances
  // the sum is an upper bound.
  return BoundedDistance(p, inBox) + m_distances[m_grid.Index(m_lookupQ15.NearestCell(inBox))];
}

int64_t ImplicitSurface::TorsoSurfaceDistanceSquared(const Vector3DFP& p) const {
  int64_t distance = static_cast<int64_t>(FarOutsideMm);
  if (!Empty()) {
    const Vector3DFP cell = m_lookupQ15.NearestCell(p);
    // Squared in 64 bits, as FarOutsideMm alone gives 10^10. The square also drops the sign: 5 mm
    // from the center of a cell 20 mm inside gives 225.
    distance = int64_t{BoundedDistance(p, WholeCellCenter(cell))} + m_distances[m_grid.Index(cell)];
  }
  return distance * distance;
}

float ImplicitSurface::SurfaceDistanceSquared(const XnPoint3D& p) const {
  float distance = FarOutsideMm;
  if (!Empty()) {
    const Vector3DFP cell = m_grid.NearestCell(p);
    distance = Distance3(p, ToFloat(WholeCellCenter(cell))) + static_cast<float>(m_distances[m_grid.Index(cell)]);
  }
  return distance * distance;
}

Vector3DFP ImplicitSurface::WholeCellCenter(const Vector3DFP& cell) const {
  const Vector3DFP& size = m_wholeCellSize;
  return m_lookupQ15.minimum + Vector3DFP{cell.X * size.X, cell.Y * size.Y, cell.Z * size.Z} + size / 2;
}
