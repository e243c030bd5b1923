/*
 * Keeps a chain of fitted spans free of overlaps and answers questions about the movement between
 * two times. After Add(), Prune() settles the new span against those before it; the queries count
 * on that, since SpansFrom() finds their first span by binary search over the end times. Sample()
 * walks along the parabolas at a fixed step and VisitPoints() goes through the points behind them;
 * the counts and searches are visitors passed to these two.
 */
#include "HandAnalysis/Trajectories/FittedMotion.h"

#include <algorithm>
#include <cmath>

#include "SensorUtilities/Geometry/Vector3.h"

namespace {

constexpr int64_t SampleStep = 33000;  // microseconds: one frame

// The spans that reach t or begin later. A hand that is followed for minutes has many, and mostly the last few count.
std::span<const FittedTrajectory> SpansFrom(const std::vector<FittedTrajectory>& spans, int64_t t) {
  return {std::ranges::lower_bound(spans, t, {}, &FittedTrajectory::t1), spans.end()};
}

// Calls visit(position, time) for positions at the rate of the frames until it answers false.
template <class Visit>
void Sample(const std::vector<FittedTrajectory>& spans, int64_t from, int64_t to, const Visit& visit) {
  // t carries over from span to span, so the time of a cut that two spans share is not sampled
  // twice.
  int64_t t = from;
  for (const FittedTrajectory& span : SpansFrom(spans, from)) {
    if (span.t1 < t) continue;
    t = std::max(t, span.t0);
    if (t > to) return;
    for (; t <= span.t1; t += SampleStep)
      if (!visit(span.PositionAt(t), t)) return;
  }
}

// Calls visit(span, point) for the fitted points within the times, both included.
template <class Visit>
void VisitPoints(const std::vector<FittedTrajectory>& spans, int64_t from, int64_t to, const Visit& visit) {
  for (const FittedTrajectory& span : SpansFrom(spans, from)) {
    if (span.t0 > to) return;
    // A cut moves t0 and t1 but leaves the points in the span, so those outside must be passed
    // over here. A time at a shared cut belongs to both spans.
    for (const FittedTrajectory::Point& point : span.points)
      if (std::max(from, span.t0) <= point.timestamp && point.timestamp <= std::min(to, span.t1)) visit(span, point);
  }
}

float LargestDifference(const XnPoint3D& a, const XnPoint3D& b) {
  return std::max({std::abs(a.X - b.X), std::abs(a.Y - b.Y), std::abs(a.Z - b.Z)});
}

// Puts two neighbours in the order of time and, where they overlap, cuts both at the time at which they are nearest.
// False when they don't overlap.
bool ResolveOverlap(FittedTrajectory& earlier, FittedTrajectory& later) {
  if (later.t0 <= earlier.t0 && later.t1 <= earlier.t1) std::swap(earlier, later);
  if (earlier.t1 < later.t0) return false;

  constexpr float StepSeconds = 0.03f;
  constexpr int64_t StepMicroseconds = 30000;
  // Tries later.t0 and then steps of 30 ms, to less than one step past earlier.t1. For x = 1000 s
  // until 300 ms and x = 75 + 500 s from 60 ms, the differences are 45, 30, 15 and 0 mm, so the
  // cut is at 150 ms. Among equals the first wins.
  int64_t cut = later.t0;
  float smallest = LargestDifference(earlier.PositionAt(cut), later.PositionAt(cut));
  for (float seconds = StepSeconds;; seconds += StepSeconds) {
    const int64_t t = later.t0 + ToMicroseconds(seconds);
    if (t >= earlier.t1 + StepMicroseconds) break;
    const float difference = LargestDifference(earlier.PositionAt(t), later.PositionAt(t));
    if (difference >= smallest) continue;
    smallest = difference;
    cut = t;
  }
  // When the cut falls outside one of the two, that one now ends no later than it starts, and
  // IsSupported() turns it down.
  earlier.t1 = later.t0 = cut;
  return true;
}

// A span needs a point that fits, if any points are left in it.
bool IsSupported(const FittedTrajectory& span) {
  if (span.t1 <= span.t0) return false;
  int total = 0;
  int inliers = 0;
  for (const FittedTrajectory::Point& point : span.points) {
    if (point.timestamp < span.t0) continue;
    // Stopping here needs the points in the order of time, which Extend() keeps.
    if (point.timestamp > span.t1) break;
    ++total;
    inliers += point.isInlier;
  }
  return total == 0 || inliers > 0;
}

}  // namespace

void FittedMotion::Prune() {
  // Looks at the last two spans only. When the earlier one goes, the newest meets the one before
  // it in the next round, with the start that the cut gave it.
  while (m_spans.size() >= 2) {
    const auto later = m_spans.end() - 1;
    const auto earlier = later - 1;
    if (!ResolveOverlap(*earlier, *later)) return;
    if (!IsSupported(*earlier)) {
      m_spans.erase(earlier);
    } else {
      if (!IsSupported(*later)) m_spans.erase(later);
      return;
    }
  }
}

bool FittedMotion::DiscardBefore(int64_t t) {
  const auto first = std::ranges::find_if(m_spans, [t](const FittedTrajectory& span) { return span.t1 >= t; });
  // Without a span to remove, the first one keeps its start even if that is before t.
  if (first == m_spans.begin()) return false;
  m_spans.erase(m_spans.begin(), first);
  if (!m_spans.empty()) m_spans.front().t0 = std::max(m_spans.front().t0, t);
  return true;
}

std::optional<XnPoint3D> FittedMotion::PositionAt(int64_t t) const {
  const std::span<const FittedTrajectory> spans = SpansFrom(m_spans, t);
  if (spans.empty() || spans.front().t0 > t) return {};
  return spans.front().PositionAt(t);
}

XnVector3D FittedMotion::Integral(int64_t from, int64_t to) const {
  XnVector3D integral = {0, 0, 0};
  for (const FittedTrajectory& span : SpansFrom(m_spans, from)) {
    if (span.t0 > to) break;
    const int64_t end = std::min(span.t1, to);
    // "from" is not raised to span.t0, so a gap is filled by the parabola of the span after it,
    // extended backwards. MotionExtrema divides by the whole time, gaps included, and needs this
    // for its means.
    integral += span.Integral(from, end);
    from = end;
  }
  return integral;
}

LineFitAccumulator FittedMotion::Accumulate(int64_t from, int64_t to) const {
  LineFitAccumulator positions;
  Sample(m_spans, from, to, [&](const XnPoint3D& position, int64_t) {
    positions.AddPoint(position);
    return true;
  });
  return positions;
}

int64_t FittedMotion::FindDepthBelow(int64_t from, int64_t to, float z) const {
  int64_t found = from;
  Sample(m_spans, from, to, [&](const XnPoint3D& position, int64_t t) {
    if (position.Z >= z) return true;
    found = t;
    return false;
  });
  return found;
}

FittedMotion::PointCount FittedMotion::CountPoints(int64_t from, int64_t to) const {
  PointCount count;
  VisitPoints(m_spans, from, to, [&](const FittedTrajectory&, const FittedTrajectory::Point& point) {
    ++count.total;
    count.outliers += !point.isInlier;
  });
  return count;
}

float FittedMotion::ZStepFraction(int64_t from, int64_t to, float direction) const {
  constexpr float Jitter = 5.0f;  // mm
  constexpr float MinStepTime = 0.5f * FittedTrajectory::FramePeriod;
  int steps = 0;
  int good = 0;
  std::optional<TimedPoint> last;
  VisitPoints(m_spans, from, to, [&](const FittedTrajectory& span, const FittedTrajectory::Point& point) {
    if (!point.isInlier) return;
    const TimedPoint next = {point.timestamp, span.PositionAt(point.timestamp)};
    // A point that two spans hold at their cut would make a step of no time. Such a step is not
    // counted, though last still moves on.
    if (last && ElapsedSeconds(last->timestamp, next.timestamp) >= MinStepTime) {
      ++steps;
      // Towards the sensor (-1), a step of +3 mm counts, as -3 > -5, and one of +6 mm doesn't.
      good += (next.position.Z - last->position.Z) * direction > -Jitter;
    }
    last = next;
  });
  return steps == 0 ? 0.0f : static_cast<float>(good) / static_cast<float>(steps);
}
