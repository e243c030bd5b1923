#include "SceneAnalysis/Floor/FloorGeometry.h"

#include <algorithm>

namespace {

constexpr int FarthestFloor = 3500;    // mm
constexpr float ReferenceShift = 100;  // at which a point of the plane is taken
constexpr float TableScale = 1 << 14;

int32_t Round(float value) {
  return static_cast<int32_t>(std::floor(value + 0.5f));
}

}  // namespace

FloorGeometry::FloorGeometry(const ShiftTables& tables, const WorldPointConverter& converter)
    : m_width(converter.Width()),
      m_height(converter.Height()),
      m_farthestShift(tables.DepthToShift(FarthestFloor)),
      m_infinity(4 * tables.EmitterDistance() / tables.ZeroPlanePixelSize() + 801.5f),
      m_scale(tables.ZeroPlanePixelSize() / (tables.ZeroPlaneDistance() * 40 * tables.EmitterDistance())),
      m_pixelFactor(converter.PixelSizeFactor()),
      m_centerX(converter.CenterX()),
      m_centerY(converter.CenterY()),
      m_referenceDepth(tables.ShiftToDepthF(ReferenceShift)) {
  for (int shift = 0; shift < tables.ShiftCount(); ++shift) {
    const float offset = m_infinity - static_cast<float>(shift);
    m_slope.push_back(Round(1 / m_pixelFactor * TableScale * m_scale * offset));
    m_offset.push_back(Round(m_scale * TableScale * -offset));
    m_squaredOffset.push_back(Round(m_scale * TableScale * offset * offset));
  }
}

void FloorGeometry::CalcFloor(FloorPlane& floor) const {
  const auto [a, b, c] = floor.plane;
  if (std::abs(b) < 1e-5f) {
    floor.valid = false;
    floor.normal = {1, 0, 0};
    floor.point = {1, 1, 1};
    return;
  }
  const auto column = static_cast<float>(m_width / 2);
  const float row = (ReferenceShift - c - a * column) / b;
  const float fromMiddle = row - static_cast<float>(m_height / 2);
  const float offset = m_infinity - ReferenceShift;
  const float side = m_scale * offset / m_pixelFactor;
  XnVector3D normal = {a * side, -b * side, -m_scale * offset * offset - m_scale * offset * b * fromMiddle};
  const float length = std::sqrt(normal.X * normal.X + normal.Y * normal.Y + normal.Z * normal.Z);
  if (length > 1e-8f)
    normal = {normal.X / length, normal.Y / length, normal.Z / length};
  else
    normal = {1, 0, 0};
  if (normal.Y < 0) normal = {-normal.X, -normal.Y, -normal.Z};
  floor.normal = normal;
  floor.point = {(column - m_centerX) * m_pixelFactor * m_referenceDepth,
                 (m_centerY - row) * m_pixelFactor * m_referenceDepth, m_referenceDepth};
}

FloorGeometry::Direction FloorGeometry::SurfaceNormal(int x, int y, int shift, int left, int above,
                                                      int distance) const {
  const auto i = std::min<std::size_t>(shift, m_slope.size() - 1);
  const int64_t dx = left - shift, dy = above - shift;
  const auto scale = [](int64_t value) { return (value + 128) >> 8; };
  return {scale(m_slope[i] * dx), scale(m_slope[i] * dy),
          scale(int64_t{m_squaredOffset[i]} * distance + (x * dx + y * dy) * m_offset[i])};
}
