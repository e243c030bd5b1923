/*
 * Offers independent ways to place an elbow, from the last pose, the arm's points or the lines
 * fitted to them. Many candidates pass through CheckElbowCandidate, which joins a limit on
 * movement with a test against the user's silhouette. EstimateElbowByBend chooses between a search
 * along the forearm and a weighted mean around the shoulder, by the angle expected of the elbow.
 * An empty optional means failure throughout, so a caller can go on to another method.
 */
#include "Research/NewFeatureExtraction/Limbs/ElbowSearch.h"

#include <algorithm>

#include "SensorUtilities/Geometry/Angles.h"
#include "SensorUtilities/Geometry/Sphere3D.h"

namespace {

constexpr float SurfaceToleranceMm = 80;  // an elbow this far before what is seen still lies on it

constexpr float StraightUpToRad = ToRadians(60);
constexpr float BentFromRad = ToRadians(90);

// The ellipsoid that slides down the forearm of a bent arm.
constexpr int KernelHalfLengthMm = 100;
// Half the length of the ellipsoid's long half-axis, so points beside the forearm's line count for
// less than points along it.
constexpr int KernelRadiusMm = 50;
constexpr int KernelSteps = 10;

// In upper arm lengths.
constexpr float MinBentElbowDistance = 0.5f, MaxBentElbowDistance = 1.5f;
constexpr float StraightElbowDeviation = 0.2f;
// Applied to the body's upper arm length, not to the tracked arm's.
constexpr float MaxForearmLineDistance = 2.5f;

// Passes an elbow that is outside the picture, or that lies on or behind what is seen. With a
// depth of 2000, any Z from 1920 on passes. An elbow farther in front, or over a pixel without
// depth, must be close enough to the silhouette in the image.
bool IsNearSilhouette(const ArmInput& input, const XnPoint3D& elbow) {
  const MultiResLevel& level = input.silhouetteLevel;
  const auto [x, y] = level.converter->ProjectTruncated(elbow);
  if (!level.depth.Contains(x, y)) return true;
  const float depth = level.depth(x, y);
  if (depth != 0 && depth <= elbow.Z + SurfaceToleranceMm) return true;
  // The depth must be positive before a length can be turned into pixels.
  return elbow.Z > 0 && static_cast<float>(level.distance(x, y)) <=
                            level.converter->LengthToPixels(elbow.Z, input.settings.maxElbowSilhouetteDeviationRW);
}

std::optional<XnPoint3D> IfPlausible(const ArmInput& input, const std::optional<XnPoint3D>& elbow) {
  return elbow && CheckElbowCandidate(input, *elbow) ? elbow : std::nullopt;
}

// Moves a tracked elbow along the upper arm: no nearer to the shoulder than the body's length, and no farther than it
// was before.
std::optional<XnPoint3D> ClampToUpperArm(const ArmInput& input, const XnPoint3D& elbow) {
  const PreviousLimb& previous = input.arm.previous;
  const float distance = Distance3(elbow, previous.root);
  // At the shoulder itself there is no direction to keep, and the scaling below would divide by 0.
  if (distance == 0) return std::nullopt;
  // With a body length of 300 and an elbow that was 320 away, a distance of 250 becomes 300, 310
  // stays, and 350 becomes 320.
  const float length = input.settings.fixedLengths || input.body.upperArmLength > distance
                           ? input.body.upperArmLength
                           : std::min(Distance3(previous.root, previous.middle), distance);
  return previous.root + (elbow - previous.root) * (length / distance);
}

// The weight of a point in the ellipsoid falls to 0 at the surface, and grows towards the elbow.
int64_t KernelWeightQ16(const Vector3DFP& offset, const Vector3DFP& axisQ10) {
  // Positions are relative to the centre. On the axis, 50 mm towards the line's start gives
  // insideQ8 192 and slopeQ8 192, so a weight of 27648; 50 mm the other way gives 192 and 64, so
  // only 3072. This imbalance makes the repeated mean move towards the start.
  constexpr int64_t OneQ8 = 256;
  const int64_t along = RoundShift<int64_t>(Dot(axisQ10, offset), 10);
  // A coarse early exit; the ellipsoid itself ends at half this distance.
  if (std::abs(along) >= 2 * KernelHalfLengthMm) return 0;
  const int64_t acrossSquared = SquaredLength(offset) - along * along;
  const int64_t insideQ8 = OneQ8 - along * along * OneQ8 / (KernelHalfLengthMm * KernelHalfLengthMm) -
                           acrossSquared * OneQ8 / (KernelRadiusMm * KernelRadiusMm);
  if (insideQ8 <= 0) return 0;
  const int64_t slopeQ8 = OneQ8 - (along + KernelHalfLengthMm) * OneQ8 / (2 * KernelHalfLengthMm);
  // Three Q8 factors make Q24, and the shift by 8 leaves Q16.
  return RoundShift<int64_t>(insideQ8 * slopeQ8 * slopeQ8, 8);
}

std::optional<XnPoint3D> KernelMean(const ArmPoints& points, const Vector3DFP& center, const Vector3DFP& axisQ10) {
  int64_t xQ3 = 0, yQ3 = 0, zQ3 = 0, totalQ16 = 0;
  for (const ArmPixel& pixel : points.pixels) {
    const int64_t weightQ16 = KernelWeightQ16(pixel.rounded - center, axisQ10);
    // Millimetres times a Q16 weight, shifted by 13, keep three fractional bits. A coordinate of
    // 100 with weight 16384 adds 200, which is 25 in Q3; divided by the weight of 0.25, it is 100
    // again.
    xQ3 += RoundShift<int64_t>(pixel.rounded.X * weightQ16, 13);
    yQ3 += RoundShift<int64_t>(pixel.rounded.Y * weightQ16, 13);
    zQ3 += RoundShift<int64_t>(pixel.rounded.Z * weightQ16, 13);
    totalQ16 += weightQ16;
  }
  // No point lies inside the ellipsoid, so there is no weight to divide by.
  if (totalQ16 == 0) return std::nullopt;
  const XnVector3D sumQ3{static_cast<float>(xQ3), static_cast<float>(yQ3), static_cast<float>(zQ3)};
  return sumQ3 / (1 << 3) / (static_cast<float>(totalQ16) / (1 << 16));
}

std::optional<XnPoint3D> EstimateBentElbow(const ArmInput& input, const ArmLine& forearm) {
  const Vector3DFP axisQ10 = ToFixedPoint(forearm.line.direction, 10);
  std::optional<XnPoint3D> elbow = forearm.line.GetPoint(forearm.start);
  // Each mean is put back on the forearm's line before it becomes the next centre, so the
  // ellipsoid cannot drift sideways. The last mean is answered as it is and may lie off the line.
  // A step that finds no points ends the search with nothing.
  for (int i = 0; elbow && i < KernelSteps; ++i)
    elbow = KernelMean(input.points, ToFixedPoint(forearm.line.ClosestPoint(*elbow), 0), axisQ10);
  if (!elbow) return std::nullopt;

  const float distance = Distance3(input.arm.previous.root, *elbow), length = input.arm.upperLength;
  // For an upper arm of 300 mm the elbow must be 150 to 450 mm from the shoulder.
  return MinBentElbowDistance * length <= distance && distance <= MaxBentElbowDistance * length ? elbow : std::nullopt;
}

std::optional<XnPoint3D> EstimateStraightElbow(const ArmInput& input, const ArmLine& forearm) {
  constexpr float LowestExponent = -10;
  const TrackedArm& arm = input.arm;
  if (arm.middleVisibility != LimbVisibility::Full) return std::nullopt;
  const float deviation = StraightElbowDeviation * arm.upperLength;
  // Reversed, so that a projection grows from the hand back towards the elbow.
  const Line3D<float> fromHand{forearm.line.GetPoint(forearm.end), -forearm.line.direction};

  WeightedMean mean;
  for (const ArmPixel& pixel : input.points.pixels) {
    // For an upper arm of 300 mm the deviation is 60 mm. A point 60 mm off has exponent -0.5 and
    // so a factor of 1 / 1.5; beyond about 268 mm it is dropped. The factor for the distance
    // behind the hand grows up to two forearm lengths, which holds down points near the hand that
    // happen to be at the right distance from the shoulder.
    const float lengthError = Distance3(pixel.world, arm.previous.root) - arm.upperLength;
    const float exponent = -lengthError * lengthError / (2 * deviation * deviation);
    const float behindHand = fromHand.Project(pixel.world);
    if (exponent > LowestExponent && behindHand >= 0)
      mean.Add(pixel.world, std::min(behindHand / (2 * arm.lowerLength), 1.0f) / (1 + 2 * exponent * exponent));
  }
  return IfPlausible(input, mean.Get());
}

// The larger of the elbow's angle in the last pose and the one that the predicted hand gives it.
float LargestExpectedBend(const ArmInput& input) {
  const PreviousLimb& previous = input.arm.previous;
  const XnVector3D predicted = Normalize3(input.motion.end.segment.end - previous.middle);
  // The cosine falls as the angle grows, so the smaller cosine is the larger bend.
  return ClampedAcos(std::min(previous.bendCosine, Dot(predicted, previous.upperLine.direction)));
}

}  // namespace

bool CheckElbowCandidate(const ArmInput& input, const XnPoint3D& elbow) {
  return IsReachable(input.motion.middle, input.maxElbowDeviationSpeed, elbow) && IsNearSilhouette(input, elbow);
}

bool CheckElbowOfTrackedHand(const ArmInput& input, const XnPoint3D& elbow) {
  // For any state but Tracked the limit on movement is left out, and only the silhouette counts.
  return input.arm.state == LimbState::Tracked ? CheckElbowCandidate(input, elbow) : IsNearSilhouette(input, elbow);
}

std::optional<XnPoint3D> ElbowFromHand(const ArmInput& input, const XnPoint3D& hand) {
  const XnVector3D direction = DirectionThrough(input.points.forearm, hand, input.arm.previous.lowerLine.direction);
  // Lower arm directions run from elbow to hand, hence the subtraction.
  const XnPoint3D elbow = hand - direction * input.arm.lowerLength;
  return CheckElbowOfTrackedHand(input, elbow) ? std::optional(elbow) : std::nullopt;
}

std::optional<XnPoint3D> UnmovedElbow(const ArmInput& input) {
  const XnPoint3D& elbow = input.arm.previous.middle;
  const auto [x, y] = input.level.converter->ProjectTruncated(elbow);
  // The depth is tested first, so the label is read only at a pixel that has one.
  const bool isOnArm = input.level.depth.ValueOrZero(x, y) != 0 && input.ownLabels.Contains(input.labels.At(x, y));
  return isOnArm ? std::optional(elbow) : std::nullopt;
}

std::optional<XnPoint3D> TrackElbow(const ArmInput& input, float maxBendCosine) {
  const TrackedArm& arm = input.arm;
  // A larger cosine is a smaller bend: with a limit of 0.5, an arm bent by 45 degrees (0.71) is
  // refused.
  if (arm.bend != LimbBend::Bent || arm.previous.bendCosine > maxBendCosine) return std::nullopt;

  // Points out of the corner: an upper arm along (1, 0, 0) and a forearm along (0, 1, 0) give (1,
  // -1, 0), normalized. A straight arm would leave a zero vector, so the test for Bent has to come
  // first.
  const XnVector3D outwards = Normalize3(arm.previous.upperLine.direction - arm.previous.lowerLine.direction);
  const auto elbow = FindOutermostPoint(input, input.motion.middle.segment, arm.previous.middle, outwards);
  const OcclusionProbes probes{arm.middleFromTracking ? OcclusionProbes::Ahead : OcclusionProbes::HalfCircleAhead,
                               outwards};
  // Occlusion is judged at the point that was found, before clamping moves it.
  if (!elbow || !input.IsUnoccluded(*elbow, probes)) return std::nullopt;
  return input.settings.elbowTrackingClampPosition ? ClampToUpperArm(input, *elbow) : elbow;
}

std::optional<XnPoint3D> EstimateElbowByBend(const ArmInput& input, const ArmLine& forearm) {
  const float bentShare = RampBetween(LargestExpectedBend(input), StraightUpToRad, BentFromRad);
  const std::optional<XnPoint3D> bent = bentShare > 0 ? EstimateBentElbow(input, forearm) : std::nullopt;
  const std::optional<XnPoint3D> straight = bentShare < 1 ? EstimateStraightElbow(input, forearm) : std::nullopt;
  // Inside the ramp both estimates run, but if one fails the other is used whole, whatever its
  // share.
  if (bent && straight) return *straight + bentShare * (*bent - *straight);
  return bent ? bent : straight;
}

std::optional<XnPoint3D> ElbowFromUpperArmLine(const ArmInput& input) {
  const PreviousLimb& previous = input.arm.previous;
  const XnVector3D direction = DirectionThrough(input.points.upperArm, previous.root, previous.upperLine.direction);
  return IfPlausible(input, previous.root + direction * input.arm.upperLength);
}

std::optional<XnPoint3D> ElbowFromForearmLine(const ArmInput& input, const ArmLine& forearm) {
  const XnPoint3D& shoulder = input.arm.previous.root;
  const SphereIntersections hits = IntersectLineWithSphere({shoulder, input.arm.upperLength}, forearm.line);
  // The line misses the sphere, as when the upper arm's length is set too short, so its closest
  // point to the shoulder stands in.
  if (hits.count <= 0) {
    const XnPoint3D closest = forearm.line.ClosestPoint(shoulder);
    if (Distance3(closest, shoulder) >= MaxForearmLineDistance * input.body.upperArmLength) return std::nullopt;
    return IfPlausible(input, closest);
  }

  const std::optional<XnPoint3D> first = IfPlausible(input, hits.points[0]);
  const std::optional<XnPoint3D> second = hits.count == 2 ? IfPlausible(input, hits.points[1]) : std::nullopt;
  // Overlap decides only between two plausible points.
  if (!first || !second) return first ? first : second;
  // How much of a forearm that starts there would lie on the forearm's points.
  const auto overlap = [&](const XnPoint3D& elbow) {
    // A forearm from here would cover place to place + lowerLength. With points from 0 to 250 and
    // a length of 250, an elbow at 10 overlaps by 240, while one at -300 gets -50, since a gap
    // counts as negative. On a tie the first point stays.
    const float place = forearm.line.Project(elbow);
    return std::min(place + input.arm.lowerLength, forearm.end) - std::max(place, forearm.start);
  };
  return overlap(*second) > overlap(*first) ? second : first;
}
