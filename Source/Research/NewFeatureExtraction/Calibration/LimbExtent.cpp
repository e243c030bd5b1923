#include "Research/NewFeatureExtraction/Calibration/LimbExtent.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float MaxOvershootMm = 200;     // of the contour beyond the edges
constexpr float NearEndsMm2 = 100 * 100;  // two walks that end within this distance, squared, have met
constexpr float LoneEndMm2 = 1e8f;        // stands for the distance to an end that is not there
constexpr int NearEndsWeight = 3;         // what it adds to a tip's weight that they have met
constexpr float SquaredTubeRadiusInWidths = 1.5f;

// The space in the image, shifts included, that a limb's contour must not leave.
class LimbTube {
public:
  LimbTube(const MeasurementInput& input, const LimbPair& pair) {
    const float width = std::sqrt(SquaredTubeRadiusInWidths * pair.squaredWidth);
    const float depth = input.Center().Z;
    const float shiftsPerMm = input.tables.ShiftTimesDepth() / ((depth + 1) * (depth + 1));
    m_fPixelRadius = input.converter.LengthToPixels(depth, width) + input.contours.scale.X;
    m_fShiftRadius = width * shiftsPerMm + input.contours.scale.Z;

    const XnPoint3D start = InImage(pair.inner.start, input);
    const XnVector3D along = InImage(pair.inner.end, input) - start;
    m_axis = {start, Normalize3(along)};
    m_flatDirection = Normalize3({along.X, along.Y, 0});
  }

  bool Contains(const XnPoint3D& image) const {
    const XnVector3D offset = m_axis.ClosestPoint(image) - image;
    return std::abs(offset.X) <= m_fPixelRadius && std::abs(offset.Y) <= m_fPixelRadius &&
           std::abs(offset.Z) <= m_fShiftRadius;
  }
  bool IsOnAxis(const XnPoint3D& image) const {
    const XnVector3D offset = image - m_axis.origin;
    return std::abs(offset.X * m_flatDirection.Y - offset.Y * m_flatDirection.X) < 1;
  }

private:
  static XnPoint3D InImage(const XnPoint3D& world, const MeasurementInput& input) {
    const ImagePoint point = input.converter.Project(world);
    return {point.x, point.y, input.tables.DepthToShiftF(world.Z)};
  }

  Line3D<float> m_axis;
  XnVector3D m_flatDirection;
  float m_fPixelRadius;
  float m_fShiftRadius;
};

// The farthest point of a walk towards one end of the limb. Points on the axis go before all others.
struct WalkEnd {
  const ContourPoint* point = nullptr;
  float position = 0;  // on the axis
  bool onAxis = false;
};

// Starts a quarter before the end of the edge. "step" is 1 to go with the contour and -1 to go against it.
WalkEnd Walk(const Contours& contours, const LimbPair& pair, const LimbTube& tube, int edge, int step) {
  const ContourSegment& segment = contours.segments[pair.segments[edge]];
  const Contour& contour = contours.contours[contours.points[segment.firstPoint].contour];
  const int quarter = (segment.lastPoint - segment.firstPoint) / 4;
  const auto sense = static_cast<float>(edge == 0 ? step : -step);

  WalkEnd end;
  int index = segment.firstPoint + (step > 0 ? 3 * quarter : quarter);
  for (int visited = 0; visited < contour.PointCount(); ++visited, index += step) {
    if (index < contour.first || index > contour.last) {
      if (!contour.closed) break;
      index = step > 0 ? contour.first : contour.last;
    }
    const ContourPoint& point = contours.points[index];
    const float position = pair.axis.Project(point.world);
    if (position < -MaxOvershootMm || position > pair.outer.length + MaxOvershootMm || !tube.Contains(point.Image()))
      break;
    const bool onAxis = tube.IsOnAxis(point.Image());
    const bool isFarther = !end.point || sense * position > sense * end.position;
    if (onAxis == end.onAxis ? isFarther : onAxis) end = {&point, position, onAxis};
  }
  return end;
}

// What the walks along the two edges have found at one end of the limb.
struct LimbEnd {
  WalkEnd first, second;

  int CrossingCount() const { return first.onAxis + second.onAxis; }
  float SquaredGap() const {
    return first.point && second.point ? SquaredDistance3(first.point->world, second.point->world) : LoneEndMm2;
  }
  const ContourPoint& Tip() const {
    if (first.onAxis && second.onAxis) return first.position > second.position ? *first.point : *second.point;
    return first.onAxis ? *first.point : *second.point;
  }
};

}  // namespace

void FindLimbExtent(const MeasurementInput& input, LimbPair& pair) {
  const LimbTube tube(input, pair);
  const auto walk = [&](int edge, int step) { return Walk(input.contours, pair, tube, edge, step); };
  const LimbEnd high{walk(0, 1), walk(1, -1)};
  const LimbEnd low{walk(0, -1), walk(1, 1)};

  for (const WalkEnd& end : {low.first, low.second})
    if (end.onAxis) pair.extentLow = std::max(pair.extentLow, end.position);
  for (const WalkEnd& end : {high.first, high.second})
    if (end.onAxis) pair.extentHigh = std::min(pair.extentHigh, end.position);

  // The tip is at the end where more walks cross the axis, else where they come nearer to each other.
  const bool isLow = low.CrossingCount() != high.CrossingCount() ? low.CrossingCount() > high.CrossingCount()
                                                                 : low.SquaredGap() < high.SquaredGap();
  const LimbEnd& end = isLow ? low : high;
  if (end.CrossingCount() == 0) return;
  const int weight = pair.strongEdgeCount + (end.SquaredGap() < NearEndsMm2 ? NearEndsWeight : 0);
  pair.SetTip({end.Tip().column, end.Tip().world, weight});
}
