/*
 * Judges whether one frame shows the calibration pose and turns the measured upper body into a
 * height. JudgePose must run before MeasureBody: for a body found by its arms alone it fills in
 * headTop, the landmark that MeasureBody prefers to the shoulders' center. The height is then
 * taken above the floor, from the shoulder width or above the lowest contour point, in that order
 * of preference.
 */
#include "Research/NewFeatureExtraction/Calibration/PoseAndHeight.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/Calibration/HeadTop.h"

namespace {

// How an upper arm may rise from the elbow to the shoulder: the tangents of -30 and of 60 degrees.
constexpr float MinUpperArmSlope = -0.57735027f;
constexpr float MaxUpperArmSlope = 1.7320508f;

// Both edges run to the right, so the right arm's goes from shoulder to elbow and its Y is
// negated. A direction of (0.8, 0.6) passes on the left, as 0.6 is between -0.46 and 1.39, but
// fails on the right with -0.6.
bool IsUpperArmSpread(const RaisedArm& arm, int side) {
  const XnVector3D& direction = arm.upperArmDirection;
  const float rise = side == LeftSide ? direction.Y : -direction.Y;
  return direction.X > 0 && MinUpperArmSlope * direction.X < rise && rise < MaxUpperArmSlope * direction.X;
}

// When the user is cut off at the top it is enough that something is there; his head's top stays unknown.
bool FindHeadBetweenArms(const MeasurementInput& input, UpperBody& body) {
  const HeadWindow window(input, body.arms, body.shoulderCenter.Y);
  const std::optional<XnPoint3D> highest = window.FindHighestPoint(input.contours);
  if (!highest || input.contours.cutAtTop) return highest.has_value();
  if (window.IsInTheMiddle(*highest)) body.headTop = highest;
  return body.headTop.has_value();
}

// Needs at least one point, because the iterator is dereferenced unchecked.
float LowestY(const Contours& contours) {
  return std::ranges::min_element(contours.points, {}, [](const ContourPoint& point) { return point.world.Y; })
      ->world.Y;
}

}  // namespace

CalibrationPose JudgePose(const MeasurementInput& input, uint32_t frameId, UpperBody& body) {
  const RaisedArm &left = body.arms[LeftSide], &right = body.arms[RightSide];
  bool isInPose = body.method == UpperBody::Method::ArmsAndHead;
  // The head is looked for last, so headTop is only filled in when both upper arms are spread.
  if (body.method == UpperBody::Method::Arms)
    isInPose =
        IsUpperArmSpread(left, LeftSide) && IsUpperArmSpread(right, RightSide) && FindHeadBetweenArms(input, body);
  return {frameId, isInPose, isInPose && left.IsHandWellAboveElbow() && right.IsHandWellAboveElbow()};
}

CalibrationFrameRecord MeasureBody(const UpperBody& body, const CalibrationPose& pose, const Contours& contours,
                                   const TrackerFloor& floor) {
  CalibrationFrameRecord record{.shoulderWidth = body.shoulderWidth};
  if (!body.headTop && !pose.IsInCalibrationPose) return record;
  // A body measured by arms and head has no shoulderCenter, but its headTop is set, so the zero
  // point is not used.
  const XnPoint3D landmark = body.headTop.value_or(body.shoulderCenter);
  const float shareOfHeight = body.headTop ? 1 : BodyProportions::ShoulderHeight;

  if (floor.valid) {
    record.height = Dot(landmark - floor.point, floor.normal) / shareOfHeight;
  } else if (contours.cutByFrame) {
    // The lowest visible point need not be the feet when the frame cuts the user off, so
    // proportions replace it.
    record.height = body.shoulderWidth / BodyProportions::ShoulderWidth;
    record.heightFromShoulderWidth = body.shoulderWidth != 0;
  } else {
    record.height = (landmark.Y - LowestY(contours)) / shareOfHeight;
  }
  return record;
}
