#pragma once

#include <array>
#include <cstdint>

#include "SensorUtilities/Geometry/Frame3D.h"

// How a limb stands at its shoulder or hip, in three angles that are alike for the two sides: the twist about the upper
// half, which shows in where the lower half points, and two for the direction of the upper half. The first and the
// third lie in [-pi, pi), the second in [-pi/2, pi/2].
//
//   (0, 0, 0)    an arm sideways with the forearm forward    a hanging thigh with the shin back
//   first        the forearm goes up
//   second       the arm sinks                               the thigh goes outwards
//   third        the arm goes forward                        the thigh goes back
template <class T>
struct LimbAngles {
  std::array<T, 3> angles{};
  bool degenerate = false;  // the limb is nearly straight or folded, so the twist means nothing
};

// Radians in Q12.
inline constexpr int AngleBits = 12;
inline constexpr int32_t PiQ12 = 12868;

// An arm that points nearly straight up or down has all its turning in the first angle. One with a half of no length is
// degenerate, with angles of 0.
LimbAngles<int32_t> ComputeArmAnglesFixedPoint(const Frame3DFP& torso, const Vector3DFP& shoulder,
                                               const Vector3DFP& elbow, const Vector3DFP& hand, int side);

// Radians, from two unit vectors. A tracked leg counts as straight for longer.
LimbAngles<float> ComputeLegAngles(const Frame3D& torso, const XnVector3D& thigh, const XnVector3D& shin, int side,
                                   bool tracked);
// Radians, from the joints. A leg with a half below a millimetre is degenerate, with angles of 0.
LimbAngles<float> ComputeLegAnglesOfJoints(const Frame3D& torso, const XnPoint3D& hip, const XnPoint3D& knee,
                                           const XnPoint3D& foot, int side, bool tracked);
