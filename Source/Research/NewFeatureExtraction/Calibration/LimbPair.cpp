/*
 * Measures a pair of contour segments as a limb: the axis, extent and width come from the two
 * edges, the limb's length from its tip.
 */
#include "Research/NewFeatureExtraction/Calibration/LimbPair.h"

#include <algorithm>

void LimbPair::SetFromSegments(const LimbSegment& first, const LimbSegment& second) {
  // The edges run opposite ways, so the end of one lies beside the start of the other.
  const XnPoint3D from = Midpoint(first.start, second.end);
  const Line3D<float> midLine{from, Normalize3(Midpoint(first.end, second.start) - from)};
  const auto [firstLow, firstHigh] = std::minmax({midLine.Project(first.start), midLine.Project(first.end)});
  const auto [secondLow, secondHigh] = std::minmax({midLine.Project(second.start), midLine.Project(second.end)});
  inner = {midLine.GetPoint(std::max(firstLow, secondLow)), midLine.GetPoint(std::min(firstHigh, secondHigh))};
  outer = {midLine.GetPoint(std::min(firstLow, secondLow)), midLine.GetPoint(std::max(firstHigh, secondHigh))};
  axis = {outer.start, midLine.direction};

  const auto squaredWidthAt = [&](const XnPoint3D& p) {
    return SquaredDistance3(first.Line().ClosestPoint(p), second.Line().ClosestPoint(p));
  };
  squaredWidth = (squaredWidthAt(inner.start) + squaredWidthAt(inner.end)) / 2;
}

// Uses the axis and "outer", so it must be called again after each SetFromSegments.
void LimbPair::SetTip(const LimbTip& newTip) {
  tip = newTip;
  // Must precede the length, since EndFarFromTip reads tipPoint.
  tipPoint = axis.ClosestPoint(newTip.world);
  limbLength = Distance3(tipPoint, EndFarFromTip(outer));
}
