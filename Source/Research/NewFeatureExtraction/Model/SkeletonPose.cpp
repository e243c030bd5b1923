/*
 * Derives the dependent places of a pose: shoulders, hips and head from the torso's frame and the
 * body's lengths, and integer twins from floats. Set the torso first, then place the joints, then
 * call UpdateFixedPoint.
 */
#include "Research/NewFeatureExtraction/Model/SkeletonPose.h"

void SkeletonPose::PlaceShouldersAndHips(const BodyParameters& body) {
  for (int side : BothSides) {
    const float outwards = side == LeftSide ? -0.5f : 0.5f;
    // The torso's origin is halfway between shoulders and hips. With a width of 400 and a height
    // of 500 the left shoulder is at (-200, 250, 0) in its frame.
    arms[side].root = torso.ToWorld({outwards * body.shoulderWidth, 0.5f * body.torsoHeight, 0});
    hipCorners[side] = torso.ToWorld({outwards * body.hipWidth, -0.5f * body.torsoHeight, 0});
    legs[side].root = hipCorners[side];
  }
}

void SkeletonPose::UpdateFixedPoint() {
  torsoFP = FrameToFixedPoint(torso);
  headFP = ToFixedPoint(head, 0);
  for (int side : BothSides) {
    hipCornersFP[side] = ToFixedPoint(hipCorners[side], 0);
    for (LimbPose* limb : {&arms[side], &legs[side]}) {
      limb->rootFP = ToFixedPoint(limb->root, 0);
      limb->middleFP = ToFixedPoint(limb->middle, 0);
      limb->endFP = ToFixedPoint(limb->end, 0);
    }
  }
}

void SkeletonPose::ClearPresence() {
  hasTorso = hasHead = false;
  for (int side : BothSides)
    arms[side].present = legs[side].present = false;
}

void SkeletonPose::ClearConfidences() {
  torsoConfidence = headConfidence = 0;
  for (int side : BothSides)
    for (LimbPose* limb : {&arms[side], &legs[side]})
      limb->middleConfidence = limb->endConfidence = 0;
}

XnPoint3D HeadAboveTorso(const Frame3D& torso, const BodyParameters& body) {
  return torso.origin + body.TorsoToHeadDistance() * GetColumn(torso.orientation, 1);
}

XnPoint3D HeadSurfaceAboveTorso(const Frame3D& torso, const BodyParameters& body) {
  // Moves towards the camera along its own z axis, however the torso leans.
  return HeadAboveTorso(torso, body) - XnVector3D{0, 0, body.headSurfaceOffset};
}
