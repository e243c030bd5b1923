#include "Research/NewFeatureExtraction/Calibration/HeadTop.h"

#include <algorithm>
#include <cmath>

#include "Research/NewFeatureExtraction/Model/BodyParameters.h"

namespace {

constexpr float ArmMarginMm = 150;      // from the arms to the columns in which the head may be
constexpr float MaxHeadOffsetMm = 100;  // sideways from the middle between the elbows

// Half of the neck and the head, as a share of the distance from elbow to elbow.
constexpr float MinHeadRise = 0.5f * (BodyProportions::AdultHeadHeight + BodyProportions::NeckHeight) /
                              (2 * BodyProportions::UpperArmLength + BodyProportions::ShoulderWidth);

}  // namespace

HeadWindow::HeadWindow(const MeasurementInput& input, const PerSide<RaisedArm>& arms, float shoulderHeight) {
  const RaisedArm &left = arms[LeftSide], &right = arms[RightSide];
  const auto elbowColumn = [&](const RaisedArm& arm) {
    return input.converter.ProjectFixedPoint(Truncate(arm.elbowCorner)).x;
  };
  const int margin = Truncate(ArmMarginMm * input.PixelsPerMm());
  m_nLeftColumn = std::max(left.tip.column, elbowColumn(left)) + margin;
  m_nRightColumn = std::min(right.tip.column, elbowColumn(right)) - margin;
  m_fMinHeight = std::trunc(shoulderHeight) + MinHeadRise * Distance3(left.elbowCorner, right.elbowCorner);
  m_fMiddleX = Midpoint(left.elbowCorner, right.elbowCorner).X;
}

std::optional<XnPoint3D> HeadWindow::FindHighestPoint(const Contours& contours) const {
  std::optional<XnPoint3D> highest;
  float height = m_fMinHeight;
  for (const ContourPoint& point : contours.points) {
    if (point.smoothedWorld.Y <= height || point.column <= m_nLeftColumn || point.column >= m_nRightColumn) continue;
    highest = point.smoothedWorld;
    height = point.smoothedWorld.Y;
  }
  return highest;
}

bool HeadWindow::IsInTheMiddle(const XnPoint3D& headTop) const {
  return std::abs(headTop.X - m_fMiddleX) <= MaxHeadOffsetMm;
}
