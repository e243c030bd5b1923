/*
 * Gives each of a user's pixels the label of the body part that claims it at the lowest cost.
 * InitCostMap sets every pixel of the user's with a depth to the cost of being unclaimed; then the
 * torso, the head and the limbs go through LabelPart in turn, each taking the pixels where it is
 * cheaper than the holder so far. m_claims carries the costs and world points from part to part,
 * so the order matters: ties stay with the earlier part. At the end a leg without its partner
 * gives up what lies outside its radius.
 */
#include "Research/NewFeatureExtraction/Silhouette/PoseLabelling.h"

#include <algorithm>
#include <cmath>

#include "SensorUtilities/Frames/Projection.h"
#include "SensorUtilities/Geometry/FixedPointSegment.h"

namespace {

constexpr int32_t CostUnit = 1024;  // at one radius from a part
constexpr int32_t ReachMm = 200;    // of a part without thickness
// 1024 * 200 * 200 = 40,960,000, which fits in 32 bits. A part has to stay below this to take a
// pixel nobody holds.
constexpr int32_t UnclaimedCost = CostUnit * ReachMm * ReachMm;
// Capping before the narrowing keeps the products in 32 bits: 520000 * 1024 is about 532 million.
constexpr int64_t MaxSquaredDistance = 520000;  // mm2

constexpr float HeadRadiusMm = 150;
constexpr float PelvisHeightMm = 150;  // the torso's lowest slice goes on downwards
constexpr int TorsoRotationBits = 10;

// Grows to one unit inside a part, and by a unit for each square millimetre outside.
class PartCost {
public:
  // Squared once here, so that no pixel needs a square root.
  explicit PartCost(float radiusMm) : m_nSquaredRadius(ToFixedPoint(radiusMm * radiusMm, 0)) {}

  int32_t operator()(int64_t squaredDistance) const {
    const auto squared = static_cast<int32_t>(std::min(squaredDistance, MaxSquaredDistance));
    // With a radius of 150, a point 75 away has 5625 of 22500 and costs 256, and one 151 away
    // costs 1024 + 301 * 1024 = 309248. Inside, the cost is relative to the radius, so thick and
    // thin parts compete evenly. A radius of 0 never reaches the division, as no squared distance
    // is below 0.
    return squared < m_nSquaredRadius ? (squared * CostUnit + m_nSquaredRadius / 2) / m_nSquaredRadius
                                      : CostUnit + (squared - m_nSquaredRadius) * CostUnit;
  }

private:
  int32_t m_nSquaredRadius;
};

// The distance at which a part's cost passes UnclaimedCost, so pixels farther out need no visit.
// For a radius of 150 it is 250, the root of 22500 + 40000.
float HaloMm(float radiusMm) {
  return std::sqrt(radiusMm * radiusMm + ReachMm * ReachMm);
}

FixedPointSegment InWholeMm(const XnPoint3D& start, const XnPoint3D& end) {
  return {ToFixedPoint(start, 0), ToFixedPoint(end, 0)};
}

}  // namespace

// One radius sets the cost and the other just the size of the box that is searched, so widening
// the search does not make the limb thicker.
struct PoseLabelling::LimbShape {
  BodyLabel upper;
  BodyLabel lower;
  float radiusMm;
  float searchRadiusMm;
  bool endsAtRoot;  // a thigh takes nothing above its hip
};

PoseLabelling::PoseLabelling(const BodySegmentationSettings& settings, int resolution) : m_settings(settings) {
  m_labels.resolution = resolution;
}

template <class Cost>
void PoseLabelling::LabelPart(const Rect2D& searchBox, BodyLabel label, Cost costOf) {
  const Rect2D box = searchBox.ClippedTo(m_labels.box);
  for (int y = box.minY; y <= box.maxY; ++y) {
    Claim* claims = m_claims.Row(y);
    BodyLabel* labels = m_labels.map.Row(y);
    for (int x = box.minX; x <= box.maxX; ++x) {
      // Costs are not negative, so 0 cannot be undercut and the cost function need not be called.
      if (claims[x].cost == 0) continue;
      const int32_t cost = costOf(claims[x], labels[x]);
      // Strictly cheaper is required. A cost function can therefore refuse a pixel by returning
      // UnclaimedCost, which no holder's cost exceeds.
      if (cost >= claims[x].cost) continue;
      claims[x].cost = cost;
      labels[x] = label;
    }
  }
}

void PoseLabelling::LabelFromPose(const TrackerFrame& frame, const SkeletonPose& pose, const MotionModel& motion,
                                  const TorsoModel& torsoModel) {
  m_labels.box = frame.user.boundsPix[m_labels.resolution];
  // Returns before the maps are touched, so they keep their earlier contents; the empty box tells
  // that there are no labels.
  if (m_labels.box.IsEmpty()) return;
  const MultiResLevel& level = frame.levels[m_labels.resolution];
  const WorldPointConverter& converter = *level.converter;

  InitCostMap(level, frame.user.id);
  if (pose.hasTorso) LabelTorso(converter, pose.torso, torsoModel);
  if (pose.hasHead) LabelHead(converter, pose.head);
  for (const int side : BothSides) {
    LabelLimb(converter, pose.arms[side], motion.arms[side],
              {UpperArmLabel(side), LowerArmLabel(side), m_settings.armRadius, 2 * frame.body.upperArmRadius, false});
    LabelLimb(converter, pose.legs[side], motion.legs[side],
              {UpperLegLabel(side), LowerLegLabel(side), m_settings.legRadius, 2 * frame.body.upperLegRadius, true});
  }
  // Has to wait until both legs have made their claims. With both legs present they have already
  // competed for the pixels, and nothing is released.
  for (const int side : BothSides)
    if (pose.legs[side].present && !pose.legs[OtherSide(side)].present) ReleaseDistantPixels(side);
}

void PoseLabelling::InitCostMap(const MultiResLevel& level, int userId) {
  m_labels.map.Resize(level.depth.Height(), level.depth.Width());
  m_claims.Resize(level.depth.Height(), level.depth.Width());
  // Just the user's box is filled, and later steps keep to it as well.
  const Rect2D box = m_labels.box;
  for (int y = box.minY; y <= box.maxY; ++y) {
    for (int x = box.minX; x <= box.maxX; ++x) {
      const bool isUser = level.labels(x, y) == userId;
      const int depth = level.depth(x, y);
      m_labels.map(x, y) = isUser ? BodyLabel::Unknown : BodyLabel::Invalid;
      // Pixels that are not the user's or have no depth get an empty claim, which has to carry a
      // cost of 0 for LabelPart to pass them over. A pixel of the user's without depth thus stays
      // Unknown.
      m_claims(x, y) =
          isUser && depth != 0 ? Claim{level.converter->PixelToWorldRounded(x, y, depth), UnclaimedCost} : Claim{};
    }
  }
}

void PoseLabelling::LabelTorso(const WorldPointConverter& converter, const Frame3D& torso, const TorsoModel& model) {
  Box3D<float> localBox = model.surface.Grid().Box();
  localBox.minY = model.bottom - PelvisHeightMm;
  const int32_t bottom = ToFixedPoint(model.bottom, 0);
  const int32_t pelvisBottom = ToFixedPoint(localBox.minY, 0);
  const int32_t thickness = ToFixedPoint(m_settings.torsoThickness, 0);
  const Vector3DFP origin = ToFixedPoint(torso.origin, 0);
  const auto axisQ10 = [&](int k) { return ToFixedPoint(torso.Axis(k), TorsoRotationBits); };
  const std::array axesQ10 = {axisQ10(0), axisQ10(1), axisQ10(2)};

  LabelPart(ProjectBoxToImage(converter, torso, localBox), BodyLabel::Torso, [&](const Claim& claim, BodyLabel) {
    // The axes are scaled by 1024, and the rounding shift takes that out again, which leaves whole
    // millimetres in the torso's own frame.
    const auto local = [&](int k) { return RoundShift(Dot(claim.point - origin, axesQ10[k]), TorsoRotationBits); };
    const int32_t height = local(1);
    if (height < pelvisBottom) return UnclaimedCost;
    // Heights between the pelvis's bottom and the model's are raised to the model's bottom, so its
    // lowest slice is looked up all the way down.
    const int64_t distance = model.surface.GetGridValue({local(0), std::max(height, bottom), local(2)});
    // Up to the thickness the cost is 0, and no later part can take the pixel, not even an arm. At
    // 30 beyond it is 900 * 1024 = 921600, and from 200 on it equals UnclaimedCost and claims
    // nothing.
    const auto outside = static_cast<int32_t>(std::clamp<int64_t>(distance - thickness, 0, ReachMm));
    return outside * outside * CostUnit;
  });
}

void PoseLabelling::LabelHead(const WorldPointConverter& converter, const XnPoint3D& head) {
  const PartCost cost(HeadRadiusMm);
  const Vector3DFP center = ToFixedPoint(head, 0);
  // A segment whose two ends are the same point gives the box around a sphere.
  LabelPart(SegmentImageBox(converter, {head, head}, HaloMm(HeadRadiusMm)), BodyLabel::Head,
            [&](const Claim& claim, BodyLabel) { return cost(SquaredDistance3(claim.point, center)); });
}

void PoseLabelling::LabelLimb(const WorldPointConverter& converter, const LimbPose& limb, const LimbMotion& motion,
                              const LimbShape& shape) {
  if (!limb.present) return;
  const PartCost cost(shape.radiusMm);
  const float halo = HaloMm(shape.searchRadiusMm);
  // Covers the half itself and the motion of both its joints, each widened by the halo, so that
  // pixels along the hand's or foot's path are visited too.
  const auto searchBox = [&](const Segment3D& half, const JointMotion& start, const JointMotion& end) {
    Rect2D box = SegmentImageBox(converter, half, halo);
    box.Add(SegmentImageBox(converter, start.segment.Ends(), halo));
    box.Add(SegmentImageBox(converter, end.segment.Ends(), halo));
    return box;
  };

  // The lower half also takes what lies along the path of its hand or foot.
  const FixedPointSegment lower = InWholeMm(limb.middle, limb.end);
  const FixedPointSegment path = InWholeMm(motion.end.segment.start, motion.end.segment.end);
  LabelPart(searchBox({limb.middle, limb.end}, motion.middle, motion.end), shape.lower,
            [&](const Claim& claim, BodyLabel) {
              return cost(std::min(lower.DistanceSquared(claim.point), path.DistanceSquared(claim.point)));
            });

  const FixedPointSegment upper = InWholeMm(limb.root, limb.middle);
  // The upper half comes second because its cost function looks at what the lower half has
  // claimed.
  LabelPart(searchBox({limb.root, limb.middle}, motion.root, motion.middle), shape.upper,
            [&](const Claim& claim, BodyLabel label) {
              // Around the elbow or knee both halves are close. Pixels within the lower half's
              // radius stay with it, even where the upper half would be cheaper.
              if (label == shape.lower && claim.cost < CostUnit) return UnclaimedCost;
              // A negative product means that the point lies behind the hip, seen along the thigh.
              if (shape.endsAtRoot && Dot(claim.point - upper.start, upper.directionQ14) < 0) return UnclaimedCost;
              return cost(upper.DistanceSquared(claim.point));
            });
}

// A leg that has no rival would take the other leg's pixels too.
void PoseLabelling::ReleaseDistantPixels(int legSide) {
  // Pixels at the leg's radius or within it cost at most CostUnit and keep their label. The rest
  // become Unknown, though their claims keep the leg's cost.
  const Rect2D box = m_labels.box;
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x)
      if (IsLegLabel(m_labels.map(x, y), legSide) && m_claims(x, y).cost > CostUnit)
        m_labels.map(x, y) = BodyLabel::Unknown;
}
