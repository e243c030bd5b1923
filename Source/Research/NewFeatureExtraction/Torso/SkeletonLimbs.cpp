/*
 * Surrounds each limb bone with a capsule whose reach grows with the body's radii, and tests
 * points against these. The constructor lays out the bones once; each query then first compares
 * the point with the shoulders, and after that with the capsules. Near shoulders and hips, where
 * capsules and torso overlap, the thick test decides for the torso.
 */
#include "Research/NewFeatureExtraction/Torso/SkeletonLimbs.h"

#include <algorithm>

namespace {

constexpr float UpperReachInRadii = 1.5f;
constexpr float LowerReachInRadii = 1.3f;
constexpr float ThinReachFactor = 2;
constexpr float HandOrFootLengthMm = 200;
constexpr float JointRadiusSquaredMm2 = 100 * 100;  // what is this near to a shoulder or a hip belongs to the torso

// The joint is a wrist or ankle, so the bone runs on in the same direction to cover fingers or
// toes.
Segment3D WithHandOrFoot(const XnPoint3D& middle, const XnPoint3D& end) {
  return {middle, end + Normalize3(end - middle) * HandOrFootLengthMm};
}

}  // namespace

SkeletonLimbs::SkeletonLimbs(const SkeletonInterface& skeleton, const BodyParameters& body) {
  for (const int side : BothSides) {
    const XnPoint3D elbow = skeleton.GetElbow(side).position;
    const XnPoint3D knee = skeleton.GetKnee(side).position;
    m_sides[side] = {
        .upperArm = {{skeleton.GetShoulder(side).position, elbow}, UpperReachInRadii * body.upperArmRadius},
        .forearm = {WithHandOrFoot(elbow, skeleton.GetHand(side).position), LowerReachInRadii * body.lowerArmRadius},
        .thigh = {{skeleton.GetHip(side).position, knee}, UpperReachInRadii * body.upperLegRadius},
        .shin = {WithHandOrFoot(knee, skeleton.GetFoot(side).position), LowerReachInRadii * body.lowerLegRadius}};
  }
  m_shoulderCenter = Midpoint(Shoulder(LeftSide), Shoulder(RightSide));
  // Not of unit length, since only the sign of products with it is used.
  m_up = m_shoulderCenter - skeleton.GetTorso().position;
}

bool SkeletonLimbs::IsLimbPoint(const XnPoint3D& point, bool thin) const {
  const bool aboveShoulders = Dot(point - m_shoulderCenter, m_up) > 0;
  // Comes before the joint tests, so a thin point close to a shoulder or hip can still be a limb.
  if (thin) return aboveShoulders || IsThinLimbPoint(point);

  const int nearer =
      SquaredDistance3(point, Shoulder(LeftSide)) < SquaredDistance3(point, Shoulder(RightSide)) ? LeftSide : RightSide;
  const XnVector3D fromShoulder = point - Shoulder(nearer);
  if (SquaredLength(fromShoulder) < JointRadiusSquaredMm2) return false;

  // Outwards from the nearer shoulder. The neck is above the shoulders but between them, and so
  // stays with the torso.
  const bool besideShoulders = SquaredLength(fromShoulder) > JointRadiusSquaredMm2 &&
                               Dot(fromShoulder, Shoulder(nearer) - Shoulder(OtherSide(nearer))) > 0;
  return (aboveShoulders && besideShoulders) || IsThickLimbPoint(point);
}

bool SkeletonLimbs::IsThinLimbPoint(const XnPoint3D& point) const {
  return std::ranges::any_of(m_sides, [&](const SideBones& bones) {
    return bones.upperArm.Reaches(point, ThinReachFactor) || bones.thigh.Reaches(point, ThinReachFactor) ||
           bones.forearm.Reaches(point, ThinReachFactor) || bones.shin.Reaches(point, ThinReachFactor);
  });
}

bool SkeletonLimbs::IsThickLimbPoint(const XnPoint3D& point) const {
  for (const SideBones& bones : m_sides) {
    const auto& [hip, knee] = bones.thigh.segment;
    if (SquaredDistance3(point, hip) < JointRadiusSquaredMm2) return false;
    // The thigh's capsule also bulges upwards past the hip into the belly; that part is left out.
    const bool belowHip = Dot(point - hip, knee - hip) > 0;
    if (bones.upperArm.Reaches(point) || (belowHip && bones.thigh.Reaches(point)) || bones.forearm.Reaches(point) ||
        bones.shin.Reaches(point))
      return true;
  }
  return false;
}
