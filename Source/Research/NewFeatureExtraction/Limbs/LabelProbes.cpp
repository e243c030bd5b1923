/*
 * Judges whether a joint can be seen by reading depth and labels at a few pixels around its
 * projection. JointVisibility counts the probes that SampleLabelsAroundPoint reports as hiding and
 * forgives those on the joint's own limb. IsPointUnoccluded works alone, with a choice of
 * directions and stricter limits, and one blocked probe is enough for a no.
 */
#include "Research/NewFeatureExtraction/Limbs/LabelProbes.h"

#include <algorithm>
#include <numbers>

#include "SensorUtilities/Frames/Projection.h"

namespace {

constexpr int LabelProbeRadiusMm = 50;
constexpr int HidingGapMm = 100;
constexpr float OcclusionRadiusMm = 100;
constexpr float OffUserGapMm = 150;

constexpr Pixel LabelProbeDirections[LabelProbeCount] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};

// Gives the diagonal directions length 1, so that the eight probes lie on a circle.
constexpr float Diagonal = std::numbers::sqrt2_v<float> / 2;
constexpr ImagePoint CircleDirections[] = {{1, 0},  {Diagonal, Diagonal},   {0, 1},  {-Diagonal, Diagonal},
                                           {-1, 0}, {-Diagonal, -Diagonal}, {0, -1}, {Diagonal, -Diagonal}};

}  // namespace

ProbedLabels SampleLabelsAroundPoint(const MultiResLevel& level, const BodyLabelMap* labels, const Vector3DFP& point) {
  const Pixel center = level.converter->ProjectFixedPoint(point);
  // A focal length of 140 pixels gives 3 at 2 m. At 8 m it gives 0, and the four probes fall on
  // the center.
  const int radius = point.Z > 0 ? level.converter->FocalLength() * LabelProbeRadiusMm / point.Z : 0;

  ProbedLabels hiding;
  for (const Pixel direction : LabelProbeDirections) {
    const int x = center.x + direction.x * radius, y = center.y + direction.y * radius;
    // A missing depth hides nothing. For a point at 2000 mm, 1899 hides it and 1900 does not.
    if (point.Z <= 0 || !level.depth.Contains(x, y))
      hiding.Add(BodyLabel::Unknown);
    else if (const int depth = level.depth(x, y); depth != 0 && point.Z - depth > HidingGapMm)
      hiding.Add(labels && labels->box.Contains(x, y) ? labels->map(x, y) : BodyLabel::Unknown);
  }
  return hiding;
}

LimbVisibility JointVisibility(const MultiResLevel& level, const BodyLabelMap* labels, LimbLabels limb,
                               const Vector3DFP& joint) {
  // Unknown belongs to no limb here, so probes outside the picture count as hidden, and without a
  // map so does the joint's own arm or leg.
  const auto hidden = std::ranges::count_if(SampleLabelsAroundPoint(level, labels, joint),
                                            [&](BodyLabel label) { return !limb.Contains(label); });
  return VisibilityOf(static_cast<int>(hidden), LabelProbeCount);
}

bool IsPointUnoccluded(const MultiResLevel& level, const BodyLabelMap& labels, int userId, LimbLabels limb,
                       const XnPoint3D& point, const OcclusionProbes& probes) {
  const Line2D line = ProjectLineToImage(*level.converter, {point, probes.direction});
  const float radius = point.Z > 0 ? level.converter->LengthToPixels(point.Z, OcclusionRadiusMm) : 0;
  // For a point at 2000 mm the limits are 2000 for the user's other parts and 1850 for other
  // things. A negative margin of -80 moves the first to 2080, behind the point.
  const int userLimit = Truncate(point.Z + 0.5f - probes.depthMargin);
  const int offUserLimit = Truncate(point.Z - OffUserGapMm + 0.5f);

  const auto isFree = [&](ImagePoint direction) {
    const auto [x, y] = Truncate(line.origin + direction * radius);
    // The region is tested first, as the maps are read at this pixel next.
    if (!level.region.Contains(x, y)) return false;
    const int depth = level.depth(x, y);
    if (level.labels.ValueOrZero(x, y) != userId) return !probes.testOffUser || depth == 0 || depth >= offUserLimit;
    const BodyLabel label = labels.At(x, y);
    return label == BodyLabel::Unknown || limb.Contains(label) || depth >= userLimit;
  };

  const ImagePoint ahead = line.direction;
  if (probes.pattern == OcclusionProbes::Ahead) return isFree(ahead);
  // The two directions at right angles to the one ahead.
  if (probes.pattern == OcclusionProbes::Sideways) return isFree({-ahead.y, ahead.x}) && isFree({ahead.y, -ahead.x});
  return std::ranges::all_of(CircleDirections, [&](ImagePoint direction) {
    // Probes exactly sideways have a product of 0 and are kept: with "ahead" to the right, five of
    // the eight are tested.
    return (probes.pattern == OcclusionProbes::HalfCircleAhead && Dot(direction, ahead) < 0) || isFree(direction);
  });
}
