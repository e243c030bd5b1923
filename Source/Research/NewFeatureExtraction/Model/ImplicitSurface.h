#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/Model/CellGrid.h"

// A grid around the torso that knows for each cell how far away the torso's surface is (whole millimetres, negative
// inside), where its closest point lies and which way it faces. All points are in the torso's own coordinates.
//
// To fill one: ResizeGrid, write the Distances, ComputeNormals, RefineClosestPoints (ClosestPoints.h). Every look-up
// may be used before there is a grid.
class ImplicitSurface {
public:
  static constexpr int NormalBits = 12;
  static constexpr int NoCell = -1;
  static constexpr float FarOutsideMm = 100000;     // GetSignedDistance outside the grid
  static constexpr int32_t OutsideGridValue = 724;  // GetGridValue outside the grid

  void ResizeGrid(const CellGrid& grid);
  // Normals and closest points from the distances, for one of "partCount" equal pieces along x.
  void ComputeNormals(int part = 0, int partCount = 1);

  bool Empty() const { return m_distances.empty(); }
  const CellGrid& Grid() const { return m_grid; }
  std::span<int32_t> Distances() { return m_distances; }
  std::span<const int32_t> Distances() const { return m_distances; }
  std::span<Vector3DFP> ClosestPoints() { return m_closestPoints; }

  // A cell's contents, by its index in the grid.
  int32_t Distance(int cell) const { return m_distances[cell]; }
  const Vector3DFP& ClosestPoint(int cell) const { return m_closestPoints[cell]; }
  const Vector3DFP& NormalQ12(int cell) const { return m_normalsQ12[cell]; }  // outwards

  // Each look-up rounds differently, and its users' thresholds go with that.

  // For points that are not rounded: the distance at a point's cell; FarOutsideMm outside the grid.
  float GetSignedDistance(const XnPoint3D& p) const;

  // For the fitting: the index of a point's cell; NoCell outside the grid.
  int CellLookupIndex(const Vector3DFP& p) const { return m_lookupQ16.Contains(p) ? NearestCellIndex(p) : NoCell; }
  // For the fitting too, but a point outside gets the nearest cell at the border. Not for an empty surface.
  int NearestCellIndex(const Vector3DFP& p) const { return m_grid.Index(m_lookupQ16.NearestCell(p)); }
  // Stored calibrations hold this look-up's factors and fraction bits.
  const CellLookup& LookupQ16() const { return m_lookupQ16; }

  // For labelling pixels: the distance at a point's cell.
  int32_t GetGridValue(const Vector3DFP& p) const {
    return m_lookupQ10.Contains(p) ? m_distances[m_grid.Index(m_lookupQ10.NearestCell(p))] : OutsideGridValue;
  }

  // For limbs, which may be far outside: the distance to the grid's box plus the one found there.
  int32_t IntegerDistance(const Vector3DFP& p) const;
  // For scoring poses: the distance to the center of the nearest cell plus the one found there, squared.
  int64_t TorsoSurfaceDistanceSquared(const Vector3DFP& p) const;
  // For knees: as for scoring poses, but by the grid's exact cells and without rounding.
  float SurfaceDistanceSquared(const XnPoint3D& p) const;

private:
  Vector3DFP WholeCellCenter(const Vector3DFP& cell) const;

  CellGrid m_grid;
  CellLookup m_lookupQ16;  // between the rounded corners
  CellLookup m_lookupQ10;  // between the rounded corners too
  CellLookup m_lookupQ15;  // between the truncated corners, with cells of whole millimetres
  Vector3DFP m_wholeCellSize;

  std::vector<int32_t> m_distances;
  std::vector<Vector3DFP> m_closestPoints;
  std::vector<Vector3DFP> m_normalsQ12;
};
