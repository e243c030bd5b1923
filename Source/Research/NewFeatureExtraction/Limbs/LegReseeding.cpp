/*
 * Compares the leg chosen for a side with the tracker's own record and writes into that record
 * what the next frame starts from: the bend, the knee axis, whether the leg points at the sensor,
 * and which halves are too hidden to rely on. Reseed and Refresh take the same steps, but Reseed
 * starts from fixed states and an assumed axis, while Refresh starts from what the record already
 * holds. The bend has to be settled first, because the axis in Refresh and the test for facing the
 * sensor both read it.
 */
#include "Research/NewFeatureExtraction/Limbs/LegReseeding.h"

#include <algorithm>
#include <array>

#include "Research/NewFeatureExtraction/Limbs/LabelProbes.h"
#include "SensorUtilities/Geometry/Quaternion.h"
#include "SensorUtilities/Geometry/Segment3D.h"

namespace {

// A distance of 0.0001 mm: in effect the chosen foot must be the tracked one itself, not just one
// close by.
constexpr float SameJointSquaredMm = 1e-8f;
constexpr int MinOccluderDistanceMm = 100;  // exclusive
constexpr float ViewMarginMm = 100;

// Fractions of a half's samples at which it becomes unreliable, and reliable again.
constexpr float InvalidFractionLimit = 0.5f;
// With five samples, a reliable shank is given up only when all five are out (4 of 5 is not above
// 0.8), and an unreliable one recovers with at most two out.
constexpr float MaxOutOfViewFraction = 0.8f;
constexpr float BackInViewFraction = 0.5f;

// The unit vectors of the chosen leg.
struct LegDirections {
  explicit LegDirections(const LimbPose& leg)
      : thigh(Normalize3(leg.middle - leg.root)),
        shank(Normalize3(leg.end - leg.middle)),
        whole(Normalize3(leg.end - leg.root)) {}

  XnVector3D thigh, shank, whole;
};

// The knee is taken to bend forwards.
XnVector3D DefaultKneeAxis(const Frame3D& torso, const XnVector3D& thigh) {
  const XnVector3D across = torso.Axis(0);
  // Without its sideways part, a spread thigh does not tilt the fore-and-aft direction. For a
  // thigh (0, -1, 0) and across (1, 0, 0), the inner cross product is (0, 0, 1) and the axis (-1,
  // 0, 0), the sign that Cross(thigh, shank) gives for a shank swinging towards +Z.
  const XnVector3D inProfile = Normalize3(thigh - across * Dot(thigh, across));
  return Normalize3(Cross(thigh, Normalize3(Cross(inProfile, across))));
}

// A straight or folded leg does not show its axis: the last one turns with the torso, and then with the thigh.
XnVector3D CarriedKneeAxis(const TrackedLeg& leg, const Frame3D& torso, const XnVector3D& thigh) {
  const XnMatrix3X3 torsoTurn = TransformFrameToLocal(torso, leg.previous.torsoFrame).orientation;
  // The old thigh is turned with the torso first, so this rotation holds only how the thigh moved
  // relative to the torso.
  const Quaternion thighTurn = RotationBetweenVectors(torsoTurn * leg.previous.upperLine.direction, thigh);
  return QuaternionToMatrix(thighTurn) * (torsoTurn * leg.bendAxis);
}

bool HasFollowedFoot(const LimbPose& chosen, const TrackedLeg& leg) {
  return leg.endTracked && SquaredDistance3(chosen.end, leg.end) < SameJointSquaredMm;
}

// The lines of sight are those to the tracker's joints, also when another leg was chosen.
bool FacesSensor(const LegDirections& directions, const TrackedLeg& leg) {
  return PointsAtSensor(directions.whole, leg.end) ||
         (PointsAtSensor(directions.shank, leg.end) &&
          (PointsAtSensor(directions.thigh, leg.middle) || leg.bend == LimbBend::Extended));
}

std::array<XnPoint3D, 5> SamplesAlong(const Segment3D& segment) {
  const auto at = [&](float fraction) { return segment.start + (segment.end - segment.start) * fraction; };
  return {at(0), at(0.25f), at(0.5f), at(0.75f), at(1)};
}

// How much of a segment lies outside the picture and, with labels, outside the user's box or behind something that is
// not he. Pixels without depth do not count.
float InvalidFraction(const MultiResLevel& level, const BodyLabelMap* labels, const Segment3D& segment) {
  int counted = 0, invalid = 0;
  for (const XnPoint3D& sample : SamplesAlong(segment)) {
    const auto [x, y] = level.converter->ProjectTruncated(sample);
    if (!level.depth.Contains(x, y) || (labels && !labels->box.Contains(x, y))) {
      ++counted;
      ++invalid;
      continue;
    }
    const int depth = level.depth(x, y);
    if (depth == 0) continue;
    ++counted;
    const auto isBehind = [&](const XnPoint3D& point) { return Truncate(point.Z) - depth > MinOccluderDistanceMm; };
    // Both the sample and the point of the segment nearest to the seen surface must lie behind it.
    // With depth 2350, a sample at 2500 is 150 mm behind, but if the slanting segment passes that
    // surface at 2400, the 50 mm there do not count as hidden.
    if (labels && labels->map(x, y) == BodyLabel::Invalid && isBehind(sample) &&
        isBehind(segment.ClosestPoint(level.converter->PixelToWorld(x, y, depth))))
      ++invalid;
  }
  // A segment without any depth counts as visible: missing measurements are no proof that
  // something hides it.
  return counted == 0 ? 0 : static_cast<float>(invalid) / static_cast<float>(counted);
}

// A sample within the margin of the view's edge counts as out.
float SegmentOutOfViewFraction(const WorldPointConverter& converter, const Segment3D& segment) {
  const float lastColumn = static_cast<float>(converter.Width() - 1),
              lastRow = static_cast<float>(converter.Height() - 1);
  const auto isOut = [&](const XnPoint3D& point) {
    // The borders are taken at the sample's own depth, since the view widens with distance, and
    // half a pixel beyond the outer pixel centres. Y points up, so the top left corner has the
    // larger Y.
    const XnPoint3D topLeft = converter.ProjectiveToRealWorld(-0.5f, -0.5f, point.Z);
    const XnPoint3D bottomRight = converter.ProjectiveToRealWorld(lastColumn + 0.5f, lastRow + 0.5f, point.Z);
    return point.X < topLeft.X + ViewMarginMm || point.X > bottomRight.X - ViewMarginMm ||
           point.Y < bottomRight.Y + ViewMarginMm || point.Y > topLeft.Y - ViewMarginMm;
  };
  const auto samples = SamplesAlong(segment);
  return static_cast<float>(std::ranges::count_if(samples, isOut)) / static_cast<float>(samples.size());
}

void JudgeVisibility(const MultiResLevel& level, const BodyLabelMap* labels, const LimbPose& chosen, int side,
                     TrackedLeg& leg) {
  const Segment3D shank{chosen.middle, chosen.end};
  // Only the knee's half of the thigh is judged.
  const float thighInvalid = InvalidFraction(level, labels, {Midpoint(chosen.root, chosen.middle), chosen.middle});
  const float shankInvalid = InvalidFraction(level, labels, shank);
  const float outOfView = SegmentOutOfViewFraction(*level.converter, shank);
  // Exactly 0.5, such as 2 invalid of 4 counted samples, leaves the state as it was.
  leg.thighUnreliable =
      leg.thighUnreliable ? thighInvalid >= InvalidFractionLimit : thighInvalid > InvalidFractionLimit;
  leg.shankUnreliable = leg.shankUnreliable ? shankInvalid >= InvalidFractionLimit || outOfView >= BackInViewFraction
                                            : shankInvalid > InvalidFractionLimit || outOfView > MaxOutOfViewFraction;
  leg.footVisibility = JointVisibility(level, labels, LimbLabels::Leg(side), ToFixedPoint(chosen.end, 0));
}

}  // namespace

void LegReseeding::Reseed(const MultiResLevel& level, const SkeletonPose& pose, int side, TrackedLeg& leg) const {
  const LimbPose& chosen = pose.legs[side];
  const LegDirections directions(chosen);
  leg.endFromTracking = HasFollowedFoot(chosen, leg);
  leg.bend = NextBend(LimbBend::Bent, Dot(directions.thigh, directions.shank));
  leg.bendAxis = DefaultKneeAxis(pose.torso, directions.thigh);
  leg.legFacingSensor = FacesSensor(directions, leg);
  leg.thighUnreliable = leg.shankUnreliable = true;  // a new leg has to pass the stricter limits
  JudgeVisibility(level, nullptr, chosen, side, leg);
  leg.state = LimbState::Seeded;
}

void LegReseeding::Refresh(const MultiResLevel& level, const BodyLabelMap& labels, const SkeletonPose& pose, int side,
                           TrackedLeg& leg) const {
  const LimbPose& chosen = pose.legs[side];
  const LegDirections directions(chosen);
  leg.endFromTracking = HasFollowedFoot(chosen, leg);
  leg.bend = NextBend(leg.bend, Dot(directions.thigh, directions.shank));
  // The cross product of nearly parallel directions is too short to give a steady axis, so only a
  // bent knee measures it anew.
  leg.bendAxis = leg.bend == LimbBend::Bent ? Normalize3(Cross(directions.thigh, directions.shank))
                                            : CarriedKneeAxis(leg, pose.torso, directions.thigh);
  leg.legFacingSensor = FacesSensor(directions, leg);
  JudgeVisibility(level, &labels, chosen, side, leg);
}

// A call moves by one state at most: an extended knee that folds at once becomes Bent first, and
// Flexed in the next call. Between the inner and outer cosine of a threshold the old state stays.
LimbBend LegReseeding::NextBend(LimbBend bend, float cosine) const {
  if (bend == LimbBend::Extended) return cosine < m_extended.outerCosine ? LimbBend::Bent : bend;
  if (bend == LimbBend::Flexed) return cosine > m_flexed.innerCosine ? LimbBend::Bent : bend;
  return cosine > m_extended.innerCosine ? LimbBend::Extended : cosine < m_flexed.outerCosine ? LimbBend::Flexed : bend;
}
