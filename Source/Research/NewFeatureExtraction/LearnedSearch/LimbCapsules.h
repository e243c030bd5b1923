#pragma once

#include <array>
#include <limits>

#include "Research/NewFeatureExtraction/Model/SkeletonPose.h"
#include "SensorUtilities/Geometry/LimbSegment.h"

// The head of a pose as a ball and each of its limbs as two capsules, to tell which of them a point belongs to.
class LimbCapsules {
public:
  // What a capsule can stand for.
  enum class Part { None, Head, Arm, Leg };

  // The part that a point belongs to.
  struct Nearest {
    Part part = Part::None;
    int side = LeftSide;                               // of a limb
    float excess = std::numeric_limits<float>::max();  // the squared distance less the squared radius
  };

  // Forearms and thighs are made longer at both ends by this share of their length.
  LimbCapsules(const SkeletonPose& pose, const BodyParameters& body, float overhang);

  Nearest NearestPart(const XnPoint3D& point) const;

private:
  // All points within a radius of an axis. The head's axis is a point.
  struct Capsule {
    Part part = Part::None;
    int side = LeftSide;
    LimbSegment axis;
    float radiusSquared = 0;
  };

  std::array<Capsule, 9> m_capsules;
  int m_nCapsules = 0;
};
