/*
 * Gathers the limbs of a pose as capsules once, then answers for any point how much of its
 * distance the body leaves unexplained, as the least value over head, limbs and torso.
 */
#include "Research/NewFeatureExtraction/Pose/PoseVolume.h"

#include <algorithm>
#include <limits>

PoseVolume::PoseVolume(const SkeletonPose& pose, const BodyParameters& body, const ImplicitSurface& torsoSurface)
    : m_pose(pose), m_torsoSurface(torsoSurface), m_nHeadRadiusSquared(body.halfHeadHeightSquared.rounded) {
  for (const LimbPose& leg : pose.legs)
    AddLimb(leg, body.upperLegRadiusSquared.rounded, body.lowerLegRadiusSquared.rounded);
  for (const LimbPose& arm : pose.arms)
    AddLimb(arm, body.upperArmRadiusSquared.rounded, body.lowerArmRadiusSquared.rounded);
}

void PoseVolume::AddLimb(const LimbPose& limb, int32_t upperRadiusSquared, int32_t lowerRadiusSquared) {
  // At most two capsules for each of four limbs, which is just what the array holds.
  if (!limb.present) return;
  m_capsules[m_nCapsules++] = {{limb.rootFP, limb.middleFP}, upperRadiusSquared};
  m_capsules[m_nCapsules++] = {{limb.middleFP, limb.endFP}, lowerRadiusSquared};
}

int64_t PoseVolume::DistanceSquared(const Vector3DFP& point) const {
  // This is also the answer for a pose with no parts at all.
  int64_t least = std::numeric_limits<int32_t>::max();
  if (m_pose.hasHead) least = std::min(least, SquaredDistance3(point, m_pose.headFP) - m_nHeadRadiusSquared);
  // A value of 0 or less means that the point is inside a part, so the remaining capsules and the
  // torso lookup can be left out.
  for (int i = 0; i < m_nCapsules && least > 0; ++i)
    least = std::min<int64_t>(least, m_capsules[i].axis.DistanceSquared(point) - m_capsules[i].radiusSquared);
  if (least <= 0) return 0;
  if (!m_pose.hasTorso) return least;
  // The surface is stored in the torso's coordinates, so the point has to be brought there first.
  return std::min(least, m_torsoSurface.TorsoSurfaceDistanceSquared(m_pose.torsoFP.ToLocal(point)));
}
