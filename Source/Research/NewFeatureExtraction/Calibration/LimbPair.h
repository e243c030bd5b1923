#pragma once

#include <array>
#include <limits>
#include <optional>

#include "SensorUtilities/Geometry/LimbSegment.h"

// Where the contour goes round the end of a limb.
struct LimbTip {
  int column;
  XnPoint3D world;
  int weight;  // one for each strong edge of the limb, and three when both edges lead here
};

// Two contour segments that face each other, taken for the edges of a limb.
struct LimbPair {
  // Sets the axis and all that is measured along it.
  void SetFromSegments(const LimbSegment& first, const LimbSegment& second);
  void SetTip(const LimbTip& newTip);

  bool IsTipAtEndOf(const LimbSegment& segment) const {
    return SquaredDistance3(segment.end, tipPoint) < SquaredDistance3(segment.start, tipPoint);
  }
  const XnPoint3D& EndFarFromTip(const LimbSegment& segment) const {
    return IsTipAtEndOf(segment) ? segment.start : segment.end;
  }

  std::array<int, 2> segments{};  // of the contours; of an edge that has several, the one nearest the body
  int strongEdgeCount = 0;

  Line3D<float> axis;  // half-way between the edges, in the direction of the first, from the start of "outer"
  LimbSegment inner;   // the stretch of the axis that both edges cover
  LimbSegment outer;   // the stretch that at least one of them covers
  float squaredWidth = 0;

  // The places on the axis where the contour crosses it.
  float extentLow = std::numeric_limits<float>::lowest();
  float extentHigh = std::numeric_limits<float>::max();

  std::optional<LimbTip> tip;
  XnPoint3D tipPoint{0, 0, 0};  // the tip's foot on the axis
  float limbLength = 0;         // from there to the far end, or to the elbow when that has been found
};
