/*
 * Builds the lists of arms that the two shoulders of a partial pose could have. Update empties the
 * lists, offers the followed arms, then the detected hands to both shoulders, and at last an arm
 * marked missing. Followed and detected arms go through AddIfPossible, which tests the upper arm's
 * length and the shoulder's angles. The order matters: IsTrackedForearm compares detected hands
 * with the front of a list, where AddTrackedArms has put the followed arm.
 */
#include "Research/NewFeatureExtraction/BodyParts/ArmCandidates.h"

#include "Research/NewFeatureExtraction/BodyParts/LimbAngles.h"
#include "Research/NewFeatureExtraction/BodyParts/LimbGeometry.h"

namespace {

constexpr int UsualArmCount = 100;
constexpr int MinForearmToHeadMm = 150;  // a head often passes the hand test

LimbEndCandidate TrackedArmToHandCandidate(const TrackedArm& arm, const Frame3DFP& torso) {
  LimbEndCandidate hand;
  hand.m_nSource = CandidateSource::Tracker;
  hand.m_fConfidence = arm.Confidence();
  hand.m_bEndObserved = arm.endObserved;
  hand.m_bHasBasePoint = true;
  if (arm.state == LimbState::Tracked) {
    hand.m_position = arm.end;
    hand.m_basePoint = arm.middle;
  } else {
    // An arm that isn't followed in this frame goes along with the torso. If that went from (-100,
    // 0, 2000) to (0, 0, 2500) without turning, an end at (375, 550, 2000) comes to (475, 550,
    // 2500).
    const Frame3DFP motion = ComposeFramesFixedPoint(torso, arm.previous.torsoFrameFP);
    hand.m_position = ToFloat(motion.ToWorld(Truncate(arm.previous.end)));
    hand.m_basePoint = ToFloat(motion.ToWorld(Truncate(arm.previous.middle)));
  }
  return hand;
}

Vector3DFP ElbowInWholeMm(const HandCandidate& hand, float forearmLength) {
  constexpr int DirectionBits = 12;
  if (hand.m_bHasBasePoint) return Truncate(hand.m_basePoint);
  const Vector3DFP directionQ12 = ToFixedPoint(hand.m_direction, DirectionBits);
  // The direction points from elbow to hand, so the length is taken off: a palm at (475, 550,
  // 2500), direction (0, 1, 0) and 300 mm give the elbow (475, 250, 2500).
  return Truncate(hand.m_position) + ScaleAndShift(directionQ12, -Truncate(forearmLength), DirectionBits);
}

}  // namespace

ArmCandidates::ArmCandidates(const CandidateSettings& settings) : m_settings(settings) {
  for (ArmCandidateInfoArray& arms : m_arms)
    arms.reserve(UsualArmCount);
}

const PerSide<ArmCandidateInfoArray>& ArmCandidates::Update(const PartialPose& partial, const BodyParameters& body,
                                                            std::span<const HandCandidate> hands,
                                                            const TrackedArms& tracked,
                                                            const JointLimitTable& shoulderLimits) {
  const Torso torso{partial.pose, body, shoulderLimits};
  for (ArmCandidateInfoArray& arms : m_arms)
    arms.clear();
  // Without this, IsTrackedForearm would read the front of a list that is empty or begins with
  // some other arm.
  m_hasTrackedArm = {};

  if (m_settings.useTrackedCandidates && m_settings.useTrackedHandCandidates)
    AddTrackedArms(torso, tracked, partial.IsMirrored());
  for (const HandCandidate& hand : hands)
    if (hand.m_fScore != 0) AddArmsToHand(torso, hand);
  // Added without any test, so that a shoulder no hand fits still has an entry. With the setting
  // off, a list may stay empty.
  if (m_settings.allowMissingArms)
    for (ArmCandidateInfoArray& arms : m_arms)
      arms.push_back({{.missing = true}});
  return m_arms;
}

void ArmCandidates::AddTrackedArms(const Torso& torso, const TrackedArms& tracked, bool mirrored) {
  for (const int side : BothSides) {
    const TrackedArm& arm = tracked[mirrored ? OtherSide(side) : side];
    if (!arm.IsOffered()) continue;
    LimbEndCandidate hand = TrackedArmToHandCandidate(arm, torso.pose.torsoFP);
    if (mirrored) hand.m_nSource = CandidateSource::OtherSideTracker;
    // An arm taken from the other side gets the limits of a detected one, yet still counts as
    // tracked when hands are compared with it.
    m_hasTrackedArm[side] = AddIfPossible(torso, hand, side, !mirrored);
  }
}

void ArmCandidates::AddArmsToHand(const Torso& torso, const HandCandidate& hand) {
  const Vector3DFP elbow = ElbowInWholeMm(hand, torso.body.lowerArmLength), palm = Truncate(hand.m_position);
  // Squares are compared: a forearm whose nearest point is 100 mm beside and 100 mm before the
  // head gives 20000, less than 22500, and is dropped.
  if (PointToSegmentDistanceSqFP(elbow, palm, torso.pose.headFP) < MinForearmToHeadMm * MinForearmToHeadMm) return;

  for (const int side : BothSides) {
    if (!m_settings.allowSimilarCandidatesToTrackedOnes && IsTrackedForearm(side, elbow, palm)) continue;
    // Palm and elbow change places in this call, to notice a forearm that the other side follows
    // from the wrong end. The last entry is the arm just appended.
    if (AddIfPossible(torso, hand, side, false))
      m_arms[side].back().swappedWithOtherTracked = IsTrackedForearm(OtherSide(side), palm, elbow);
  }
}

bool ArmCandidates::AddIfPossible(const Torso& torso, const LimbEndCandidate& hand, int side, bool fromTracker) {
  const LimbCandidateInfo arm =
      MakeLimbCandidate(torso.pose.arms[side].root, hand, torso.body.lowerArmLength, fromTracker);
  const Vector3DFP shoulder = Truncate(arm.root), elbow = Truncate(arm.middle);

  const LengthRange allowed = AllowedUpperLength(torso.body.upperArmLength, fromTracker);
  const int64_t squaredLength = SquaredDistance3(shoulder, elbow);
  if (squaredLength < Truncate(allowed.min * allowed.min) || squaredLength > Truncate(allowed.max * allowed.max))
    return false;

  if (m_settings.useShoulderJointLimits) {
    const auto angles = ComputeArmAnglesFixedPoint(torso.pose.torsoFP, shoulder, elbow, Truncate(arm.end), side);
    if (!torso.shoulderLimits.IsAllowedFixedPoint(angles, fromTracker)) return false;
  }
  m_arms[side].push_back({arm});
  return true;
}

// Both ends must be close, since two forearms can meet at the hand and still come from different
// elbows.
bool ArmCandidates::IsTrackedForearm(int side, const Vector3DFP& elbow, const Vector3DFP& hand) const {
  if (!m_hasTrackedArm[side]) return false;
  const ArmCandidateInfo& tracked = m_arms[side].front();
  const int32_t sameSquared = Truncate(m_settings.SameHandDistanceSquared());
  return SquaredDistance3(Truncate(tracked.end), hand) < sameSquared &&
         SquaredDistance3(Truncate(tracked.middle), elbow) < sameSquared;
}
