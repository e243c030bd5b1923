#pragma once

#include <XnTypes.h>

#include <array>
#include <cstdint>
#include <span>

#include "SensorUtilities/Containers/BoundedList.h"

// Where a hand was at a time.
struct TimedPoint {
  int64_t timestamp = 0;           // microseconds
  XnPoint3D position = {0, 0, 0};  // mm
};

inline float ElapsedSeconds(int64_t from, int64_t to) {
  return static_cast<float>(static_cast<double>(to - from) * 1e-6);
}
// Rounds towards zero. A time that lies years away is brought near enough to calculate with.
int64_t ToMicroseconds(float seconds);

// One coordinate in mm after s seconds: a s^2 + b s + c.
struct AxisParabola {
  float a = 0, b = 0, c = 0;

  // Least squares. The scale brings the differences between the times near 1. All zero when they are too small.
  static AxisParabola Fit(std::span<const float> times, std::span<const float> values, float scale);

  float At(float s) const { return (a * s + b) * s + c; }
  float Integral(float from, float to) const;
  // When it turns; a must not be 0.
  float Vertex() const { return -b / (2 * a); }
};

// A coordinate, and the index of its parabola.
enum Axis { AxisX, AxisY, AxisZ };

// A short stretch of a hand's movement as a parabola in time for each coordinate.
struct FittedTrajectory {
  static constexpr float FramePeriod = 0.033f;    // seconds
  static constexpr int MaxMissingFrames = 4;      // in a row, for a movement that goes on after them
  static constexpr float MaxInlierError = 15.0f;  // mm in any coordinate; not itself allowed
  static constexpr std::size_t MaxPoints = 16;

  // A point that the fit has looked at.
  struct Point {
    int64_t timestamp;
    bool isInlier;
  };

  int64_t t0 = 0;     // of the first inlier, in microseconds like all times
  int64_t t1 = 0;     // of the last one
  int64_t tBase = 0;  // when the parabolas' time is 0
  std::array<AxisParabola, 3> axes;
  BoundedList<Point, MaxPoints> points;

  float SecondsAt(int64_t t) const { return ElapsedSeconds(tBase, t); }
  float ValueAt(Axis axis, int64_t t) const { return axes[axis].At(SecondsAt(t)); }
  XnPoint3D PositionAt(int64_t t) const;
  XnVector3D Integral(int64_t from, int64_t to) const;  // mm * seconds
  // How far (mm) a point is off, in the coordinate in which it is farthest off.
  float Error(const TimedPoint& point) const;

  // Takes in a point outside of the stretch when it lies on the parabolas.
  void Extend(const TimedPoint& point);
};
