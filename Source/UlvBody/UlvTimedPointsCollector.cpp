#include "UlvBody/UlvTimedPointsCollector.h"

#include <algorithm>

#include "SensorUtilities/Geometry/Vector3.h"

void UlvTimedPointsCollector::AddPoint(const XnPoint3D& position, XnUInt64 time) {
  RemoveOlderThan(time);
  m_points.push_back({position, time});
}

void UlvTimedPointsCollector::RemoveOlderThan(XnUInt64 time) {
  const auto isRecent = [&](const UlvTimedPoint& point) { return point.time + m_nWindow >= time; };
  m_points.erase(m_points.begin(), std::ranges::find_if(m_points, isRecent));
}

XnPoint3D UlvTimedPointsCollector::GetAveragePoint() const {
  XnPoint3D sum{0, 0, 0};
  for (const UlvTimedPoint& point : m_points)
    sum += point.position;
  return sum / static_cast<float>(Count());
}

XnVector3D UlvTimedPointsCollector::GetStandardDeviation() const {
  const XnPoint3D mean = GetAveragePoint();
  XnVector3D variance{0, 0, 0};
  for (const UlvTimedPoint& point : m_points) {
    const XnVector3D d = point.position - mean;
    variance += {d.X * d.X, d.Y * d.Y, d.Z * d.Z};
  }
  variance /= static_cast<float>(Count());
  return {std::sqrt(variance.X), std::sqrt(variance.Y), std::sqrt(variance.Z)};
}
