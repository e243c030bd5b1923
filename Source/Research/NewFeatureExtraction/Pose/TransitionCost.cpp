/*
 * Adds up what changes between two poses into one cost in 1/1024ths of a natural logarithm, so
 * that costs add where likelihoods would multiply. Moves cost their squared distance over twice
 * the variance, while a lost limb or one that changes side costs a fixed amount. The constructor
 * turns the standard deviations into those divisors once, ComputeQ10 sums the parts, and Score
 * turns the sum into a logarithm.
 */
#include "Research/NewFeatureExtraction/Pose/TransitionCost.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/Pose/CostArithmetic.h"

namespace {

constexpr float Cos45 = 0.70710677f;
constexpr float Cos135 = -Cos45;
constexpr int64_t HalfAsLikelyQ10 = 709;  // ln 2
constexpr int64_t MaxSquaredMove = 520000;
constexpr int64_t LegScale = 8;
constexpr int64_t OverlapFactorQ10 = 409;  // 0.4
constexpr int64_t MaxSquaredArmDistance = 10000000;

int64_t Spread(float stdDev) {
  return WholeSpread(-1 / PoseScoringSettings::Weight(stdDev) + 0.5f);
}

int64_t RoundedSquaredDistance(const XnPoint3D& a, const XnPoint3D& b) {
  return SquaredDistance3(ToFixedPoint(a, 0), ToFixedPoint(b, 0));
}

// The cap applies after the division by "scale", so a larger scale moves the cap outwards and, but
// for rounding, leaves smaller costs as they are. A hand with a deviation of 150 that moves 5000
// costs 520000 * 1024 / 45000 = 11833.
int64_t MoveCostQ10(const XnPoint3D& from, const XnPoint3D& to, int64_t spread, int64_t scale = 1) {
  const int64_t squaredMove = std::min(RoundedSquaredDistance(from, to) / scale, MaxSquaredMove);
  return DivideRounded(squaredMove * CostOneQ10, spread / scale);
}

// Half pi times (1 - cosine) of the angle between the two z axes.
int64_t RotationCostQ10(const Frame3D& from, const Frame3D& to) {
  // The product of two 14-bit axes has 28 fraction bits. Dropping 14 and multiplying by pi with 13
  // makes 27, and shifting by 18 instead of 17 halves pi on the way to 10. A quarter turn costs
  // 25735 / 16 = 1608.
  constexpr int64_t OneQ28 = 1 << 28, PiQ13 = 25735;
  const int64_t cosineQ28 = Dot(ToFixedPoint(from.Axis(2), 14), ToFixedPoint(to.Axis(2), 14));
  return RoundShift<int64_t>(RoundShift<int64_t>(OneQ28 - cosineQ28, 14) * PiQ13, 18);
}

// These two flips mend a torso that was taken the wrong way round, so they are free; the opposite ones are not.
bool TurnsToFaceTheCamera(const Frame3D& from, const Frame3D& to) {
  return from.Axis(2).Z < 0 && to.Axis(2).Z > 0 && Dot(from.Axis(2), to.Axis(2)) < Cos135;
}
bool TurnsUpright(const Frame3D& from, const Frame3D& to) {
  return from.Axis(1).Y < -Cos45 && to.Axis(1).Y > Cos45 && Dot(from.Axis(1), to.Axis(1)) < Cos135;
}

bool HasSureHead(const SkeletonPose& pose) {
  return pose.hasHead && pose.headConfidence == 1;
}

bool OnlyLimbChangesSide(const PerSide<LimbPose>& previous, const PerSide<LimbPose>& limbs) {
  const auto hasOne = [](const PerSide<LimbPose>& pair) { return pair[LeftSide].present != pair[RightSide].present; };
  return hasOne(previous) && hasOne(limbs) && previous[LeftSide].present != limbs[LeftSide].present;
}

}  // namespace

TransitionCost::TransitionCost(const PoseScoringSettings& settings)
    : m_settings(settings),
      m_nTorsoSpread(Spread(settings.torsoMovementStdDev)),
      m_nHeadSpread(Spread(settings.headMovementStdDev)),
      m_nOverlapSpread(Spread(settings.handOverlapStdDev)),
      m_armSpread{Spread(settings.elbowMovementStdDev), Spread(settings.handMovementStdDev), 1},
      m_legSpread{Spread(settings.kneeMovementStdDev), Spread(settings.footMovementStdDev), LegScale} {}

int64_t TransitionCost::ComputeQ10(const SkeletonPose& previous, const SkeletonPose& pose) const {
  const bool turnsAround = TurnsToFaceTheCamera(previous.torso, pose.torso);
  const bool turnsUpright = TurnsUpright(previous.torso, pose.torso);
  const bool legsCount = !m_settings.poseTransitionIgnoreLegs;

  int64_t costQ10 = ArmOverlapCostQ10(pose.arms);
  if (previous.hasTorso && pose.hasTorso) {
    costQ10 += MoveCostQ10(previous.torso.origin, pose.torso.origin, m_nTorsoSpread);
    if (!turnsAround && !turnsUpright) costQ10 += RotationCostQ10(previous.torso, pose.torso);
  }
  // Turning upright swings the head from below the torso to above it, so its move belongs to the
  // free flip.
  if (HasSureHead(previous) && HasSureHead(pose) && !turnsUpright)
    costQ10 += MoveCostQ10(previous.head, pose.head, m_nHeadSpread);

  for (const int side : BothSides) {
    // After a turn to the front, what was taken for the right limb is the left one, so it is
    // compared with that.
    const int previousSide = turnsAround ? OtherSide(side) : side;
    costQ10 += LimbCostQ10(previous.arms[previousSide], pose.arms[side], m_armSpread);
    if (legsCount) costQ10 += LimbCostQ10(previous.legs[previousSide], pose.legs[side], m_legSpread);
  }
  // Comes on top of the loss of the one limb, as finding the other is free: 709 + 709 = 1418.
  if (OnlyLimbChangesSide(previous.arms, pose.arms)) costQ10 += HalfAsLikelyQ10;
  if (legsCount && OnlyLimbChangesSide(previous.legs, pose.legs)) costQ10 += HalfAsLikelyQ10;
  return costQ10;
}

float TransitionCost::Score(const SkeletonPose* previous, const SkeletonPose& pose) const {
  // The smaller value wins, so the setting is an upper bound: a score of -0.5 becomes -2 if the
  // setting is -2.
  return std::min(CostToScore(previous ? ComputeQ10(*previous, pose) : 0), m_settings.poseTransitionMinProbability);
}

int64_t TransitionCost::LimbCostQ10(const LimbPose& previous, const LimbPose& limb, const LimbSpread& spread) {
  if (!previous.present) return 0;
  if (!limb.present) return HalfAsLikelyQ10;
  if (limb.endConfidence > previous.endConfidence) return 0;  // where it was is less sure than where it is
  return MoveCostQ10(previous.middle, limb.middle, spread.middle, spread.scale) +
         MoveCostQ10(previous.end, limb.end, spread.end, spread.scale);
}

// Two lower arms in one place, in the same or in opposite directions, are probably one arm found twice.
int64_t TransitionCost::ArmOverlapCostQ10(const PerSide<LimbPose>& arms) const {
  const LimbPose &left = arms[LeftSide], &right = arms[RightSide];
  if (m_settings.handOverlapStdDev <= 0 || !left.present || !right.present) return 0;
  // The larger of the two joint distances counts, so arms that merely touch at the hands or elbows
  // do not overlap.
  const int64_t alongside =
      std::max(RoundedSquaredDistance(left.middle, right.middle), RoundedSquaredDistance(left.end, right.end));
  const int64_t opposed =
      std::max(RoundedSquaredDistance(left.end, right.middle), RoundedSquaredDistance(left.middle, right.end));
  // The lower bound of 1 keeps coinciding arms from dividing by zero. With a spread of 20000, arms
  // 100 apart cost 409 * 20000 / 10000 = 818.
  return DivideRounded(OverlapFactorQ10 * m_nOverlapSpread,
                       std::clamp<int64_t>(std::min(alongside, opposed), 1, MaxSquaredArmDistance));
}
