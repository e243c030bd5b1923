/*
 * Keeps a map of the pixels inside a polygon, so that Contains and Row are mere lookups. Set tests
 * the pixels within the polygon's bounds, and returns early when neither polygon nor size has
 * changed.
 */
#include "SceneAnalysis/Floor/RegionMask.h"

#include <cmath>
#include <numbers>

#include "SensorUtilities/Maps/Rect2D.h"

namespace {

constexpr float Pi = std::numbers::pi_v<float>;

// Seen from a point inside, the polygon goes all the way round. Its edges are inside.
bool IsInside(const ScenePoints& polygon, int x, int y) {
  const auto angleTo = [&](const ScenePoint& p) {
    return std::atan2(static_cast<float>(p.y - y), static_cast<float>(p.x - x));
  };
  float sum = 0;
  float last = angleTo(polygon.back());
  for (const ScenePoint& point : polygon) {
    if (point == ScenePoint{x, y}) return true;
    const float angle = angleTo(point);
    // Angles jump at half a turn: from 170 to -170 degrees the step is -340, which becomes 20
    // below. The steps add up to a full turn inside and to 0 outside.
    float step = angle - last;
    // The two corners lie in opposite directions, so the pixel is on the edge between them.
    if (std::abs(step) == Pi) return true;
    if (step > Pi) step -= 2 * Pi;
    if (step < -Pi) step += 2 * Pi;
    sum += step;
    last = angle;
  }
  return std::abs(sum) >= Pi;
}

}  // namespace

void RegionMask::Set(const ScenePoints& points, int width, int height) {
  const bool isBounded = points.size() >= 3;
  if (m_inside.Columns() == width && m_inside.Rows() == height && (isBounded ? points == m_points : m_points.empty()))
    return;
  m_points = isBounded ? points : ScenePoints();
  m_inside.Assign(height, width, !isBounded);
  if (!isBounded) return;
  Rect2D bounds;
  for (const ScenePoint& point : points)
    bounds.Add(point.x, point.y);
  // Corners may lie outside the picture, where the map has no pixels to write.
  bounds = bounds.ClippedTo(Rect2D::Whole(width, height));
  for (int y = bounds.minY; y <= bounds.maxY; ++y)
    for (int x = bounds.minX; x <= bounds.maxX; ++x)
      m_inside(x, y) = IsInside(points, x, y);
}
