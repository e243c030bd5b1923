/*
 * Fits a line to the points of an upper arm or a forearm, and gives it up unless they are long,
 * thin and spread far enough. The direction comes from moments that were summed when the points
 * were collected, its sign from the line in the previous pose, and the ends from a walk over the
 * pixels. A forearm that faces the sensor must also reach up to the tracked hand. The thresholds
 * are compared in whole numbers.
 */
#include "Research/NewFeatureExtraction/Limbs/ArmLines.h"

#include <algorithm>
#include <limits>

namespace {

constexpr int DirectionBits = 12;
constexpr int MinPointCount = 4;
constexpr float MinElongation = 1.6899998f;  // the variance along the line against that across it

// In forearm lengths.
constexpr float MinDeviation = 0.1f;
constexpr float MinExtent = 0.6f;
constexpr float MinReachOfHand = 0.7f;

Line3DFP ToWholeNumbers(const Line3D<float>& line) {
  return {ToFixedPoint(line.origin, 0), ToFixedPoint(line.direction, DirectionBits), DirectionBits};
}

int32_t PlaceOn(const Line3DFP& line, const Vector3DFP& point) {
  return line.ProjectOnDirection(point - line.origin);
}

bool IsElongated(const ZoPrincipalAxes& axes, float forearmLength) {
  // For a forearm of 250 mm the variance along the line must be at least 25 * 25 = 625 mm2. With
  // 900 along it, up to 532 across it will pass.
  const float minDeviation = MinDeviation * forearmLength;
  const int32_t along = Truncate(axes.variances[0]);
  const int32_t across = Truncate(axes.variances[1] + axes.variances[2]);
  return along >= Truncate(minDeviation * minDeviation) &&
         static_cast<float>(across) * MinElongation <= static_cast<float>(along);
}

std::optional<ArmLine> FitLine(const ArmInput& input, bool ofForearm) {
  const LineFitAccumulator& moments = ofForearm ? input.points.forearm : input.points.upperArm;
  if (moments.count < MinPointCount) return std::nullopt;
  const ZoPrincipalAxes axes = ZoPrincipalAxes::Compute(moments);
  if (!IsElongated(axes, input.body.lowerArmLength)) return std::nullopt;

  const Line3D<float>& before = ofForearm ? input.arm.previous.lowerLine : input.arm.previous.upperLine;
  Line3D<float> line{moments.Mean(), GetColumn(axes.axes, 0)};
  Line3DFP lineFP = ToWholeNumbers(line);
  // The sign of a principal axis is arbitrary. Both copies of the direction have to turn together,
  // or start and end would be measured against the returned line.
  if (lineFP.ProjectOnDirection(ToFixedPoint(before.direction, DirectionBits)) < 0) {
    line.direction = -line.direction;
    lineFP.direction = -lineFP.direction;
  }

  // The range begins empty. At least four points were counted above, so the subtraction below
  // never meets these extreme values.
  int32_t start = std::numeric_limits<int32_t>::max(), end = std::numeric_limits<int32_t>::min();
  for (const ArmPixel& pixel : input.points.pixels) {
    if (pixel.onForearm != ofForearm) continue;
    const int32_t place = PlaceOn(lineFP, pixel.rounded);
    start = std::min(start, place);
    end = std::max(end, place);
  }
  if (end - start < Truncate(MinExtent * input.body.lowerArmLength)) return std::nullopt;
  return ArmLine{line, axes.variances[0], static_cast<float>(start), static_cast<float>(end)};
}

// It did in the last pose, or will if the hand moves on.
bool IsForearmFacingSensor(const ArmInput& input, int32_t facingSensorCosineQ15) {
  // A flag from the last pose is enough. Otherwise the angle at the previous elbow between the
  // predicted hand and the camera, which is at the origin, must be small enough.
  if (input.arm.forearmFacingSensor) return true;
  const Vector3DFP elbow = Truncate(input.arm.previous.middle);
  const Vector3DFP hand = Truncate(input.motion.end.segment.end);
  return RoundShift(Dot(UnitVector(hand - elbow, 15), UnitVector(-elbow, 15)), 15) > facingSensorCosineQ15;
}

}  // namespace

std::optional<ArmLine> FitUpperArmLine(const ArmInput& input) {
  return FitLine(input, false);
}

std::optional<ArmLine> FitForearmLine(const ArmInput& input, const std::optional<XnPoint3D>& trackedHand,
                                      int32_t facingSensorCosineQ15) {
  const std::optional<ArmLine> forearm = FitLine(input, true);
  if (!forearm || !trackedHand || !IsForearmFacingSensor(input, facingSensorCosineQ15)) return forearm;
  // The reach runs from the elbow's end of the points to the hand. With a lower length of 250 mm
  // it must be 175 mm, or the line is dropped.
  const int32_t reach = PlaceOn(ToWholeNumbers(forearm->line), Truncate(*trackedHand)) - Truncate(forearm->start);
  return reach >= Truncate(MinReachOfHand * input.arm.lowerLength) ? forearm : std::nullopt;
}

XnVector3D DirectionThrough(const LineFitAccumulator& points, const XnPoint3D& joint, const XnVector3D& roughly) {
  const XnVector3D direction = points.FitLineThrough(joint).direction;
  return Dot(direction, roughly) < 0 ? -direction : direction;
}
