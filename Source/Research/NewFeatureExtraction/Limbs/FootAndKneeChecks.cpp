#include "Research/NewFeatureExtraction/Limbs/FootAndKneeChecks.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "Research/NewFeatureExtraction/Limbs/LabelProbes.h"
#include "SensorUtilities/Geometry/Segment3D.h"
#include "SensorUtilities/Geometry/Sphere3D.h"

namespace {

constexpr float StrictDepthMarginMm = -80;    // even what lies a little behind a new foot may hide it
constexpr float StretchedLegFraction = 0.8f;  // a foot this far from the hip needs no free sides
constexpr int BottomRows = 3;                 // a leg that reaches them is cut off by the picture
constexpr float MinDistanceFromBottomMm = 300;

constexpr float MaxThighStretch = 1.5f;
constexpr float MinKneeClearanceMm = 200;  // from the other parts of the body
constexpr float RingWidthMm = 50;
constexpr int MaxRingPixels = 3;

bool IsCutByBottom(const LegInput& input, const Pixel& pixel, const XnPoint3D& foot) {
  int y = pixel.y;
  while (input.IsUser(pixel.x, y + 1))
    ++y;
  if (y < input.level.depth.Height() - BottomRows) return false;
  const XnPoint3D lowest = input.Converter().PixelToWorld(pixel.x, y, input.level.depth(pixel.x, y));
  return SquaredDistance3(lowest, foot) < Square(MinDistanceFromBottomMm);
}

// The squared distance less the squared radius, of the half for which that is less.
float DistanceToLimb(const LimbPose& limb, float upperRadiusSquared, float lowerRadiusSquared, const XnPoint3D& point) {
  if (!limb.present) return std::numeric_limits<float>::max();
  return std::min(Segment3D{limb.root, limb.middle}.DistanceSquaredToPoint(point) - upperRadiusSquared,
                  Segment3D{limb.middle, limb.end}.DistanceSquaredToPoint(point) - lowerRadiusSquared);
}

// How far a point is from the nearest part, in square millimetres; negative inside.
float DistanceToOtherBodyParts(const BodyParameters& body, const TorsoModel& torsoModel, const SkeletonPose& pose,
                               const XnPoint3D& point, int side) {
  float nearest = DistanceToLimb(pose.legs[OtherSide(side)], body.upperLegRadiusSquared.value,
                                 body.lowerLegRadiusSquared.value, point);
  for (const LimbPose& arm : pose.arms)
    nearest = std::min(nearest,
                       DistanceToLimb(arm, body.upperArmRadiusSquared.value, body.lowerArmRadiusSquared.value, point));
  if (pose.hasHead) nearest = std::min(nearest, SquaredDistance3(point, pose.head) - body.halfHeadHeightSquared.value);
  if (pose.hasTorso) nearest = std::min(nearest, torsoModel.surface.SurfaceDistanceSquared(pose.torso.ToLocal(point)));
  return nearest;
}

// The box lies between the planes through the camera that touch the sphere. It is empty unless all of the sphere lies
// before the camera.
Rect2D SphereImageBox(const WorldPointConverter& converter, const Sphere3D& sphere) {
  const float depth = sphere.center.Z, radius = std::abs(sphere.radius);
  if (!(depth > radius)) return {};
  const float divisor = Square(depth) - Square(radius);
  const auto slopes = [&](float offset) {
    const float spread = radius * std::sqrt(Square(offset) + divisor);
    return std::pair((offset * depth - spread) / divisor, (offset * depth + spread) / divisor);
  };
  const auto [left, right] = slopes(sphere.center.X);
  const auto [bottom, top] = slopes(sphere.center.Y);
  const Pixel first = converter.ProjectTruncated({left, top, 1}), last = converter.ProjectTruncated({right, bottom, 1});
  return {first.x, first.y, last.x, last.y};
}

// The leg's pixels in a ring around the knee's axis, from a little behind the knee forwards. A bent leg has fallen back
// from there.
// Counts the leg's pixels in a ring around the knee's axis. A knee that stands out has few there.
int CountRingPixels(const LegInput& input, int side, const Line3D<float>& knee) {
  const float radius = input.settings.kneeValidationRadiusRW;
  const int32_t innerSquared = ToFixedPoint(Square(radius - RingWidthMm), 0);
  const int32_t outerSquared = ToFixedPoint(Square(radius), 0);
  const XnPoint3D center = knee.GetPoint(input.settings.kneeValidationLineOffset);
  const Line3DFP axisQ4 = ToLegLine({center, knee.direction});
  const Rect2D box = SphereImageBox(input.Converter(), {center, radius}).ClippedTo(input.labels.box);

  int count = 0;
  for (int y = box.minY; y <= box.maxY; ++y) {
    for (int x = box.minX; x <= box.maxX; ++x) {
      const int depth = input.level.depth(x, y);
      if (depth == 0 || !IsLegLabel(input.labels.map(x, y), side)) continue;
      const Vector3DFP pointQ4 = input.PointQ4(x, y, depth);
      if (Dot(pointQ4 - axisQ4.origin, axisQ4.direction) < 0) continue;
      const Vector3DFP offsetQ2 = RoundShift(pointQ4 - axisQ4.ClosestPoint(pointQ4), 2);
      const int64_t squared = RoundShift<int64_t>(SquaredLength(offsetQ2), 4);
      if (innerSquared <= squared && squared <= outerSquared) ++count;
    }
  }
  return count;
}

}  // namespace

bool ValidateTrackedFoot(const LegInput& input, const TrackedLeg& leg, const LegEvidence& evidence,
                         const XnPoint3D& foot) {
  const Pixel pixel = input.Converter().ProjectTruncated(foot);
  const auto [x, y] = pixel;
  if (!input.level.depth.Contains(x, y)) return false;
  if (!input.IsUser(x, y) && !input.IsUser(x + 1, y) && !input.IsUser(x, y + 1) && !input.IsUser(x + 1, y + 1))
    return false;

  const auto isUnoccluded = [&](OcclusionProbes::Pattern pattern, float depthMargin) {
    return IsPointUnoccluded(
        input.level, input.labels, input.userId, LimbLabels::Leg(evidence.side), foot,
        {.pattern = pattern, .direction = leg.previous.lowerLine.direction, .depthMargin = depthMargin});
  };
  const bool isStrict = input.settings.useStrictOcclusionCheck && !leg.endFromTracking;
  const bool isFreeAhead = isStrict ? isUnoccluded(OcclusionProbes::HalfCircleAhead, StrictDepthMarginMm)
                                    : isUnoccluded(OcclusionProbes::Ahead, 0);
  if (!isFreeAhead) return false;

  const bool isStretched =
      Distance3(foot, evidence.hipFromTorso) >= StretchedLegFraction * (leg.upperLength + leg.lowerLength);
  if (!isStretched && !isUnoccluded(OcclusionProbes::Sideways, 0)) return false;
  return !IsCutByBottom(input, pixel, foot);
}

bool ValidateTrackedKnee(const LegInput& input, const TrackedLeg& leg, int side, const Line3D<float>& knee,
                         const SkeletonPose& previous, const TorsoModel& torsoModel) {
  return Distance3(knee.origin, leg.previous.root) <= MaxThighStretch * input.body.upperLegLength &&
         DistanceToOtherBodyParts(input.body, torsoModel, previous, knee.origin, side) >= Square(MinKneeClearanceMm) &&
         IsPointUnoccluded(input.level, input.labels, input.userId, LimbLabels::Leg(side), knee.origin,
                           {.pattern = OcclusionProbes::Circle}) &&
         CountRingPixels(input, side, knee) <= MaxRingPixels;
}
