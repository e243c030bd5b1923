#pragma once

#include "Research/NewFeatureExtraction/Model/BodyParameters.h"
#include "Research/NewFeatureExtraction/Model/Joint.h"
#include "Research/NewFeatureExtraction/Model/SkeletonInterface.h"
#include "SensorUtilities/Geometry/Segment3D.h"

// Tells a skeleton's arms and legs from the rest of the body.
class SkeletonLimbs {
public:
  SkeletonLimbs(const SkeletonInterface& skeleton, const BodyParameters& body);

  // "thin": the silhouette is narrow at this point, so that a limb claims it from twice as far.
  bool IsLimbPoint(const XnPoint3D& point, bool thin) const;

private:
  // A part of a limb, and how far from its axis points still belong to it.
  struct Bone {
    Segment3D segment;
    float reachMm;

    bool Reaches(const XnPoint3D& point, float factor = 1) const {
      return segment.DistanceSquaredToPoint(point) < (factor * reachMm) * (factor * reachMm);
    }
  };
  // The limbs of one side of the body.
  struct SideBones {
    Bone upperArm, forearm, thigh, shin;
  };

  bool IsThinLimbPoint(const XnPoint3D& point) const;
  bool IsThickLimbPoint(const XnPoint3D& point) const;
  const XnPoint3D& Shoulder(int side) const { return m_sides[side].upperArm.segment.start; }

  PerSide<SideBones> m_sides;
  XnPoint3D m_shoulderCenter;
  XnVector3D m_up;
};
