/*
 * Turns the newest spans of a movement into a list of turning points along one axis. Update()
 * drops the last entry if it may have changed, adds the starts, vertices and ends of the two
 * newest spans, and thins these out: first duplicates, then points passed on the way and
 * neighbours closer than the swing. It leaves entries older than the last two it kept as they are.
 * The steps need the list in the order of time, and the motion must still have the spans over
 * which entries are averaged.
 */
#include "HandAnalysis/Trajectories/MotionExtrema.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "SensorUtilities/Geometry/Vector3.h"

namespace {

constexpr std::array<float XnPoint3D::*, 3> Coordinates = {&XnPoint3D::X, &XnPoint3D::Y, &XnPoint3D::Z};

using Roots = BoundedList<float, 4>;

// Adds the times at which a parabola has a value, earlier first.
void AddTimesOfValue(const AxisParabola& parabola, float value, Roots& roots) {
  const auto [a, b, c] = parabola;
  if (a == 0) {
    if (b != 0) roots.Add(-(c - value) / b);
    return;
  }
  const float discriminant = b * b - 4 * a * (c - value);
  if (discriminant < 0) return;
  if (discriminant == 0) {
    roots.Add(parabola.Vertex());
    return;
  }
  // The form in which no two near numbers are subtracted.
  const float r = -(b + (b > 0 ? 1.0f : -1.0f) * std::sqrt(discriminant));
  // r is not 0, as the discriminant is above 0 and both terms of r have the same sign. For s^2 -
  // 3s + 2 = 0, r is 4 and the roots are 4 / 2 = 2 and 2 * 2 / 4 = 1.
  const auto [first, second] = std::minmax({r / (2 * a), 2 * (c - value) / r});
  roots.Add(first);
  roots.Add(second);
}

// The two roots nearest to t, in microseconds; with a single one, that one twice.
std::pair<int64_t, int64_t> NearestTwo(const FittedTrajectory& span, const Roots& roots, int64_t t) {
  if (roots.Empty()) return {t, t};
  std::array<int64_t, 4> times;
  const auto end =
      std::ranges::transform(roots, times.begin(), [&](float s) { return span.tBase + ToMicroseconds(s); }).out;
  const auto distance = [t](int64_t time) { return std::abs(ElapsedSeconds(t, time)); };
  const auto nearest = std::ranges::min_element(times.begin(), end, {}, distance);
  std::rotate(times.begin(), nearest, nearest + 1);
  const auto second = std::ranges::min_element(times.begin() + 1, end, {}, distance);
  return std::minmax({times.front(), second == end ? times.front() : *second});
}

}  // namespace

MotionExtrema::MotionExtrema(Axis axis, float minSwing)
    : m_nAxis(axis), m_coordinate(Coordinates[axis]), m_fMinSwing(minSwing) {}

void MotionExtrema::Update(const FittedMotion& motion) {
  // last(2) needs a motion of at least two spans.
  const std::span<const FittedTrajectory> newest = std::span(motion.Spans()).last(2);
  // An entry that starts within these spans is worked out anew, since their cut or end may have
  // moved.
  if (m_list.size() > 1 && m_list.back().tStart >= newest[0].t0) m_list.pop_back();
  const std::size_t first = m_list.size() > 2 ? m_list.size() - 2 : 0;

  const int64_t notBefore = m_list.empty() ? 0 : m_list.back().tStart;
  for (const FittedTrajectory& span : newest)
    AddExtremaOf(span, notBefore);

  RemoveDuplicates(first);
  std::size_t count;
  // Removing an entry makes new neighbours and merging changes positions, so both passes repeat
  // until a round removes nothing.
  do {
    count = m_list.size();
    RemoveMonotonicExtrema(first);
    MergeCloseExtrema(first, m_list.size(), motion);
  } while (m_list.size() < count);
}

void MotionExtrema::AddExtremaOf(const FittedTrajectory& span, int64_t notBefore) {
  // Start, vertex and end are added in this order to keep the list in the order of time.
  if (span.t0 >= notBefore) m_list.push_back(ComputeExtremum(span, span.t0, TrajectoryExtremum::Boundary));

  const AxisParabola& parabola = span.axes[m_nAxis];
  if (parabola.a != 0) {
    const float vertex = parabola.Vertex();
    const int64_t t = span.tBase + ToMicroseconds(vertex);
    if (span.SecondsAt(span.t0) <= vertex && vertex <= span.SecondsAt(span.t1) && t >= notBefore)
      m_list.push_back(
          ComputeExtremum(span, t, parabola.a < 0 ? TrajectoryExtremum::Peak : TrajectoryExtremum::Valley));
  }

  if (span.t1 >= notBefore) m_list.push_back(ComputeExtremum(span, span.t1, TrajectoryExtremum::Boundary));
}

// The extremum lasts as long as the coordinate stays within a quarter of the swing of its value at t.
TrajectoryExtremum MotionExtrema::ComputeExtremum(const FittedTrajectory& span, int64_t t,
                                                  TrajectoryExtremum::Kind kind) const {
  const AxisParabola& parabola = span.axes[m_nAxis];
  // A coordinate at rest never leaves the band, so the extremum is the whole span.
  if (parabola.a == 0 && parabola.b == 0) return {span.t0, span.t1, span.PositionAt(span.t0), kind};

  const float value = span.ValueAt(m_nAxis, t);
  Roots roots;
  // With a swing of 25 mm the band reaches 6.25 mm to each side; at a steady 1000 mm/s that is
  // 6.25 ms before and after t.
  AddTimesOfValue(parabola, value - 0.25f * m_fMinSwing, roots);
  AddTimesOfValue(parabola, value + 0.25f * m_fMinSwing, roots);
  const auto [from, to] = NearestTwo(span, roots, t);

  TrajectoryExtremum extremum{std::max(from, span.t0), std::min(to, span.t1), {0, 0, 0}, kind};
  extremum.position = extremum.tStart == extremum.tEnd
                          ? span.PositionAt(extremum.tStart)
                          : span.Integral(extremum.tStart, extremum.tEnd) / extremum.Duration();
  if (parabola.a != 0) {
    const int64_t vertex = span.tBase + ToMicroseconds(parabola.Vertex());
    // The mean flattens a turn: by a third of 6.25 mm, about 2.1 mm, for a whole one with a swing
    // of 25. The coordinate therefore gets its exact value at the vertex.
    if (extremum.tStart <= vertex && vertex <= extremum.tEnd)
      extremum.position.*m_coordinate = parabola.c - parabola.b * parabola.b / (4 * parabola.a);
  }
  return extremum;
}

// Those that start together, and those that lie within another.
void MotionExtrema::RemoveDuplicates(std::size_t first) {
  for (std::size_t i = first; i + 1 < m_list.size();) {
    TrajectoryExtremum& kept = m_list[i];
    const TrajectoryExtremum& next = m_list[i + 1];
    // The start and the end of a span at rest both cover all of it, and become one here.
    if (kept.tStart == next.tStart) {
      kept.position = (kept.position + next.position) * 0.5f;
      kept.tEnd = next.tEnd;
    } else if (kept.tStart > next.tStart || kept.tEnd < next.tEnd) {
      ++i;
      continue;
    }
    m_list.erase(m_list.begin() + static_cast<std::ptrdiff_t>(i) + 1);
  }
}

// Those in the middle of a movement that goes on in the same direction.
void MotionExtrema::RemoveMonotonicExtrema(std::size_t first) {
  for (std::size_t i = first; i + 2 < m_list.size();) {
    const float before = Coordinate(m_list[i + 1]) - Coordinate(m_list[i]);
    const float after = Coordinate(m_list[i + 2]) - Coordinate(m_list[i + 1]);
    // With a swing of 25, the 30 is removed from 0, 30, 60 but stays as a peak in 0, 30, 10.
    // Smaller steps are left to MergeCloseExtrema().
    if ((before > 0) == (after > 0) && std::abs(before) > m_fMinSwing && std::abs(after) > m_fMinSwing) {
      m_list.erase(m_list.begin() + static_cast<std::ptrdiff_t>(i) + 1);
    } else {
      m_list[i + 1].kind = before > 0 ? TrajectoryExtremum::Peak : TrajectoryExtremum::Valley;
      ++i;
    }
  }
}

void MotionExtrema::MergeCloseExtrema(std::size_t first, std::size_t end, const FittedMotion& motion) {
  for (std::size_t i = first; i + 1 < end;) {
    TrajectoryExtremum& kept = m_list[i];
    TrajectoryExtremum& next = m_list[i + 1];
    const float swing = Coordinate(next) - Coordinate(kept);
    if (std::abs(swing) >= m_fMinSwing) {
      // This also sets the kind of the last entry, which RemoveMonotonicExtrema() doesn't reach.
      next.kind = swing > 0 ? TrajectoryExtremum::Peak : TrajectoryExtremum::Valley;
      ++i;
      continue;
    }
    // The mean covers the time between the two as well. When they are one and the same moment, it
    // would divide by 0.
    kept.position = kept.tStart == next.tEnd
                        ? (kept.position + next.position) * 0.5f
                        : motion.Integral(kept.tStart, next.tEnd) / ElapsedSeconds(kept.tStart, next.tEnd);
    kept.tEnd = next.tEnd;
    m_list.erase(m_list.begin() + static_cast<std::ptrdiff_t>(i) + 1);
    --end;
  }
}

void MotionExtrema::DiscardBefore(int64_t t, const FittedMotion& motion) {
  const auto first = std::ranges::find_if(m_list, [t](const TrajectoryExtremum& e) { return e.tEnd >= t; });
  if (first == m_list.begin()) return;
  m_list.erase(m_list.begin(), first);
  if (m_list.empty() || motion.Spans().empty()) return;

  m_list.front().tStart = std::max(m_list.front().tStart, t);
  const FittedTrajectory& span = motion.Spans().front();
  // The motion must have dropped its old spans before this call: if its first one ended before t,
  // no boundary would be added.
  if (t < span.t0 || t > span.t1 || m_list.front().tStart <= span.t0) return;
  // Lets the list begin where the movement does. With a swing of 25, a value of 110 at t is merged
  // with an entry at 130, while 100 stays apart and makes that entry a peak.
  m_list.insert(m_list.begin(), TrajectoryExtremum{t, t, span.PositionAt(t), TrajectoryExtremum::Boundary});
  MergeCloseExtrema(0, 2, motion);
}
