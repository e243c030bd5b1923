/*
 * Relates planes in shift space to points and directions in the world. The constructor derives a
 * few factors and three tables by shift from the device's geometry, and the other methods only
 * read them. CalcFloor uses the floating-point factors to give one fitted plane its world point
 * and upward normal. SurfaceNormal takes the tables instead and works in integers, since the
 * search calls it for patch after patch.
 */
#include "SceneAnalysis/Floor/FloorGeometry.h"

#include <algorithm>
#include <cmath>

#include "SensorUtilities/Geometry/FixedPoint.h"

namespace {

constexpr int FarthestFloor = 3500;    // mm
constexpr float ReferenceShift = 100;  // at which a point of the plane is taken
constexpr float MinSlope = 1e-5f;      // shifts from row to row; a plane that changes less runs along the rows
constexpr float TableScale = 1 << 14;  // 14 fraction bits
constexpr int NormalShift = 8;         // bits of a surface's normal that are rounded away

int32_t Round(float value) {
  return static_cast<int32_t>(std::floor(value + 0.5f));
}

}  // namespace

FloorGeometry::FloorGeometry(const ShiftTables& tables, const WorldPointConverter& converter)
    : m_nWidth(converter.Width()),
      m_nHeight(converter.Height()),
      m_nFarthestShift(tables.DepthToShift(FarthestFloor)),
      m_fInfinity(4 * tables.EmitterDistance() / tables.ZeroPlanePixelSize() + 801.5f),
      m_fScale(tables.ZeroPlanePixelSize() / (tables.ZeroPlaneDistance() * 40 * tables.EmitterDistance())),
      m_fPixelFactor(converter.PixelSizeFactor()),
      m_fCenterX(converter.CenterX()),
      m_fCenterY(converter.CenterY()),
      m_fReferenceDepth(tables.ShiftToDepthF(ReferenceShift)) {
  for (int shift = 0; shift < tables.ShiftCount(); ++shift) {
    const float offset = m_fInfinity - static_cast<float>(shift);
    m_slope.push_back(Round(1 / m_fPixelFactor * TableScale * m_fScale * offset));
    m_offset.push_back(Round(m_fScale * TableScale * -offset));
    m_squaredOffset.push_back(Round(m_fScale * TableScale * offset * offset));
  }
}

void FloorGeometry::CalcFloor(FloorPlane& floor) const {
  const auto [a, b, c] = floor.plane;
  if (std::abs(b) < MinSlope) {
    floor.valid = false;
    floor.normal = {1, 0, 0};
    floor.point = {1, 1, 1};
    return;
  }
  const auto column = static_cast<float>(m_nWidth / 2);
  // In the middle column, the row at which the plane has ReferenceShift; the check above keeps b
  // from being zero here. With a = 0, b = -0.5 and c = 300 it is (100 - 300) / -0.5 = 400. It may
  // lie outside the picture.
  const float row = (ReferenceShift - c - a * column) / b;
  const float fromMiddle = row - static_cast<float>(m_nHeight / 2);
  const float offset = m_fInfinity - ReferenceShift;
  const float side = m_fScale * offset / m_fPixelFactor;
  // As 1 / depth is linear in the shift, the plane is linear in world coordinates too, and this is
  // its normal, scaled by m_fScale * offset.
  XnVector3D normal = {a * side, -b * side, -m_fScale * offset * offset - m_fScale * offset * b * fromMiddle};
  const float length = std::sqrt(normal.X * normal.X + normal.Y * normal.Y + normal.Z * normal.Z);
  if (length > 1e-8f)
    normal = {normal.X / length, normal.Y / length, normal.Z / length};
  else
    normal = {1, 0, 0};
  // Both signs describe the same plane, but IsLevel compares Y with a positive limit and so needs
  // the one that points up.
  if (normal.Y < 0) normal = {-normal.X, -normal.Y, -normal.Z};
  floor.normal = normal;
  floor.point = {(column - m_fCenterX) * m_fPixelFactor * m_fReferenceDepth,
                 (m_fCenterY - row) * m_fPixelFactor * m_fReferenceDepth, m_fReferenceDepth};
}

FloorGeometry::Direction FloorGeometry::SurfaceNormal(int x, int y, int shift, int left, int above,
                                                      int distance) const {
  // Shifts past the tables' end use the last entry. The tables must not be empty, as they are
  // after default construction.
  const auto i = std::min<std::size_t>(shift, m_slope.size() - 1);
  const int64_t dx = left - shift, dy = above - shift;
  const auto scale = [](int64_t value) { return RoundShift<int64_t>(value, NormalShift); };
  return {scale(m_slope[i] * dx), scale(m_slope[i] * dy),
          scale(int64_t{m_squaredOffset[i]} * distance + (x * dx + y * dy) * m_offset[i])};
}
