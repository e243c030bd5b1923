#include "Research/NewFeatureExtraction/Limbs/FootAndKneeTracker.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/Limbs/FootAndKneeChecks.h"
#include "SensorUtilities/Frames/Projection.h"
#include "SensorUtilities/Geometry/Angles.h"
#include "SensorUtilities/Geometry/FixedPointSegment.h"
#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

// Bins are 32 mm wide, whatever the settings say: their bin size only tells how many there are and where they start.
constexpr int BinBitsQ4 = 9;
constexpr float FootPlaneAngleRad = ToRadians(45);  // from the shank, about the knee's axis

// The center of points in whole millimetres, whose sums drop the last bits of the weights.
class WeightedCenter {
public:
  explicit WeightedCenter(int droppedBits) : m_nDroppedBits(droppedBits) {}

  void Add(const Vector3DFP& pointQ4, int64_t weight) {
    const Vector3DFP point = RoundShift(pointQ4, LegPointBits);
    m_nWeight += weight;
    m_nX += Reduced(point.X * weight);
    m_nY += Reduced(point.Y * weight);
    m_nZ += Reduced(point.Z * weight);
  }
  std::optional<XnPoint3D> Result() const {
    const int64_t weight = Reduced(m_nWeight);
    if (weight == 0) return std::nullopt;
    const auto mean = [&](int64_t sum) { return static_cast<float>(sum / weight); };
    return XnPoint3D{mean(m_nX), mean(m_nY), mean(m_nZ)};
  }

private:
  int64_t Reduced(int64_t value) const { return RoundShift<int64_t>(value, m_nDroppedBits); }

  int m_nDroppedBits;
  int64_t m_nWeight = 0, m_nX = 0, m_nY = 0, m_nZ = 0;
};

int32_t SquaredTrackingDistance(const LegInput& input) {
  return ToFixedPoint(Square(input.settings.trackingDistanceRW), 0);
}

// Tells the points within the tracking distance of a joint's path.
class NearPath {
public:
  NearPath(const LegInput& input, const Segment3D& path)
      : m_pathQ4(ToLegPoint(path.start), ToLegPoint(path.end), LegPointBits),
        m_nSquaredDistance(SquaredTrackingDistance(input)) {}

  bool operator()(const Vector3DFP& pointQ4) const { return m_pathQ4.DistanceSquared(pointQ4) <= m_nSquaredDistance; }

private:
  FixedPointSegment m_pathQ4;
  int32_t m_nSquaredDistance;
};

enum class LegPixelKind { Labelled, LabelledOrUnknown };

// Visits the points of a leg's pixels in the part of the picture within the tracking distance of a segment.
template <class Visit>
void ForLegPointsAround(const LegInput& input, int side, const Segment3D& segment, LegPixelKind kind, Visit visit) {
  const Rect2D box =
      SegmentImageBox(input.Converter(), segment, input.settings.trackingDistanceRW).ClippedTo(input.labels.box);
  for (int y = box.minY; y <= box.maxY; ++y) {
    const BodyLabel* labels = input.labels.map.Row(y);
    for (int x = box.minX; x <= box.maxX; ++x)
      if (IsLegLabel(labels[x], side) || (kind == LegPixelKind::LabelledOrUnknown && labels[x] == BodyLabel::Unknown))
        visit(input.PointQ4(x, y, input.level.depth(x, y)));
  }
}

// The plane that lies so far behind a point, as the line along its normal.
Line3DFP PlaneBehind(const XnPoint3D& point, const XnVector3D& normal, float distanceMm) {
  return ToLegLine({point - normal * distanceMm, normal});
}

}  // namespace

// The axis starts at the joint's previous place.
template <class IsNear>
std::optional<XnPoint3D> FootAndKneeTracker::FindApproximateTip(const LegInput& input, int side,
                                                                const Line3D<float>& axis, float binSizeMm,
                                                                float minAreaMm2, IsNear isNear) {
  const float reach = input.settings.trackingDistanceRW;
  const int64_t reachQ4 = ToFixedPoint(reach, LegPointBits);
  const int64_t binSizeQ4 = ToFixedPoint(binSizeMm, LegPointBits);
  int binCount = RoundShift(2 * reachQ4, BinBitsQ4);
  if (binCount * binSizeQ4 < 2 * reachQ4) ++binCount;
  const int64_t lowerEndQ4 = -reachQ4 - RoundShift<int64_t>(binCount * binSizeQ4 - 2 * reachQ4, 1);

  m_histogram.assign(binCount, {});
  const Line3DFP axisQ4 = ToLegLine(axis);
  const Segment3D reached{axis.GetPoint(-reach), axis.GetPoint(reach)};
  ForLegPointsAround(input, side, reached, LegPixelKind::Labelled, [&](const Vector3DFP& pointQ4) {
    if (!isNear(pointQ4)) return;
    const int index = RoundShift(axisQ4.Project(pointQ4) - lowerEndQ4, BinBitsQ4);
    m_histogram[std::clamp(index, 0, binCount - 1)].Add({1, pointQ4.X, pointQ4.Y, pointQ4.Z});
  });

  const float pixelAreaMm2 = Square(input.Converter().PixelSizeFactor() * axis.origin.Z);
  return MeanOfLastRun(Truncate(minAreaMm2 / pixelAreaMm2));
}

// The mean of the points in the last bins that hold enough of them without a gap between; failing that, of those at the
// very start.
std::optional<XnPoint3D> FootAndKneeTracker::MeanOfLastRun(int minCount) const {
  Bin run;
  for (auto bin = m_histogram.rbegin(); bin != m_histogram.rend(); ++bin) {
    if (bin->count == 0) {
      run = {};
      continue;
    }
    run.Add(*bin);
    if (run.count >= minCount) break;
  }
  if (run.count == 0) return std::nullopt;
  const auto meanQ4 = [&](int64_t sumQ4) { return static_cast<int32_t>(sumQ4 / run.count); };
  return ToFloat({meanQ4(run.xQ4), meanQ4(run.yQ4), meanQ4(run.zQ4)}, LegPointBits);
}

std::optional<XnPoint3D> FootAndKneeTracker::TrackFoot(const LegInput& input, const TrackedLeg& leg,
                                                       const LegEvidence& evidence, const Segment3D& path) {
  const LegTrackerSettings& settings = input.settings;
  const PreviousLimb& previous = leg.previous;
  const NearPath isNearPath(input, path);
  const auto approximate =
      FindApproximateTip(input, evidence.side, {previous.end, Normalize3(previous.end - previous.middle)},
                         settings.footTrackingBinSize, settings.footTrackingHistogramMinAreaRW, isNearPath);
  if (!approximate) return std::nullopt;

  const XnVector3D normal = RotateAboutAxis(previous.lowerLine.direction, Normalize3(leg.bendAxis), FootPlaneAngleRad);
  const Line3DFP plane = PlaneBehind(*approximate, normal, settings.footTrackingOffsetFromApproximateFoot);
  constexpr int WeightBits = 2;  // a weight is the distance beyond the plane in quarters of a millimetre
  WeightedCenter center(WeightBits);
  ForLegPointsAround(input, evidence.side, path, LegPixelKind::LabelledOrUnknown, [&](const Vector3DFP& pointQ4) {
    const int weight = RoundShift(plane.Project(pointQ4), LegPointBits - WeightBits);
    if (weight >= 0 && isNearPath(pointQ4)) center.Add(pointQ4, weight);
  });

  const auto foot = center.Result();
  return foot && ValidateTrackedFoot(input, leg, evidence, *foot) ? foot : std::nullopt;
}

std::optional<XnPoint3D> FootAndKneeTracker::TrackKnee(const LegInput& input, const TrackedLeg& leg, int side,
                                                       const Segment3D& path, const SkeletonPose& previous,
                                                       const TorsoModel& torsoModel) {
  const LegTrackerSettings& settings = input.settings;
  const XnVector3D normal = Normalize3(Cross(leg.previous.end - leg.previous.root, leg.bendAxis));
  const Line3D<float> axis{leg.previous.middle, normal};
  const auto isNearAxis = [axisQ4 = ToLegLine(axis),
                           limit = SquaredTrackingDistance(input)](const Vector3DFP& pointQ4) {
    return pointQ4.Z != 0 && SquaredLength(RoundShift(pointQ4 - axisQ4.ClosestPoint(pointQ4), LegPointBits)) <= limit;
  };
  const auto approximate = FindApproximateTip(input, side, axis, settings.kneeTrackingBinSize,
                                              settings.kneeTrackingHistogramMinAreaRW, isNearAxis);
  if (!approximate) return std::nullopt;

  const NearPath isNearPath(input, path);
  const Line3DFP plane = PlaneBehind(*approximate, normal, settings.kneeTrackingOffsetFromApproximateKnee);
  constexpr int DroppedBits = 8;  // a weight is the squared distance beyond the plane in whole mm2
  WeightedCenter center(DroppedBits);
  ForLegPointsAround(input, side, path, LegPixelKind::LabelledOrUnknown, [&](const Vector3DFP& pointQ4) {
    const int64_t beyondQ4 = plane.Project(pointQ4);
    if (pointQ4.Z != 0 && beyondQ4 >= 0 && isNearPath(pointQ4))
      center.Add(pointQ4, RoundShift<int64_t>(beyondQ4 * beyondQ4, 2 * LegPointBits));
  });

  const auto knee = center.Result();
  return knee && ValidateTrackedKnee(input, leg, side, {*knee, normal}, previous, torsoModel) ? knee : std::nullopt;
}
