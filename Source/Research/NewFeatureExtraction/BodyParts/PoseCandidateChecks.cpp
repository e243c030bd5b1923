/*
 * Decides whether a pose candidate of the current frame may be kept, by comparing its limbs with
 * each other and with the previous pose. The candidate first gets its crossed flag from
 * AreLegsCrossed; IsPoseCandidateValid then runs its tests in turn and rejects at the first that
 * fails. Overlapping forearms or shins still pass when the previous pose and the motion model
 * confirm them. The distances and angles are computed from the fixed-point joints, so these must
 * be up to date before a check.
 */
#include "Research/NewFeatureExtraction/BodyParts/PoseCandidateChecks.h"

#include <algorithm>
#include <cstdlib>

#include "Research/NewFeatureExtraction/BodyParts/LimbOverlap.h"

namespace {

constexpr int CrossedThighsMethod = 2;  // of "crossedLegsMethod"
constexpr int RaisedFootMm = 150;

bool HasMiddle(const LimbPose& limb) {
  return limb.present && limb.middleConfidence > 0;
}
bool HasEnd(const LimbPose& limb) {
  return limb.present && limb.endConfidence > 0;
}
bool AreBothSeen(const PerSide<LimbPose>& limbs) {
  return std::ranges::all_of(limbs, HasMiddle) && std::ranges::all_of(limbs, HasEnd);
}

// The summed dot products of matching axes are the trace of the rotation between the two torsos,
// which is 1 + 2 cos(angle): 3 for no turn, 1 for a quarter turn. A larger trace means a smaller
// turn, so the limit is a lower bound.
bool IsTorsoRotationPlausible(const TorsoMotion& motion, const Frame3DFP& torso) {
  const Frame3DFP last = FrameToFixedPoint(motion.history.current);
  int64_t traceQ12 = 0;
  for (int axis = 0; axis < 3; ++axis)
    traceQ12 += RoundShift(Dot(torso.AxisQ12(axis), last.AxisQ12(axis)), Frame3DFP::OrientationBits);
  return traceQ12 > motion.rotationLimitQ12;
}

// Whether a joint can have come here from where it was last seen.
bool IsJointPlausible(const JointMotion& motion, const Vector3DFP& joint, float maxSpeed) {
  if (motion.frameRate < 1) return false;
  // How far a joint can go in one frame, in whole units: a speed of 6000 at 30 frames per second
  // gives 200. Squares are compared to spare the root, and a distance of exactly the reach still
  // passes.
  const int64_t reach = ToFixedPoint(maxSpeed, 0) / motion.frameRate;
  return SquaredDistance3(joint, motion.startFP) <= reach * reach;
}

bool IsLimbPlausible(const LimbMotion& motion, const LimbPose& limb, float maxMiddleSpeed, float maxEndSpeed) {
  return limb.present && IsJointPlausible(motion.end, limb.endFP, maxEndSpeed) &&
         IsJointPlausible(motion.middle, limb.middleFP, maxMiddleSpeed);
}

// The result grows with the sine of the angle, about the torso's axis, from the right elbow to the left one.
int64_t ElbowOrder(const Frame3DFP& torso, const PerSide<LimbPose>& arms) {
  constexpr int Bits = Frame3DFP::OrientationBits, DirectionBits = 9;
  const Vector3DFP upQ12 = torso.AxisQ12(1);
  const auto outwards = [&](const LimbPose& arm) {
    const Vector3DFP offset = arm.middleFP - torso.origin;
    // Takes the part along the torso's axis out of the offset, so that an elbow's height does not
    // affect the angle.
    return UnitVector(offset - ScaleAndShift(upQ12, RoundShift(Dot(upQ12, offset), Bits), Bits), DirectionBits);
  };
  // Three factors of 9 bits scale a sine of 1 to about 2^27, so the result is meant for comparison
  // with another result of this function.
  return Dot(CrossAndShift(UnitVector(upQ12, DirectionBits), outwards(arms[RightSide]), 0), outwards(arms[LeftSide]));
}

}  // namespace

PoseCandidateChecks::PoseCandidateChecks(const CandidateSettings& settings, const TrackerFrame& frame,
                                         const std::optional<PoseCandidate>& previous, const MotionModel& motion,
                                         FacingState facing)
    : m_settings(settings),
      m_frame(frame),
      m_converter(frame.store.Converter(QQVGA)),
      m_pPrevious(previous ? &previous->pose : nullptr),
      m_motion(motion),
      m_nFacing(facing) {}

bool PoseCandidateChecks::AreLegsCrossed(const SkeletonPose& pose) const {
  if (!std::ranges::all_of(pose.legs, HasMiddle)) return false;
  return m_settings.crossedLegsMethod == CrossedThighsMethod ? DoThighsCross(pose)
                                                             : AreKneesExchanged(pose, m_frame.body.hipWidth);
}

bool PoseCandidateChecks::IsLegRaised(const SkeletonPose& pose) const {
  constexpr int Bits = 10;
  // A foot that projects below the last row of the picture counts as unseen, even if it has a
  // confidence.
  for (const LimbPose& leg : pose.legs)
    if (!HasEnd(leg) || m_converter.ProjectFixedPoint(leg.endFP).y >= m_converter.Height()) return false;
  const Vector3DFP upQ10 = ToFixedPoint(m_frame.floor.valid ? m_frame.floor.normal : XnVector3D{0, 1, 0}, Bits);
  // The height difference is in mm times 1024, so the limit is 150 * 1024 = 153600 and exactly 150
  // mm is not yet raised. The absolute value lets either leg be the raised one.
  return std::abs(Dot(pose.legs[LeftSide].endFP - pose.legs[RightSide].endFP, upQ10)) > RaisedFootMm << Bits;
}

bool PoseCandidateChecks::IsPoseCandidateValid(const PoseCandidate& candidate, const LimbCombination& limbs) const {
  const SkeletonPose& pose = candidate.pose;
  if (!MayTakeOtherSideLeg(candidate)) return false;
  if (std::ranges::all_of(limbs.arms, &ArmCandidateInfo::swappedWithOtherTracked) && TurnsAgainstElbows(candidate))
    return false;
  if (!AreArmsConfirmed(pose) && DoOverlap(pose.arms, m_settings.lowerArmOverlapThresholdRW)) return false;
  const bool areLegsConfirmed = AreLegsConfirmed(candidate);
  if (!areLegsConfirmed && DoOverlap(pose.legs, m_settings.lowerLegOverlapThresholdRW)) return false;

  // When crossing is forced, crossed legs need no confirmation and a pose that lacks a leg passes.
  // Otherwise both the legs and the torso must continue the previous pose.
  if (m_settings.forceCrossedLegs) {
    if (std::ranges::all_of(pose.legs, &LimbPose::present) && !candidate.legsCrossed) return false;
  } else if (candidate.legsCrossed && !(areLegsConfirmed && IsTorsoConfirmed(candidate))) {
    return false;
  }

  // Feet on one spot pass if either leg is paired, or if both legs come from the tracker and the
  // previous pose had both. Plausible motion alone is not enough here.
  return std::ranges::any_of(limbs.legs, &LegCandidateInfo::IsPaired) || !AreFeetTogether(pose) ||
         AreLegsStillTracked(candidate);
}

// The other side's leg is not taken as the only one, nor on the side towards which the torso is turned.
bool PoseCandidateChecks::MayTakeOtherSideLeg(const PoseCandidate& candidate) const {
  if (candidate.mirrored) return true;
  return std::ranges::none_of(BothSides, [&](int side) {
    const FacingState turned = side == LeftSide ? FacingState::TurnedNegative : FacingState::TurnedPositive;
    return candidate.legOrigins[side].source == CandidateSource::OtherSideTracker &&
           (!candidate.pose.legs[OtherSide(side)].present || m_nFacing == turned);
  });
}

bool PoseCandidateChecks::IsTorsoConfirmed(const PoseCandidate& candidate) const {
  return m_pPrevious && m_pPrevious->hasTorso &&
         (candidate.trustedTorso || IsTorsoRotationPlausible(m_motion.torso, candidate.pose.torsoFP));
}

bool PoseCandidateChecks::AreArmsConfirmed(const SkeletonPose& pose) const {
  const MotionModelSettings& speeds = m_motion.settings;
  return m_pPrevious && std::ranges::all_of(BothSides, [&](int side) {
           return m_pPrevious->arms[side].present &&
                  IsLimbPlausible(m_motion.arms[side], pose.arms[side], speeds.maxElbowDeviationSpeed,
                                  speeds.maxHandDeviationSpeed);
         });
}

bool PoseCandidateChecks::AreLegsConfirmed(const PoseCandidate& candidate) const {
  const MotionModelSettings& speeds = m_motion.settings;
  // A leg from the tracker skips the speed test, but its side must still have been present in the
  // previous pose.
  return m_pPrevious && std::ranges::all_of(BothSides, [&](int side) {
           return m_pPrevious->legs[side].present &&
                  (candidate.legOrigins[side].fromTracker ||
                   IsLimbPlausible(m_motion.legs[side], candidate.pose.legs[side], speeds.maxKneeDeviationSpeed,
                                   speeds.maxFootDeviationSpeed));
         });
}

bool PoseCandidateChecks::AreLegsStillTracked(const PoseCandidate& candidate) const {
  return m_pPrevious && std::ranges::all_of(m_pPrevious->legs, &LimbPose::present) &&
         std::ranges::all_of(candidate.legOrigins, &LimbOrigin::fromTracker);
}

// Whether the last pose's elbows stand less in their order around this torso than around their own.
bool PoseCandidateChecks::TurnsAgainstElbows(const PoseCandidate& candidate) const {
  // IsTorsoConfirmed must come before the uses of m_pPrevious, because it is false when that is
  // null. The same previous elbows are measured around both torsos, so a difference comes from the
  // torso alone.
  return candidate.pose.hasTorso && IsTorsoConfirmed(candidate) &&
         std::ranges::all_of(m_pPrevious->arms, &LimbPose::present) &&
         ElbowOrder(candidate.pose.torsoFP, m_pPrevious->arms) < ElbowOrder(m_pPrevious->torsoFP, m_pPrevious->arms);
}

bool PoseCandidateChecks::DoOverlap(const PerSide<LimbPose>& limbs, float thresholdMm) const {
  // Limbs with an unseen joint do not overlap, so a missing hand or foot cannot reject a candidate
  // here.
  return AreBothSeen(limbs) &&
         DoLowerLimbsOverlap(m_converter, limbs[LeftSide], limbs[RightSide], Truncate(thresholdMm));
}

bool PoseCandidateChecks::AreFeetTogether(const SkeletonPose& pose) const {
  return AreBothSeen(pose.legs) && SquaredDistance3(pose.legs[LeftSide].endFP, pose.legs[RightSide].endFP) <
                                       Truncate(m_settings.SameFootDistanceSquared());
}
