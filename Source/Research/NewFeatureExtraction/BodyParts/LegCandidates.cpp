/*
 * Collects, for each side, the legs that could complete a partial pose. Update empties both lists
 * and fills them in stages, from the trackers to the missing leg, and the later stages depend on
 * what the earlier ones left: the flags of the tracked legs decide what the other hip and the
 * outline detector may add, and the number of tracker legs bounds the search for duplicates. Legs
 * from the trackers and from found feet are held against the same test of thigh length, crossing
 * and hip angles.
 */
#include "Research/NewFeatureExtraction/BodyParts/LegCandidates.h"

#include <algorithm>
#include <cmath>

#include "Research/NewFeatureExtraction/BodyParts/LimbAngles.h"
#include "Research/NewFeatureExtraction/BodyParts/LimbGeometry.h"
#include "SensorUtilities/Geometry/Angles.h"

namespace {

constexpr int UsualLegCount = 100;
constexpr float MinFootToHeadMm = 500;
constexpr float SureSideConfidence = 0.5f;
constexpr float MaxFrontalDeg = 45;

// A knee is on the wrong side beyond these shares of the way from the left hip to the right one.
constexpr float LeftKneeCrossesAt = 0.6f, RightKneeCrossesAt = 0.4f;

// Brings a leg of the previous frame to the present torso. The motion is that of the torso between
// the two frames, so a point carried by it keeps its place relative to the body.
FootCandidate TrackedLegToFootCandidate(const TrackedLeg& leg, const Frame3D& torso, float maxHipOffsetMm) {
  const Frame3D motion = TransformFrameToLocal(torso, leg.previous.torsoFrame);
  FootCandidate foot = leg.ToFootCandidate();
  if (leg.state == LimbState::Tracked) {
    // The tracked hip may stray from the carried hip corner only by the given distance. With a
    // limit of 50 mm, an offset of 200 mm is scaled by 0.25 and keeps its direction. The division
    // is reached only by an offset longer than the limit.
    const XnPoint3D carriedHip = motion.ToWorld(leg.previousHipCorner);
    const XnVector3D offset = foot.m_rootPoint - carriedHip;
    if (SquaredLength(offset) > maxHipOffsetMm * maxHipOffsetMm)
      foot.m_rootPoint = carriedHip + offset * (maxHipOffsetMm / Length(offset));
  } else {
    // A leg that is not being tracked now has no fresh position, so foot and knee are the previous
    // ones, carried along. Without a root point the leg starts at the hip of the pose.
    foot.m_position = motion.ToWorld(leg.previous.end);
    foot.m_basePoint = motion.ToWorld(leg.previous.middle);
    foot.m_bHasRootPoint = false;
  }
  return foot;
}

LimbCandidateInfo FootCandidateToLegCandidate(const SkeletonPose& pose, const BodyParameters& body,
                                              const FootCandidate& foot, int side, bool fromTracker) {
  return MakeLimbCandidate(foot.m_bHasRootPoint ? foot.m_rootPoint : pose.legs[side].root, foot, body.lowerLegLength,
                           fromTracker);
}

// Measures how far the knee lies from the left hip corner towards the right one. For hips 200 mm
// wide a left knee is crossed beyond 120 mm and a right knee below 80 mm, so a knee between the
// two fits either side.
bool IsKneeCrossed(const SkeletonPose& pose, float hipWidth, const XnPoint3D& knee, int side) {
  const auto& [left, right] = pose.hipCorners;
  const float across = Dot(knee - left, Normalize3(right - left));
  return side == LeftSide ? across > LeftKneeCrossesAt * hipWidth : across < RightKneeCrossesAt * hipWidth;
}

// Axis 2 points out of the back, so for somebody who faces the camera it is near (0, 0, 1). It has
// to stay at least 45 degrees off the vertical and, seen from above, within 45 degrees of the
// viewing direction.
bool FacesCamera(const Frame3D& torso) {
  const XnVector3D back = torso.Axis(2);
  return std::abs(back.Y) <= std::cos(ToRadians(MaxFrontalDeg)) &&
         std::abs(ToDegrees(std::atan2(back.X, back.Z))) <= MaxFrontalDeg;
}

}  // namespace

LegCandidates::LegCandidates(const CandidateSettings& settings, const LegTrackerSettings& legTracker,
                             const LegDetector2Settings& legDetector2, const LegDetector3Settings& legDetector3)
    : m_settings(settings),
      m_fMaxHipOffsetMm(legTracker.maxHipOffsetRW),
      m_bOutlineLegsOnlyIfNotTracked(legDetector3.addDetectedLegOnlyIfNotTracked),
      m_footPointDetector(legDetector2, settings) {
  for (LegCandidateInfoArray& legs : m_legs)
    legs.reserve(UsualLegCount);
}

const PerSide<LegCandidateInfoArray>& LegCandidates::Update(const TrackerFrame& frame, const PartialPose& partial,
                                                            std::span<const FootCandidate> feet,
                                                            const TrackedLegs& tracked, bool hasPreviousPose,
                                                            const Contours& contours,
                                                            const JointLimitTable& hipLimits) {
  const SkeletonPose& pose = partial.pose;
  const Torso torso{pose, partial.IsTorsoTrusted(), frame.body, hipLimits};
  for (LegCandidateInfoArray& legs : m_legs)
    legs.clear();
  // Has to be reset even when the tracked legs are turned off, or the flags of the last frame
  // would still steer the stages below.
  m_hasTrackedLeg = {};

  if (m_settings.useTrackedCandidates && m_settings.useTrackedFootCandidates) AddTrackedLegs(torso, tracked);
  if (m_settings.useOtherSideTrackedFootCandidates) AddOtherSideLegs(torso, tracked);
  // Taken before any foot is added, so that feet are compared with legs of the trackers and not
  // with each other.
  const PerSide<size_t> trackedCounts{m_legs[LeftSide].size(), m_legs[RightSide].size()};
  for (const FootCandidate& foot : feet)
    AddLegsToFoot(torso, foot, trackedCounts);
  if (m_settings.addLegDetector2Candidates)
    m_footPointDetector.Detect(frame, pose, !hasPreviousPose && FacesCamera(pose.torso), m_legs);
  if (m_settings.addLegDetector3Candidates) AddOutlineLegs(m_outlineDetector.Detect(frame, pose, contours, hipLimits));
  if (m_settings.allowMissingLegs) AddMissingLegs(pose.torso);
  return m_legs;
}

void LegCandidates::AddTrackedLegs(const Torso& torso, const TrackedLegs& tracked) {
  for (const int side : BothSides) {
    if (!tracked[side].IsOffered()) continue;
    FootCandidate foot = TrackedLegToFootCandidate(tracked[side], torso.pose.torso, m_fMaxHipOffsetMm);
    // The tracked hip was fitted to a torso that cannot be relied on here, so the hip of the pose
    // takes its place.
    if (!torso.trusted) foot.m_bHasRootPoint = false;
    const LimbCandidateInfo leg = FootCandidateToLegCandidate(torso.pose, torso.body, foot, side, true);
    // A leg that fails is not listed and leaves its flag false, so it is not offered to the other
    // hip either.
    m_hasTrackedLeg[side] = IsPossible(torso, leg, side);
    if (m_hasTrackedLeg[side]) m_legs[side].push_back({leg});
  }
}

// One that is not valid is listed too: it keeps the detectors from offering the same leg again.
void LegCandidates::AddOtherSideLegs(const Torso& torso, const TrackedLegs& tracked) {
  for (const int side : BothSides) {
    const TrackedLeg& other = tracked[OtherSide(side)];
    if (!m_hasTrackedLeg[OtherSide(side)] || other.state != LimbState::Tracked) continue;
    // The foot and knee are the other leg's, but the hip is this side's. The leg does not count as
    // tracked, so it gets no tolerance at the joint.
    LimbCandidateInfo leg =
        MakeLimbCandidate(torso.pose.legs[side].root, other.ToFootCandidate(), torso.body.lowerLegLength, false);
    // Must be set before IsPossible, which lets a leg of this source be crossed.
    leg.source = CandidateSource::OtherSideTracker;
    // A side confidence of 0.6 rules the leg out, one of exactly 0.5 does not. Under a torso that
    // is not trusted the confidence has no weight.
    leg.valid = !(torso.trusted && other.sideConfidence > SureSideConfidence) && IsPossible(torso, leg, side);
    m_legs[side].push_back({leg});
  }
}

// The lists begin with this many legs of the trackers.
void LegCandidates::AddLegsToFoot(const Torso& torso, const FootCandidate& foot, const PerSide<size_t>& trackedCounts) {
  if (SquaredDistance3(foot.m_position, torso.pose.head) < MinFootToHeadMm * MinFootToHeadMm) return;
  for (const int side : BothSides) {
    const LimbCandidateInfo leg = FootCandidateToLegCandidate(torso.pose, torso.body, foot, side, false);
    const auto isSame = [&](const LegCandidateInfo& tracked) {
      return IsSameLegCandidate(tracked.end, tracked.middle, leg.end, leg.middle, m_settings.SameFootDistanceSquared());
    };
    // Legs that were listed as not valid count here too.
    if (!m_settings.allowSimilarCandidatesToTrackedOnes &&
        std::ranges::any_of(std::span(m_legs[side]).first(trackedCounts[side]), isSame))
      continue;
    if (IsPossible(torso, leg, side)) m_legs[side].push_back({leg});
  }
}

// These legs are not put through IsPossible; the detector was given the hip limits itself.
void LegCandidates::AddOutlineLegs(const PerSide<std::optional<LimbCandidateInfo>>& found) {
  for (const int side : BothSides)
    if (found[side] && !(m_bOutlineLegsOnlyIfNotTracked && m_hasTrackedLeg[side]))
      m_legs[side].push_back({*found[side]});
}

void LegCandidates::AddMissingLegs(const Frame3D& torso) {
  // With the back turned towards positive X the right side is nearer to the camera, so the left
  // leg is the one that may be hidden. At exactly 0 the right side counts as far.
  const int farSide = torso.Axis(2).X > 0 ? LeftSide : RightSide;
  for (const int side : BothSides)
    if (!m_settings.partialModelLegHeuristic || side == farSide) m_legs[side].push_back({{.missing = true}});
}

bool LegCandidates::IsPossible(const Torso& torso, const LimbCandidateInfo& leg, int side) const {
  const LengthRange allowed = AllowedUpperLength(torso.body.upperLegLength, leg.fromTracker);
  const float length = Distance3(leg.root, leg.middle);
  if (length < allowed.min || length > allowed.max) return false;

  // Legs may become crossed while they are followed, but are not found that way.
  const bool isCrossed = IsKneeCrossed(torso.pose, torso.body.hipWidth, leg.middle, side);
  const bool mayCross = leg.fromTracker || leg.source == CandidateSource::OtherSideTracker;
  // With forced crossing even a tracked leg has to be crossed. Otherwise only the legs that may
  // not cross are refused for it.
  if (m_settings.forceCrossedLegs ? !isCrossed : isCrossed && !mayCross) return false;

  if (!m_settings.useHipJointLimits) return true;
  const auto angles = ComputeLegAnglesOfJoints(torso.pose.torso, leg.root, leg.middle, leg.end, side, leg.fromTracker);
  return torso.hipLimits.IsAllowed(angles, leg.fromTracker);
}
