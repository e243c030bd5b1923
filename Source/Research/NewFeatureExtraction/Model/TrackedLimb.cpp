/*
 * Packs a chosen pose's limb, its two bone lines and the torso frame into the record that the next
 * frame starts from.
 */
#include "Research/NewFeatureExtraction/Model/TrackedLimb.h"

#include <algorithm>

#include "SensorUtilities/Geometry/LimbSegment.h"

PreviousLimb CopyPreviousLimb(const Frame3D& torso, const LimbPose& limb) {
  const Line3D<float> upper = LimbSegment(limb.root, limb.middle).Line(),
                      lower = LimbSegment(limb.middle, limb.end).Line();
  // Rounding can carry a dot product slightly beyond 1, so the cosine is clamped.
  return {.torsoFrame = torso,
          .torsoFrameFP = FrameToFixedPoint(torso),
          .root = limb.root,
          .middle = limb.middle,
          .end = limb.end,
          .upperLine = upper,
          .lowerLine = lower,
          .bendCosine = std::clamp(Dot(upper.direction, lower.direction), -1.0f, 1.0f)};
}
