/*
 * Finds the distance of two segments by treating them as unbounded lines first. If the nearest
 * points of the lines lie within both segments, that is the answer; otherwise an end of one of
 * them is involved. Nearly parallel lines have no well-defined nearest points and are handled
 * apart.
 */
#include "SensorUtilities/Geometry/Segment3D.h"

#include <algorithm>
#include <utility>

namespace {

constexpr float MinSquaredSine = 1e-8f;  // of the angle between two lines; below it they count as parallel

float ParallelDistance(const XnVector3D& aDirection, const Segment3D& a, const XnVector3D& bDirection,
                       const Segment3D& b) {
  float first = Dot(a.start - b.start, bDirection);
  float last = Dot(a.end - b.start, bDirection);
  // Puts a's ends in the order of b's direction, so that first <= last and the gap test needs only
  // two comparisons.
  if (Dot(aDirection, bDirection) < 0) std::swap(first, last);
  const float bLength = Length(b.end - b.start);
  const float gap = first > bLength ? first - bLength : last < 0 ? -last : 0;
  return Length(Cross(a.start - b.start, bDirection)) + gap;
}

}  // namespace

float SegmentToSegmentDistance(const Segment3D& a, const Segment3D& b) {
  const XnVector3D aDirection = Normalize3(a.end - a.start);
  const XnVector3D bDirection = Normalize3(b.end - b.start);
  const XnVector3D normal = Cross(aDirection, bDirection);
  const float squaredSine = SquaredLength(normal);
  if (squaredSine < MinSquaredSine) return ParallelDistance(aDirection, a, bDirection, b);

  // The points where the two unbounded lines are closest.
  const XnVector3D between = a.start - b.start;
  // Both directions are unit vectors, so s and t are lengths from the starts and compare directly
  // with the segment lengths.
  const float s = Dot(Cross(bDirection, between), normal) / squaredSine;
  const float t = Dot(Cross(aDirection, between), normal) / squaredSine;
  if (0 <= s && s <= Length(a.end - a.start) && 0 <= t && t <= Length(b.end - b.start))
    return Length(between + s * aDirection - t * bDirection);

  // With the lines' nearest points outside, at least one of the two nearest points is an end, so
  // four distances cover all cases.
  return std::sqrt(std::min({a.DistanceSquaredToPoint(b.start), a.DistanceSquaredToPoint(b.end),
                             b.DistanceSquaredToPoint(a.start), b.DistanceSquaredToPoint(a.end)}));
}
