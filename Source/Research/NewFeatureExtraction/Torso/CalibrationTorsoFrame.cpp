/*
 * Builds an upright torso frame from the plane through the outline and the head's position. The
 * plane's normal gives the heading, and turning it until it is perpendicular to the line from the
 * outline's mean to the head gives the lean. The other two axes and the origin below the head
 * follow from that direction, and the frame is logged before it is returned.
 */
#include "Research/NewFeatureExtraction/Torso/CalibrationTorsoFrame.h"

#include <numbers>

#include "Research/NewFeatureExtraction/Model/TrackerDebugLog.h"
#include "SensorUtilities/Geometry/Angles.h"
#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

XnVector3D NormalTowardsCamera(const LineFitAccumulator& points) {
  // A principal axis has no sign of its own; the camera looks along +Z, so a normal towards it has
  // a negative Z.
  const XnVector3D normal = GetColumn(ZoPrincipalAxes::Compute(points).axes, 2);
  return normal.Z > 0 ? -normal : normal;
}

// By the shortest turn; both are unit vectors.
XnVector3D TurnPerpendicular(const XnVector3D& v, const XnVector3D& to) {
  // At 100 degrees between the two, v turns by 10 degrees towards "to"; at 80 degrees it turns 10
  // away.
  const float angle = ClampedAcos(Dot(v, to)) - std::numbers::pi_v<float> / 2;
  return QuaternionRotateVector(QuaternionFromAxisAngle(Normalize3(Cross(v, to)), angle), v);
}

void Log(const Frame3D& frame) {
  TrackerDebugLog::Line("Torso frame: origin = ", frame.origin);
  for (int k = 0; k < 3; ++k) {
    const XnVector3D row = GetRow(frame.orientation, k);
    TrackerDebugLog::Line(k == 0 ? "orientation = " : "", '\t', row.X, " \t", row.Y, " \t", row.Z, ' ');
  }
  TrackerDebugLog::Line("");
}

}  // namespace

Frame3D ComputeCalibrationTorsoFrame(const LineFitAccumulator& outline, const XnPoint3D& headCenter,
                                     const BodyParameters& body, float shiftMm) {
  const XnVector3D back = -TurnPerpendicular(NormalTowardsCamera(outline), Normalize3(headCenter - outline.Mean()));
  // Taking away the vertical's part along "back" leaves a vector in the torso's plane, so the axes
  // stay perpendicular.
  const XnVector3D up = Normalize3(XnVector3D{0, 1, 0} - back.Y * back);
  const float belowHeadMm = (body.headHeight + body.torsoHeight) / 2 + body.neckHeight;

  const Frame3D frame{headCenter - belowHeadMm * up + shiftMm * back, FromColumns(Cross(up, back), up, back)};
  Log(frame);
  return frame;
}
