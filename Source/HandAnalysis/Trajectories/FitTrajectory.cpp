/*
 * Fits one parabola over time to each axis of a series of points, despite outliers. Random samples
 * of three points each give a candidate, and the one that most points agree with wins. Points must
 * be in order of time, since the first and last give the span.
 */
#include "HandAnalysis/Trajectories/FitTrajectory.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "SensorUtilities/Geometry/MultiplyWithCarry.h"

namespace {

constexpr std::size_t SampleSize = 3;
constexpr int MaxSamples = 49;
constexpr float TimeScale = 30.0f;
constexpr double MinInlierShare = 0.6;  // of the frames that the points span

using Sample = std::array<std::size_t, SampleSize>;

// Distinct indices below the count.
Sample SelectSample(MultiplyWithCarry& random, std::size_t count) {
  std::array<std::size_t, FittedTrajectory::MaxPoints> pool;
  std::iota(pool.begin(), pool.begin() + count, std::size_t{0});
  Sample sample;
  for (std::size_t& index : sample) {
    // The last free index fills the drawn slot, so none comes twice: of 0 to 4, drawing 1 leaves
    // 0, 4, 2, 3.
    std::size_t& drawn = pool[random.Next() % count];
    index = drawn;
    drawn = pool[--count];
  }
  return sample;
}

std::array<AxisParabola, 3> FitSample(std::span<const TimedPoint> points, const Sample& sample) {
  std::array<float, SampleSize> t, x, y, z;
  for (std::size_t i = 0; i < SampleSize; ++i) {
    const TimedPoint& point = points[sample[i]];
    t[i] = ElapsedSeconds(points.front().timestamp, point.timestamp);
    x[i] = point.position.X, y[i] = point.position.Y, z[i] = point.position.Z;
  }
  return {AxisParabola::Fit(t, x, TimeScale), AxisParabola::Fit(t, y, TimeScale), AxisParabola::Fit(t, z, TimeScale)};
}

}  // namespace

std::optional<FittedTrajectory> FitTrajectory(std::span<const TimedPoint> points, uint32_t seed) {
  if (points.size() < SampleSize || points.size() > FittedTrajectory::MaxPoints) return {};

  FittedTrajectory fit;
  fit.tBase = points.front().timestamp;
  const auto isInlier = [&](const TimedPoint& point) { return fit.Error(point) < FittedTrajectory::MaxInlierError; };

  MultiplyWithCarry random = seed == 0 ? MultiplyWithCarry() : MultiplyWithCarry(seed);
  std::array<AxisParabola, 3> best;
  std::ptrdiff_t bestScore = 0;
  for (int i = 0; i < MaxSamples && bestScore < std::ssize(points); ++i) {
    // isInlier reads these axes, so each candidate must be stored here before it is counted, and
    // the best one put back before points are marked.
    fit.axes = FitSample(points, SelectSample(random, points.size()));
    const std::ptrdiff_t score = std::ranges::count_if(points, isInlier);
    if (score <= bestScore) continue;
    bestScore = score;
    best = fit.axes;
  }
  const float duration = ElapsedSeconds(fit.tBase, points.back().timestamp);
  // Missing frames count against the fit: a span of 20 frames needs 12 inliers, so 10 perfect
  // points fail.
  const double expected = std::floor(duration / FittedTrajectory::FramePeriod);
  if (bestScore == 0 || static_cast<double>(bestScore) < MinInlierShare * expected) return {};

  fit.axes = best;
  for (const TimedPoint& point : points)
    fit.points.Add({point.timestamp, isInlier(point)});
  // Always finds one, as a score of 0 has returned above.
  fit.t0 = std::ranges::find_if(points, isInlier)->timestamp;
  fit.t1 = std::find_if(points.rbegin(), points.rend(), isInlier)->timestamp;
  return fit;
}
