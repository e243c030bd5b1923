#pragma once

#include <cstdint>

#include "Research/NewFeatureExtraction/BodyParts/LimbCandidateInfo.h"
#include "Research/NewFeatureExtraction/Model/BodyParameters.h"

// What the makers and the tests of limb candidates share.

inline constexpr float MinLegDepthMm = 300;  // no joint of a leg is nearer to the camera

// The elbow or knee behind a hand or foot: the one that was found, or else one lower limb's length back.
XnPoint3D MiddleJointOf(const LimbEndCandidate& end, float lowerLength);

// The limb from a shoulder or hip to a hand or foot.
LimbCandidateInfo MakeLimbCandidate(const XnPoint3D& root, const LimbEndCandidate& end, float lowerLength,
                                    bool fromTracker);

// How long an upper arm or thigh may be. A tracked one is given more room.
struct LengthRange {
  float min;
  float max;
};
constexpr LengthRange AllowedUpperLength(float bodyLength, bool fromTracker) {
  return fromTracker ? LengthRange{0.25f * bodyLength, 2.5f * bodyLength}
                     : LengthRange{0.5f * bodyLength, 1.5f * bodyLength};
}

// Whether both the feet and the knees are near each other, once the two shins have the same length.
bool IsSameLegCandidate(const XnPoint3D& footA, const XnPoint3D& kneeA, const XnPoint3D& footB, const XnPoint3D& kneeB,
                        float sameDistanceSquared);

// The result is in square millimetres. For a point beside the segment it is coarse: rounded down to a multiple of 4096.
int64_t PointToSegmentDistanceSqFP(const Vector3DFP& start, const Vector3DFP& end, const Vector3DFP& point);

// The point half way between the hips of a torso.
inline XnPoint3D ComputePelvisCenter(const Frame3D& torso, const BodyParameters& body) {
  return torso.ToWorld({0, -body.torsoHeight / 2, 0});
}
