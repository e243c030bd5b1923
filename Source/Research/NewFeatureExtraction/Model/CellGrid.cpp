/*
 * Cuts a box into equal cells and finds the cell of a point, in floating point by CellGrid and in
 * whole numbers by CellLookup. The constructor divides by the counts without a test, so IsUsable
 * has to hold first.
 */
#include "Research/NewFeatureExtraction/Model/CellGrid.h"

#include <limits>

namespace {

constexpr float MinCellSizeMm = 1;
constexpr float MaxCoordinateMm = 100000;

// The count is tested before the division. A NaN bound fails the comparisons, and a box turned
// inside out fails by its negative cell size.
bool IsUsableAxis(float minimum, float maximum, int count) {
  return count >= 1 && minimum >= -MaxCoordinateMm && maximum <= MaxCoordinateMm &&
         (maximum - minimum) / static_cast<float>(count) >= MinCellSizeMm;
}

int NearestCellAlong(float offset, float cellSize, int count) {
  const float cell = offset * (1 / cellSize);
  // The limit is applied before the cast, so a far point cannot overflow the int. With 4 cells of
  // 100 mm, an offset of 950 gives 9.5 and then cell 3.
  return cell > 0 ? static_cast<int>(std::min(cell, static_cast<float>(count - 1))) : 0;
}

}  // namespace

bool CellGrid::IsUsable(const Box3D<float>& box, const Vector3DFP& counts) {
  // The product is formed in 64 bits because CellCount and Index compute in int.
  return IsUsableAxis(box.minX, box.maxX, counts.X) && IsUsableAxis(box.minY, box.maxY, counts.Y) &&
         IsUsableAxis(box.minZ, box.maxZ, counts.Z) &&
         int64_t{counts.X} * counts.Y * counts.Z <= std::numeric_limits<int>::max();
}

CellGrid::CellGrid(const Box3D<float>& box, const Vector3DFP& counts)
    : m_box(box),
      m_counts(counts),
      m_cellSize{(box.maxX - box.minX) / static_cast<float>(counts.X),
                 (box.maxY - box.minY) / static_cast<float>(counts.Y),
                 (box.maxZ - box.minZ) / static_cast<float>(counts.Z)} {}

Vector3DFP CellGrid::NearestCell(const XnPoint3D& p) const {
  return {NearestCellAlong(p.X - m_box.minX, m_cellSize.X, m_counts.X),
          NearestCellAlong(p.Y - m_box.minY, m_cellSize.Y, m_counts.Y),
          NearestCellAlong(p.Z - m_box.minZ, m_cellSize.Z, m_counts.Z)};
}

CellLookup CellLookup::Make(const Vector3DFP& minimum, const Vector3DFP& maximum, const Vector3DFP& counts,
                            const XnVector3D& cellSize, int fractionBits) {
  const XnVector3D cellsPerMm{1 / cellSize.X, 1 / cellSize.Y, 1 / cellSize.Z};
  // With cells of 64 mm and 16 fraction bits the scale is 1024, and an offset of 200 mm gives 200
  // * 1024 >> 16 = 3.
  return {minimum, maximum, counts - Vector3DFP{1, 1, 1}, ToFixedPoint(cellsPerMm, fractionBits), fractionBits};
}
