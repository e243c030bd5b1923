#pragma once

#include <cstdint>
#include <span>

#include "SensorUtilities/Geometry/Vector2.h"
#include "SensorUtilities/Geometry/Vector3.h"

// Lines of the medial axis run down through the middles of the silhouette's rows, or to the right through the middles
// of its columns.
enum class AxisCourse { Down, Right };

// The components of a pixel, or of a direction in the picture, along a course and across it.
template <class Point>
constexpr auto Along(AxisCourse course, Point p) {
  return course == AxisCourse::Down ? p.y : p.x;
}
constexpr Pixel StepOn(AxisCourse course, int along, int across) {
  return course == AxisCourse::Down ? Pixel{across, along} : Pixel{along, across};
}

// A point of a line: the middle of a run of the user's pixels.
struct AxisPoint {
  Pixel pixel;
  int depth = 0;
  int32_t width = 0;  // of the silhouette across the line: the sum of the distances to its two edges, in pixels
};

// A line as it is seen from one of its ends: point 0 is that end.
struct AxisEnd {
  std::span<const AxisPoint> line;  // in the order of its course
  AxisCourse course;
  bool isLast;

  int Count() const { return static_cast<int>(line.size()); }
  const AxisPoint& operator[](int i) const { return line[isLast ? Count() - 1 - i : i]; }
  int Outwards() const { return isLast ? 1 : -1; }  // along the course
};
