#include "Research/NewFeatureExtraction/Limbs/LegJoints.h"

#include <algorithm>
#include <cmath>

#include "SensorUtilities/Geometry/Sphere3D.h"

namespace {

constexpr XnPoint3D MissingJoint{0, 0, 0};
constexpr float MaxSquaredShankStretch = 1.5f * 1.5f;

// The place where the shank's line is a thigh's length from the hip, and not too far from the foot. Of two the one that
// is nearer to the knee's path.
std::optional<XnPoint3D> ValidateKnee(const BodyParameters& body, const LegEvidence& evidence,
                                      const Segment3D& kneePath) {
  const auto [count, points] =
      IntersectLineWithSphere({evidence.hipFromTorso, body.upperLegLength}, *evidence.shankLine);
  std::optional<XnPoint3D> knee;
  for (int index = 0; index < count; ++index) {
    const XnPoint3D& point = points[index];
    if (evidence.trackedFoot &&
        SquaredDistance3(point, *evidence.trackedFoot) > MaxSquaredShankStretch * body.lowerLegLengthSquared.value)
      continue;
    if (!knee || kneePath.DistanceSquaredToPoint(point) <= kneePath.DistanceSquaredToPoint(*knee)) knee = point;
  }
  return knee;
}

// The joint between two bones that reach from one point to another, and bend about this axis.
std::optional<XnPoint3D> SolveTwoBoneJoint(const XnPoint3D& root, const XnPoint3D& end, float upper, float lower,
                                           const XnVector3D& bendAxis) {
  const float span = Distance3(root, end);
  if (span <= 1e-8f) return std::nullopt;
  if (span >= upper + lower) return root + (end - root) * (upper / (upper + lower));
  const XnVector3D along = (end - root) / span;
  const float cosine = (upper * upper + span * span - lower * lower) / (2 * upper * span);
  const float sine = std::sqrt(std::max(0.0f, 1 - cosine * cosine));
  return root + along * (cosine * upper) + Normalize3(Cross(along, bendAxis)) * (sine * upper);
}

std::optional<XnPoint3D> FindKnee(const BodyParameters& body, const LegEvidence& evidence, const Segment3D& kneePath,
                                  const TrackedLeg& leg) {
  const XnPoint3D& hip = evidence.hipFromTorso;
  const std::optional<XnPoint3D>& foot = evidence.trackedFoot;
  if (evidence.trackedKnee) return evidence.trackedKnee;
  if (evidence.shankLine) return ValidateKnee(body, evidence, kneePath);
  if (evidence.thighLine) return hip + evidence.thighLine->ScaledDirection(body.upperLegLength);
  // A leg that points at the camera shows little more than its foot.
  if (foot && (leg.legFacingSensor || PointsAtSensor(Normalize3(*foot - hip), *foot)))
    return SolveTwoBoneJoint(hip, *foot, leg.upperLength, leg.lowerLength, leg.bendAxis);
  return std::nullopt;
}

void ChooseKneeAndFoot(const BodyParameters& body, const LegEvidence& evidence, const Segment3D& kneePath,
                       TrackedLeg& leg) {
  const std::optional<XnPoint3D> knee = FindKnee(body, evidence, kneePath, leg);
  const std::optional<XnPoint3D>& foot = evidence.trackedFoot;
  leg.middle = knee.value_or(MissingJoint);
  leg.end = foot.value_or(MissingJoint);
  if (!evidence.shankLine) return;

  const XnVector3D shank = evidence.shankLine->ScaledDirection(body.lowerLegLength);
  if (!knee && !foot && evidence.thighLine) leg.middle = evidence.shankLine->origin - shank / 2;
  if (!knee && foot) leg.middle = *foot - shank;
  if (!foot) leg.end = leg.middle + shank;
}

}  // namespace

void DecideJoints(const BodyParameters& body, const LegEvidence& evidence, const Segment3D& kneePath, TrackedLeg& leg) {
  leg.root = evidence.hipFromTorso;  // the thigh's line runs through it
  leg.middle = leg.end = MissingJoint;
  leg.endObserved = true;
  if (!evidence.HasPixels() || leg.thighUnreliable) return;

  if (!leg.shankUnreliable) {
    ChooseKneeAndFoot(body, evidence, kneePath, leg);
  } else if (evidence.thighLine) {
    // The shank is out of sight: it hangs straight down.
    leg.middle = leg.root + evidence.thighLine->ScaledDirection(body.upperLegLength);
    leg.end = leg.middle - XnVector3D{0, body.lowerLegLength, 0};
    leg.endObserved = false;
  }
}
