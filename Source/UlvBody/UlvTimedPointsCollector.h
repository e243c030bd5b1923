#pragma once

#include <XnTypes.h>

#include <vector>

// Where something has been during the last moments.
class UlvTimedPointsCollector {
public:
  explicit UlvTimedPointsCollector(XnUInt64 windowMicroseconds) : m_nWindow(windowMicroseconds) {}

  void AddPoint(const XnPoint3D& position, XnUInt64 time);
  // Forgets the points that have fallen out of the window by this time.
  void RemoveOlderThan(XnUInt64 time);
  void Clear() { m_points.clear(); }

  int Count() const { return static_cast<int>(m_points.size()); }
  // Both work axis by axis, and need at least one point.
  XnPoint3D GetAveragePoint() const;
  XnVector3D GetStandardDeviation() const;

private:
  // A position (mm) and when it was there (microseconds).
  struct UlvTimedPoint {
    XnPoint3D position;
    XnUInt64 time;
  };

  XnUInt64 m_nWindow;
  std::vector<UlvTimedPoint> m_points;  // the oldest first
};
