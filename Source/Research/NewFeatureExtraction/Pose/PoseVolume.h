#pragma once

#include <array>
#include <cstdint>

#include "Research/NewFeatureExtraction/Model/ImplicitSurface.h"
#include "Research/NewFeatureExtraction/Model/SkeletonPose.h"
#include "SensorUtilities/Geometry/FixedPointSegment.h"

// The space that a body takes in a pose: the torso model, a ball for the head and two capsules for each limb.
// It refers to the pose and the surface.
class PoseVolume {
public:
  PoseVolume(const SkeletonPose& pose, const BodyParameters& body, const ImplicitSurface& torsoSurface);

  // How far a point is from being explained by the body, in square millimetres. For head and limbs that is the squared
  // distance less the squared radius, and 0 inside. For the torso it is the squared distance to the surface, inside
  // too.
  int64_t DistanceSquared(const Vector3DFP& point) const;

private:
  // One half of a limb: all points within a radius of its axis.
  struct Capsule {
    FixedPointSegment axis;
    int32_t radiusSquared = 0;
  };

  void AddLimb(const LimbPose& limb, int32_t upperRadiusSquared, int32_t lowerRadiusSquared);

  const SkeletonPose& m_pose;
  const ImplicitSurface& m_torsoSurface;
  int32_t m_nHeadRadiusSquared;
  std::array<Capsule, 8> m_capsules;
  int m_nCapsules = 0;
};
