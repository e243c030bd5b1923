/*
 * Builds up to nine capsules from the limbs and head that a pose has, and finds the one that a
 * point lies deepest in or least far outside. Absent parts add none, so only the first m_nCapsules
 * entries count.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/LimbCapsules.h"

#include <span>

LimbCapsules::LimbCapsules(const SkeletonPose& pose, const BodyParameters& body, float overhang) {
  const auto add = [&](const Capsule& capsule) { m_capsules[m_nCapsules++] = capsule; };
  // With an overhang of 0.1, a forearm of 300 mm gains 30 mm at each end.
  const auto lengthened = [&](const XnPoint3D& start, const XnPoint3D& end) {
    const XnVector3D extra = (end - start) * overhang;
    return LimbSegment(start - extra, end + extra);
  };
  for (const int side : BothSides) {
    if (const LimbPose& arm = pose.arms[side]; arm.present) {
      add({Part::Arm, side, {arm.root, arm.middle}, body.upperArmRadiusSquared.value});
      add({Part::Arm, side, lengthened(arm.middle, arm.end), body.lowerArmRadiusSquared.value});
    }
    if (const LimbPose& leg = pose.legs[side]; leg.present) {
      add({Part::Leg, side, lengthened(leg.root, leg.middle), body.upperLegRadiusSquared.value});
      add({Part::Leg, side, {leg.middle, leg.end}, body.lowerLegRadiusSquared.value});
    }
  }
  if (pose.hasHead) add({Part::Head, LeftSide, {pose.head, pose.head}, body.halfHeadHeightSquared.value});
}

LimbCapsules::Nearest LimbCapsules::NearestPart(const XnPoint3D& point) const {
  Nearest nearest;
  for (const Capsule& capsule : std::span(m_capsules).first(m_nCapsules)) {
    // Negative inside the capsule. Being a difference of squares, it is no distance: 10 mm outside
    // a radius of 40 gives 900, outside one of 90 gives 1900.
    const float excess = capsule.axis.DistanceSquaredToPoint(point) - capsule.radiusSquared;
    // On a tie the capsule added first stays. Without capsules the part remains None.
    if (excess < nearest.excess) nearest = {capsule.part, capsule.side, excess};
  }
  return nearest;
}
