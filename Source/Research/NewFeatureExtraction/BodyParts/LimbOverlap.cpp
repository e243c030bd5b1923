/*
 * Decides whether two limbs of a pose cross, have changed places or might be one limb seen twice.
 * Thighs are judged in the torso's own frame or along the line between the hips, so the user's
 * heading does not matter, while forearms and shins are judged first in space and then in the
 * picture. The plane tests work on bounded 64-bit integers, and the distance of two thighs passes
 * through floats only where their lines are not parallel. The joints come from the FP members,
 * which must be up to date before a call.
 */
#include "Research/NewFeatureExtraction/BodyParts/LimbOverlap.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "Research/NewFeatureExtraction/BodyParts/LimbGeometry.h"

namespace {

constexpr int MinCrossProduct = 5;  // segments in a plane with less count as parallel
constexpr int UnitBits = 12, AcrossBits = 14;

// A point of a plane, in pixels or millimetres.
struct PlanePoint {
  // Two bounded points differ by at most 2^15 per axis, so a cross product stays within 2^31, a
  // quarter of it within 2^29 and the square of that within 2^58.
  static constexpr int Limit = 1 << 14;  // fourth powers fit

  static PlanePoint Bounded(int x, int y) { return {std::clamp(x, -Limit, Limit), std::clamp(y, -Limit, Limit)}; }
  PlanePoint operator-(const PlanePoint& other) const { return {x - other.x, y - other.y}; }
  int64_t Dot(const PlanePoint& other) const { return x * other.x + y * other.y; }
  int64_t Cross(const PlanePoint& other) const { return x * other.y - y * other.x; }
  int64_t SquaredLength() const { return Dot(*this); }

  int64_t x, y;
};

struct PlaneSegment {
  PlanePoint start, end;

  // The distance of a point beside the segment is rounded down to a multiple of 16.
  int64_t DistanceSquaredTo(const PlanePoint& p) const {
    const PlanePoint along = end - start, offset = p - start;
    const int64_t projection = offset.Dot(along);
    // A segment without length has projection 0 and leaves here, so the division below has no zero
    // divisor.
    if (projection < 1) return offset.SquaredLength();
    if (projection >= along.SquaredLength()) return (p - end).SquaredLength();
    // The cross product is distance times length. For a segment (300, 0) and an offset (100, 155)
    // it is 46500, a quarter is 11625, and 11625 * 11625 / 90000 = 1501, times 16, gives 24016
    // where 24025 would be exact.
    const auto quarter = RoundShift<int64_t>(along.Cross(offset), 2);
    return quarter * quarter / along.SquaredLength() * 16;
  }
};

bool SegmentsIntersect2DFP(const PlaneSegment& a, const PlaneSegment& b) {
  const PlanePoint alongA = a.end - a.start, alongB = b.end - b.start;
  // The lines meet at part / whole of the way along b.
  const int64_t whole = alongA.Cross(alongB), part = alongA.Cross(a.start - b.start);
  // This also keeps whole >> 2, the divisor below, from being zero, as it would be for 1 to 3.
  if (std::abs(whole) < MinCrossProduct) return false;
  // Tests that part / whole lies between 0 and 1 without dividing; a negative whole turns the
  // comparisons round. With whole = -100, a part of -40 is 0.4 of the way and passes, but -120 is
  // beyond the end.
  if (whole < 0 ? part >= 0 || part < whole : part < 0 || part > whole) return false;

  const auto meeting = [&](int64_t start, int64_t along) {
    return (start * (whole >> 2) + along * (part >> 2)) / (whole >> 2);
  };
  // So far the meeting point is only known to lie on b. Its projection on a's direction must also
  // fall between a's ends.
  const int64_t projection =
      (PlanePoint{meeting(b.start.x, alongB.x), meeting(b.start.y, alongB.y)} - a.start).Dot(alongA);
  return 0 <= projection && projection <= alongA.SquaredLength();
}

struct WholeSegment {
  Vector3DFP start, end;
};

// The least distance of an end of either segment from the other segment.
int64_t EndDistanceSquared(const WholeSegment& a, const WholeSegment& b) {
  const auto ends = [](const WholeSegment& of, const WholeSegment& from) {
    return std::min(PointToSegmentDistanceSqFP(from.start, from.end, of.start),
                    PointToSegmentDistanceSqFP(from.start, from.end, of.end));
  };
  return std::min(ends(a, b), ends(b, a));
}

// For parallel segments this is how far apart their lines are, plus how far the start of "a" lies beyond "b".
int32_t SegmentDistanceFP(const WholeSegment& a, const WholeSegment& b) {
  const Vector3DFP uQ12 = UnitVector(a.end - a.start, UnitBits), vQ12 = UnitVector(b.end - b.start, UnitBits);
  const Vector3DFP offset = a.start - b.start;
  const int32_t lengthA = RoundedLength(a.end - a.start), lengthB = RoundedLength(b.end - b.start);
  // Parallel lines have no single nearest pair of points, and their zero normal would be a divisor
  // below.
  if (CrossAndShift(uQ12, vQ12, UnitBits) == Vector3DFP{}) {
    const int32_t along = RoundShift(Dot(offset, vQ12), UnitBits);
    // With lengthB = 400, a start at -30 or at 430 along b adds 30, and one at 200 adds nothing.
    return std::max({-along, along - lengthB, 0}) + RoundedLength(CrossAndShift(offset, vQ12, UnitBits));
  }

  const XnVector3D u = ToFloat(uQ12, UnitBits), v = ToFloat(vQ12, UnitBits), normal = Cross(u, v);
  // Solves for the points where the two lines come nearest, in millimetres from each start. With u
  // along x, v along y and an offset of (-100, 50, -20), alongA is 100 and alongB is 50, which
  // leaves a gap of 20.
  const float alongA = Dot(Cross(v, ToFloat(offset)), normal) / SquaredLength(normal);
  const float alongB = Dot(Cross(u, ToFloat(offset)), normal) / SquaredLength(normal);
  const auto isWithin = [](float along, int32_t length) { return 0 <= along && along <= static_cast<float>(length); };
  if (isWithin(alongA, lengthA) && isWithin(alongB, lengthB))
    return ToFixedPoint(Length(ToFloat(offset) + u * alongA - v * alongB), 0);
  // When the nearest points of the lines lie outside a segment, the least distance involves an end
  // of one of them, so the four end distances are enough.
  return ToFixedPoint(std::sqrt(static_cast<float>(EndDistanceSquared(a, b))), 0);
}

}  // namespace

bool DoThighsCross(const SkeletonPose& pose) {
  const auto fromFront = [&](const Vector3DFP& joint) {
    const Vector3DFP local = pose.torsoFP.ToLocal(joint);
    return PlanePoint::Bounded(local.X, local.Y);
  };
  const auto thigh = [&](const LimbPose& leg) { return PlaneSegment{fromFront(leg.rootFP), fromFront(leg.middleFP)}; };
  const LimbPose &left = pose.legs[LeftSide], &right = pose.legs[RightSide];
  // Crossed thighs alone do not count: the left foot must also have the greater x, so a leg that
  // crosses and comes back at the shin is refused.
  return fromFront(right.endFP).x < fromFront(left.endFP).x && SegmentsIntersect2DFP(thigh(left), thigh(right));
}

bool AreKneesExchanged(const SkeletonPose& pose, float hipWidth) {
  const int32_t limit = Truncate(3 * hipWidth / 10);
  const Vector3DFP& leftCorner = pose.hipCornersFP[LeftSide];
  const Vector3DFP acrossQ14 = UnitVector(pose.hipCornersFP[RightSide] - leftCorner, AcrossBits);
  const auto across = [&](const Vector3DFP& knee) {
    return RoundShift<int64_t>(Dot(knee - leftCorner, acrossQ14), AcrossBits);
  };
  const LimbPose &left = pose.legs[LeftSide], &right = pose.legs[RightSide];
  // For hips 300 wide the limit is 90: a left knee at 90 and a right one at 0 give -90 and just
  // count. The thigh distance then rules out knees that changed sides with one leg far in front of
  // the other.
  return across(right.middleFP) - across(left.middleFP) <= -limit &&
         SegmentDistanceFP({left.rootFP, left.middleFP}, {right.rootFP, right.middleFP}) <= limit;
}

bool DoLowerLimbsOverlap(const WorldPointConverter& converter, const LimbPose& a, const LimbPose& b, int thresholdMm) {
  const auto meanDepth = [](const LimbPose& limb) { return RoundShift(limb.middleFP.Z + limb.endFP.Z, 1); };
  // The nearer limb sets the scale, which gives the larger of the two possible radii in the
  // picture.
  const int depth = std::min(meanDepth(a), meanDepth(b));
  const int64_t threshold = thresholdMm;
  // The depth must be positive because the radius is divided by it. Only ends are measured here,
  // so limbs that cross midway with all ends far apart do not overlap.
  if (depth <= 0 || EndDistanceSquared({a.middleFP, a.endFP}, {b.middleFP, b.endFP}) >= threshold * threshold)
    return false;

  const auto project = [&](const Vector3DFP& joint) {
    const Pixel pixel = converter.ProjectFixedPoint(joint);
    return PlanePoint::Bounded(pixel.x, pixel.y);
  };
  // The threshold as it appears at this depth: 150 mm at 2000 mm with a focal length of 600 pixels
  // is 45 pixels. The cap bounds the radius before it is squared.
  const int64_t radius = std::min<int64_t>(std::abs(converter.FocalLength() * threshold / depth), MaxWholeNumber);
  // The distance from a segment is greatest at an end of the other one, so two near ends mean that
  // all of it is near.
  const auto covers = [&](const PlaneSegment& segment, const PlaneSegment& other) {
    return std::max(segment.DistanceSquaredTo(other.start), segment.DistanceSquaredTo(other.end)) < radius * radius;
  };
  const PlaneSegment imageA{project(a.middleFP), project(a.endFP)}, imageB{project(b.middleFP), project(b.endFP)};
  // One direction is enough, since a short limb may lie along a long one that reaches far beyond
  // it.
  return covers(imageA, imageB) || covers(imageB, imageA);
}
