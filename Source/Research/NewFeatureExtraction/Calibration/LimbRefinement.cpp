#include "Research/NewFeatureExtraction/Calibration/LimbRefinement.h"

#include <cmath>

#include "SensorUtilities/Geometry/LineFit.h"

namespace {

constexpr int None = ContourSegment::None;
constexpr float MinBendCosine = 0.5f;        // 60 degrees, between neighbours and to the axis
constexpr float MinSteepness = 0.25881904f;  // 15 degrees off the horizontal, where the upper arm lies
constexpr float MaxLimbLengthMm = 800;
constexpr float FingertipMm = 30;           // the edges curve towards each other there
constexpr float LevellingOvershoot = 0.2f;  // how far one edge may overtake the other, as a share of their difference

// One edge of the limb, as a run of neighbouring segments that grows from the paired one.
class LimbEdge {
public:
  LimbEdge(const Contours& contours, int segment, bool runsToTip, const XnVector3D& axisDirection)
      : m_contours(contours),
        m_bRunsToTip(runsToTip),
        m_axisDirection(axisDirection),
        m_nBodySegment(segment),
        m_nTipSegment(segment) {}

  int BodySegment() const { return m_nBodySegment; }
  bool IsOneSegment() const { return m_nBodySegment == m_nTipSegment; }
  const XnPoint3D& BodyEnd() const { return BodyEndOf(m_nBodySegment); }
  XnVector3D DirectionToTipFrom(const XnPoint3D& point) const {
    return Normalize3((m_bRunsToTip ? Line(m_nTipSegment).end : Line(m_nTipSegment).start) - point);
  }

  void GrowTowardsTip() {
    while (GoesOn(m_nTipSegment, TowardsTip(m_nTipSegment)))
      m_nTipSegment = TowardsTip(m_nTipSegment);
  }

  // Goes on as long as the end that the edge would get is allowed.
  void GrowTowardsBody(const auto& isAllowed) {
    for (int next = TowardsBody(m_nBodySegment); GoesOn(m_nBodySegment, next); next = TowardsBody(next)) {
      if (std::abs(Line(next).direction.Y) < MinSteepness || !isAllowed(BodyEndOf(next))) return;
      m_nBodySegment = next;
    }
  }

  // Gives up segments at the body's end until it starts about where the other edge does.
  void LevelWith(float otherPosition, const Line3D<float>& towardsTip) {
    float position = towardsTip.Project(BodyEnd());
    while (!IsOneSegment() && position <= otherPosition) {
      const int next = TowardsTip(m_nBodySegment);
      const float nextPosition = towardsTip.Project(BodyEndOf(next));
      if (nextPosition > otherPosition + LevellingOvershoot * (otherPosition - position)) return;
      position = nextPosition;
      m_nBodySegment = next;
    }
  }

  // The edge's points in the contour's order, without those at the tip's end that lie at this position or beyond,
  // unless all do.
  std::span<const ContourPoint> PointsBefore(float position, const Line3D<float>& towardsTip) const {
    const int first = m_contours.segments[m_bRunsToTip ? m_nBodySegment : m_nTipSegment].firstPoint;
    const int last = m_contours.segments[m_bRunsToTip ? m_nTipSegment : m_nBodySegment].lastPoint;
    const auto all = std::span(m_contours.points).subspan(first, last - first + 1);
    for (std::size_t count = all.size(); count > 0; --count) {
      const auto kept = m_bRunsToTip ? all.first(count) : all.last(count);
      if (towardsTip.Project((m_bRunsToTip ? kept.back() : kept.front()).world) < position) return kept;
    }
    return all;
  }

private:
  const LimbSegment& Line(int segment) const { return m_contours.segments[segment].line; }
  const XnPoint3D& BodyEndOf(int segment) const { return m_bRunsToTip ? Line(segment).start : Line(segment).end; }
  int Neighbour(int segment, bool forwards) const {
    return forwards ? m_contours.segments[segment].next : m_contours.segments[segment].previous;
  }
  int TowardsTip(int segment) const { return Neighbour(segment, m_bRunsToTip); }
  int TowardsBody(int segment) const { return Neighbour(segment, !m_bRunsToTip); }
  bool GoesOn(int segment, int neighbour) const {
    return neighbour != None && Dot(Line(segment).direction, Line(neighbour).direction) >= MinBendCosine &&
           Dot(Line(neighbour).direction, m_axisDirection) >= MinBendCosine;
  }

  const Contours& m_contours;
  bool m_bRunsToTip;
  XnVector3D m_axisDirection;  // in the sense in which this edge runs
  int m_nBodySegment;
  int m_nTipSegment;
};

// The inner edge ends clearly, at the upper arm. The outer one may grow only while it gets more like the inner.
void GrowEdges(LimbEdge& inner, LimbEdge& outer, const XnPoint3D& tipPoint) {
  const auto isWithinReach = [&](const XnPoint3D& end) {
    return SquaredDistance3(end, tipPoint) <= MaxLimbLengthMm * MaxLimbLengthMm;
  };
  inner.GrowTowardsTip();
  inner.GrowTowardsBody(isWithinReach);
  const XnVector3D innerDirection = inner.DirectionToTipFrom(inner.BodyEnd());

  outer.GrowTowardsTip();
  const auto agreement = [&](const XnPoint3D& end) { return Dot(outer.DirectionToTipFrom(end), innerDirection); };
  const float firstAgreement = agreement(outer.BodyEnd());
  outer.GrowTowardsBody([&](const XnPoint3D& end) { return agreement(end) >= firstAgreement && isWithinReach(end); });
}

// The fit is made in the image, where the noise of each coordinate is known.
LimbSegment FitEdge(std::span<const ContourPoint> points, const MeasurementInput& input) {
  const XnVector3D& scale = input.contours.scale;
  const auto normalised = [&](const ContourPoint& point) {
    const XnPoint3D image = point.Image();
    return XnPoint3D{image.X / scale.X, image.Y / scale.Y, image.Z / scale.Z};
  };
  const auto inImage = [&](const XnVector3D& v) { return XnVector3D{v.X * scale.X, v.Y * scale.Y, v.Z * scale.Z}; };

  LineFitAccumulator moments{.origin = normalised(points.front())};
  for (const ContourPoint& point : points)
    moments.AddPoint(normalised(point));
  const Line3D<float> fitted = moments.FitLine();
  const Line3D<float> line{inImage(fitted.origin), Normalize3(inImage(fitted.direction))};

  const auto footInWorld = [&](const ContourPoint& point) {
    const XnPoint3D foot = line.ClosestPoint(point.Image());
    return input.converter.ProjectiveToRealWorld(foot.X, foot.Y, input.tables.ShiftToDepthF(foot.Z));
  };
  return {footInWorld(points.front()), footInWorld(points.back())};
}

}  // namespace

void RefineLimbFromContour(const MeasurementInput& input, LimbPair& pair) {
  if (!pair.tip) return;
  const bool firstRunsToTip = pair.IsTipAtEndOf(input.contours.segments[pair.segments[0]].line);
  const Line3D<float> towardsTip{pair.axis.origin, firstRunsToTip ? pair.axis.direction : -pair.axis.direction};
  LimbEdge first(input.contours, pair.segments[0], firstRunsToTip, pair.axis.direction);
  LimbEdge second(input.contours, pair.segments[1], !firstRunsToTip, -pair.axis.direction);

  // Of a raised right arm it is the inner edge that runs to the tip.
  const bool isRightArm = pair.tipPoint.X >= input.Center().X;
  if (isRightArm == firstRunsToTip)
    GrowEdges(first, second, pair.tipPoint);
  else
    GrowEdges(second, first, pair.tipPoint);

  const float firstPosition = towardsTip.Project(first.BodyEnd());
  const float secondPosition = towardsTip.Project(second.BodyEnd());
  if (firstPosition < secondPosition)
    first.LevelWith(secondPosition, towardsTip);
  else
    second.LevelWith(firstPosition, towardsTip);

  const std::array bodySegments{first.BodySegment(), second.BodySegment()};
  if (bodySegments == pair.segments && first.IsOneSegment() && second.IsOneSegment()) return;

  const float fingertipStart = towardsTip.Project(pair.tipPoint) - FingertipMm;
  const auto firstPoints = first.PointsBefore(fingertipStart, towardsTip);
  const auto secondPoints = second.PointsBefore(fingertipStart, towardsTip);
  if (firstPoints.size() < 2 || secondPoints.size() < 2) return;

  pair.segments = bodySegments;
  pair.SetFromSegments(FitEdge(firstPoints, input), FitEdge(secondPoints, input));
  pair.SetTip(*pair.tip);
}
