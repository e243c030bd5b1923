/*
 * Fits a parabola to one coordinate by least squares, and evaluates, integrates and extends a
 * stretch made of three of them. Times come in as microseconds and are turned into seconds since
 * tBase before they reach an AxisParabola. Positions and integrals are not held to t0 and t1, so a
 * stretch also answers for times outside of it.
 */
#include "HandAnalysis/Trajectories/FittedTrajectory.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "SensorUtilities/Geometry/Vector3.h"

int64_t ToMicroseconds(float seconds) {
  constexpr float Limit = 1e15f;
  // Clamped before the cast, which is undefined for a float beyond the range of int64_t. Vertex()
  // of a nearly straight parabola can lie that far away.
  return static_cast<int64_t>(std::clamp(seconds * 1e6f, -Limit, Limit));
}

AxisParabola AxisParabola::Fit(std::span<const float> times, std::span<const float> values, float scale) {
  const float n = static_cast<float>(times.size());
  const float meanTime = std::accumulate(times.begin(), times.end(), 0.0f) / n;
  const float meanValue = std::accumulate(values.begin(), values.end(), 0.0f) / n;

  // Sums of the times' powers, and of the values times these.
  float s1 = 0, s2 = 0, s3 = 0, s4 = 0;
  float y0 = 0, y1 = 0, y2 = 0;
  for (std::size_t i = 0; i < times.size(); ++i) {
    const float s = (times[i] - meanTime) * scale;
    const float y = values[i] - meanValue;
    s1 += s;
    s2 += s * s;
    s3 += s * s * s;
    s4 += s * s * s * s;
    y0 += y;
    y1 += s * y;
    y2 += s * s * y;
  }

  // The normal equations, solved by cofactors.
  const float c11 = s2 * n - s1 * s1;
  const float c12 = s1 * s2 - n * s3;
  const float c13 = s1 * s3 - s2 * s2;
  const float determinant = s4 * c11 + s3 * c12 + s2 * c13;
  // Three times 0.033 s apart give 4 when scaled to be 1 apart, but 5.2e-9 unscaled, which counts
  // as zero here. Times that are all the same end here too.
  if (std::abs(determinant) <= 1e-8f) return {};
  const float c22 = n * s4 - s2 * s2;
  const float c23 = s2 * s3 - s1 * s4;
  const float c33 = s2 * s4 - s3 * s3;
  const float alpha = (c11 * y2 + c12 * y1 + c13 * y0) / determinant;
  const float beta = (c12 * y2 + c22 * y1 + c23 * y0) / determinant;
  const float gamma = (c13 * y2 + c23 * y1 + c33 * y0) / determinant;

  AxisParabola parabola;
  // Goes back from (t - meanTime) * scale to plain t by multiplying out: with a mean of 1, 2(t -
  // 1)^2 + 3(t - 1) becomes 2t^2 - t - 1.
  parabola.a = alpha * scale * scale;
  parabola.b = beta * scale - 2 * parabola.a * meanTime;
  parabola.c = (parabola.a * meanTime - beta * scale) * meanTime + meanValue + gamma;
  return parabola;
}

float AxisParabola::Integral(float from, float to) const {
  return c * (to - from) + a / 3 * (to * to * to - from * from * from) + b / 2 * (to * to - from * from);
}

XnPoint3D FittedTrajectory::PositionAt(int64_t t) const {
  const float s = SecondsAt(t);
  return {axes[AxisX].At(s), axes[AxisY].At(s), axes[AxisZ].At(s)};
}

XnVector3D FittedTrajectory::Integral(int64_t from, int64_t to) const {
  const float a = SecondsAt(from), b = SecondsAt(to);
  return {axes[AxisX].Integral(a, b), axes[AxisY].Integral(a, b), axes[AxisZ].Integral(a, b)};
}

float FittedTrajectory::Error(const TimedPoint& point) const {
  const XnVector3D error = PositionAt(point.timestamp) - point.position;
  return std::max({std::abs(error.X), std::abs(error.Y), std::abs(error.Z)});
}

void FittedTrajectory::Extend(const TimedPoint& point) {
  if (Error(point) >= MaxInlierError) return;
  if (point.timestamp > t1) {
    t1 = point.timestamp;
    points.Add({point.timestamp, true});
  } else if (point.timestamp < t0) {
    t0 = point.timestamp;
    // Brings the new point to the front to keep the order of time, but only if the list took it;
    // otherwise an older point would be moved.
    if (points.Add({point.timestamp, true})) std::rotate(points.begin(), points.end() - 1, points.end());
  }
}
