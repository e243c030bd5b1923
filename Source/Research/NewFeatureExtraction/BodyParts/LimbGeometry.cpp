/*
 * Turns a hand or foot candidate into a whole limb by supplying the joint behind it, and measures
 * how near two legs, or a point and a limb, are to each other.
 */
#include "Research/NewFeatureExtraction/BodyParts/LimbGeometry.h"

XnPoint3D MiddleJointOf(const LimbEndCandidate& end, float lowerLength) {
  return end.m_bHasBasePoint ? end.m_basePoint : end.m_position - lowerLength * end.m_direction;
}

LimbCandidateInfo MakeLimbCandidate(const XnPoint3D& root, const LimbEndCandidate& end, float lowerLength,
                                    bool fromTracker) {
  return {.fromTracker = fromTracker,
          .source = end.m_nSource,
          .root = root,
          .middle = MiddleJointOf(end, lowerLength),
          .end = end.m_position,
          .middleConfidence = end.m_fConfidence,
          .endConfidence = end.m_bEndObserved ? end.m_fConfidence : 0};
}

bool IsSameLegCandidate(const XnPoint3D& footA, const XnPoint3D& kneeA, const XnPoint3D& footB, const XnPoint3D& kneeB,
                        float sameDistanceSquared) {
  if (SquaredDistance3(footA, footB) >= sameDistanceSquared) return false;
  // Both shins are given their mean length before the knees are compared. Shins of 300 and 400 mm
  // along one line from the same foot both become 350, so their knees coincide.
  const float length = (Distance3(kneeA, footA) + Distance3(kneeB, footB)) / 2;
  return SquaredDistance3(footA + length * Normalize3(kneeA - footA), footB + length * Normalize3(kneeB - footB)) <
         sameDistanceSquared;
}

int64_t PointToSegmentDistanceSqFP(const Vector3DFP& start, const Vector3DFP& end, const Vector3DFP& point) {
  constexpr int DroppedBits = 6;
  const Vector3DFP along = end - start, offset = point - start;
  const int64_t projection = Dot(offset, along);
  // A segment of no length has a projection of 0 and returns here, before the division by its
  // squared length.
  if (projection < 1) return SquaredLength(offset);
  if (projection >= SquaredLength(along)) return SquaredDistance3(point, end);
  // Dropping 6 bits before squaring keeps the numbers small, and 12 bits are put back afterwards.
  // A point 100 mm beside the segment gives 10000 / 4096, cut to 2, and so 8192.
  return (SquaredLength(CrossAndShift(offset, along, DroppedBits)) / SquaredLength(along)) << (2 * DroppedBits);
}
