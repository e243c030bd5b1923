#include "Research/NewFeatureExtraction/Calibration/RaisedArm.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int MinTipWeight = 5;
constexpr float MinForearmLengthMm = 100;
constexpr float MaxForearmLengthMm = 700;
constexpr float MaxForearmWidthMm = 200;
constexpr float MinElbowOffsetMm = 100;  // sideways from the center
constexpr float MaxParallelCosine = 0.999f;

// Lengths beside the elbow, as shares of the forearm's length.
constexpr float MaxElbowGap = 0.25f;
constexpr float MinUpperArmEdge = 0.7f / MaxForearmRatio;
constexpr float MaxUpperArmEdge = 0.8f / MinForearmRatio;

// By how much the two arms of one body may differ.
constexpr float MaxElbowOffsetRatio = 2;
constexpr float MaxLengthRatio = 1.33f;
constexpr float MaxSquaredWidthRatio = 4;
constexpr float SlimArmWidthMm = 100;  // two such arms may differ in width as they like

bool IsForearmLength(float length) {
  return MinForearmLengthMm <= length && length <= MaxForearmLengthMm;
}

bool MayBeForearm(const LimbPair& pair) {
  return pair.tip && pair.tip->weight >= MinTipWeight && IsForearmLength(pair.limbLength) &&
         pair.squaredWidth <= MaxForearmWidthMm * MaxForearmWidthMm;
}

// Makes an arm of the pair and its elbow, which lies on the pair's axis.
std::optional<RaisedArm> AcceptElbow(const XnPoint3D& elbow, const MeasurementInput& input, LimbPair& pair) {
  const float length = Distance3(elbow, pair.tipPoint);
  if (std::abs(elbow.X - input.Center().X) < MinElbowOffsetMm || !IsForearmLength(length)) return std::nullopt;
  pair.limbLength = length;
  const XnVector3D direction = (elbow - pair.tipPoint) / length;
  return RaisedArm{*pair.tip, pair.tipPoint, elbow, length, pair.squaredWidth, direction, {0, 0, 0}};
}

// The piece of a segment from one of its ends to the last contour point within this length.
std::optional<LimbSegment> CutToLength(const Contours& contours, const ContourSegment& segment, bool keepStart,
                                       float length) {
  const LimbSegment& line = segment.line;
  const int step = keepStart ? 1 : -1;
  const int from = keepStart ? segment.firstPoint : segment.lastPoint;
  const int to = keepStart ? segment.lastPoint : segment.firstPoint;
  const auto isWithin = [&](int point) {
    const float along = line.Project(contours.points[point].world);
    return (keepStart ? along : line.length - along) <= length;
  };
  int cut = from;
  while (cut != to && isWithin(cut + step))
    cut += step;
  if (cut == from) return std::nullopt;
  const XnPoint3D& end = contours.points[cut].smoothedWorld;
  return keepStart ? LimbSegment(line.start, end) : LimbSegment(end, line.end);
}

// Finds the top of the upper arm: the first long segment from the forearm's inner edge towards the body, which lies in
// the contour's direction for a left arm. A very long one may include the shoulder and the neck, so only its beginning
// counts.
std::optional<LimbSegment> FindUpperArmEdge(const MeasurementInput& input, const ContourSegment& innerEdge, bool isLeft,
                                            float forearmLength) {
  const auto towardsBody = [&](const ContourSegment& segment) { return isLeft ? segment.next : segment.previous; };
  const std::vector<ContourSegment>& segments = input.contours.segments;
  const XnPoint3D& forearmEnd = isLeft ? innerEdge.line.end : innerEdge.line.start;

  for (int index = towardsBody(innerEdge); index != ContourSegment::None; index = towardsBody(segments[index])) {
    const LimbSegment& line = segments[index].line;
    if (std::min(line.start.Y, line.end.Y) < input.Center().Y) continue;
    const float gap = Distance3(isLeft ? line.start : line.end, forearmEnd);
    if (gap > MaxElbowGap * forearmLength) break;
    if (line.length < MinUpperArmEdge * forearmLength) continue;
    const float maxLength = MaxUpperArmEdge * forearmLength - gap;
    return line.length < maxLength ? line : CutToLength(input.contours, segments[index], isLeft, maxLength);
  }
  return std::nullopt;
}

// The place on a line where another comes closest; none when they are nearly parallel.
std::optional<float> CrossingOn(const Line3D<float>& line, const Line3D<float>& other) {
  const float cosine = Dot(line.direction, other.direction);
  if (std::abs(cosine) > MaxParallelCosine) return std::nullopt;
  return (line.Project(other.origin) + cosine * other.Project(line.origin)) / (1 - cosine * cosine);
}

// Goes from the corner between the two edges along its bisector to the forearm's axis.
std::optional<float> ElbowPosition(const Line3D<float>& axis, const Line3D<float>& forearmEdge,
                                   const Line3D<float>& upperArmEdge) {
  const std::optional<float> onForearm = CrossingOn(forearmEdge, upperArmEdge);
  if (!onForearm) return std::nullopt;
  const XnPoint3D nearest = forearmEdge.GetPoint(*onForearm);
  const XnPoint3D corner = Midpoint(nearest, upperArmEdge.ClosestPoint(nearest));
  return CrossingOn(axis, {corner, Normalize3(upperArmEdge.direction - forearmEdge.direction)});
}

}  // namespace

std::optional<RaisedArm> FindArmByCorner(const MeasurementInput& input, bool clampElbow, LimbPair& pair) {
  if (!MayBeForearm(pair)) return std::nullopt;
  // The inner edge comes from the tip of a left arm, and leads to the tip of a right one.
  const bool isLeft = pair.tip->world.X < input.Center().X;
  const bool firstLeadsToTip = pair.IsTipAtEndOf(input.contours.segments[pair.segments[0]].line);
  const ContourSegment& innerEdge = input.contours.segments[pair.segments[firstLeadsToTip == isLeft ? 1 : 0]];

  const std::optional<LimbSegment> upperArmEdge = FindUpperArmEdge(input, innerEdge, isLeft, pair.limbLength);
  if (!upperArmEdge) return std::nullopt;
  std::optional<float> position = ElbowPosition(pair.axis, innerEdge.line.Line(), upperArmEdge->Line());
  if (!position) return std::nullopt;
  if (clampElbow) position = std::min(std::max(*position, pair.extentLow), pair.extentHigh);

  std::optional<RaisedArm> arm = AcceptElbow(pair.axis.GetPoint(*position), input, pair);
  if (arm) arm->upperArmDirection = upperArmEdge->direction;
  return arm;
}

std::optional<RaisedArm> FindArmByForearm(const MeasurementInput& input, LimbPair& pair) {
  if (!MayBeForearm(pair)) return std::nullopt;
  const XnPoint3D elbow = Midpoint(pair.EndFarFromTip(pair.inner), pair.EndFarFromTip(pair.outer));
  if (elbow.Y < input.Center().Y) return std::nullopt;
  return AcceptElbow(elbow, input, pair);
}

bool AreOppositeArms(const RaisedArm& a, const RaisedArm& b, const MeasurementInput& input) {
  const float offsetRatio = (a.elbowCorner.X - input.Center().X) / (b.elbowCorner.X - input.Center().X);
  if (offsetRatio < -MaxElbowOffsetRatio || offsetRatio > -1 / MaxElbowOffsetRatio) return false;

  const auto [shorter, longer] = std::minmax(a.length, b.length);
  if ((longer - input.PixelSizeMm()) / (shorter + input.PixelSizeMm()) > MaxLengthRatio) return false;

  const auto [slimmer, wider] = std::minmax(a.squaredWidth, b.squaredWidth);
  return wider <= SlimArmWidthMm * SlimArmWidthMm || wider <= MaxSquaredWidthRatio * slimmer;
}
