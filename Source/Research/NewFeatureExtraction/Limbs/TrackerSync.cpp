/*
 * Each limb of the chosen pose is handled by where it came from: one that a tracker followed goes
 * on with its record, one found in another way starts anew, and an absent one is reset. Records
 * are swapped between the sides before that, so that a limb followed by the other side's tracker
 * meets its own record. The motion model changes last, because the arms are refreshed against its
 * state of the frame before. Between frames only the facing state is kept here.
 */
#include "Research/NewFeatureExtraction/Limbs/TrackerSync.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/Limbs/ArmTracker.h"
#include "Research/NewFeatureExtraction/Limbs/LegTracker.h"
#include "SensorUtilities/Geometry/Angles.h"

namespace {

constexpr float MaxTiltSine = 0.70710677f;  // a torso that leans further has no yaw to speak of

// The yaws in degrees at which the states change, with a hysteresis of 30.
constexpr float TurnedToFront = 30, FrontToTurned = 60, BackToTurned = 120, TurnedToBack = 150;

FacingState NextFacing(FacingState state, const Frame3D& torso) {
  const XnVector3D back = torso.Axis(2);
  // For a unit axis, Y is the sine of the lean. At 50 degrees it is 0.77, above the bound, and the
  // old state stays.
  if (std::abs(back.Y) > MaxTiltSine) return state;
  const float yaw = ToDegrees(std::atan2(-back.X, back.Z));
  const FacingState turned = yaw < 0 ? FacingState::TurnedNegative : FacingState::TurnedPositive;

  if (state == FacingState::Front) return std::abs(yaw) > FrontToTurned ? turned : state;
  if (state == FacingState::Back) return std::abs(yaw) < BackToTurned ? turned : state;
  // The turn counts towards the state's own side. In TurnedPositive a yaw of -100 gives a turn of
  // -100 and so Front; TurnedNegative can follow in the next frame at the earliest.
  const float turn = state == FacingState::TurnedNegative ? -yaw : yaw;
  return turn < TurnedToFront ? FacingState::Front : turn > TurnedToBack ? FacingState::Back : state;
}

bool IsFromOtherSide(const LimbOrigin& origin) {
  return origin.source == CandidateSource::OtherSideTracker;
}

bool WasTracked(const LimbOrigin& origin) {
  return origin.fromTracker || IsFromOtherSide(origin);
}

void SyncArms(const TrackerFrame& frame, const PoseCandidate& chosen, const TorsoModel& torsoModel,
              const MotionModel& motion, ArmTracker& arms) {
  // The swap has to come before the loop, since RefreshSideFromPose goes on with whatever record
  // the side holds by then.
  if (std::ranges::any_of(chosen.armOrigins, IsFromOtherSide)) arms.SwapSides();
  for (const int side : BothSides) {
    if (!chosen.pose.arms[side].present)
      arms.ResetSide(side);
    else if (WasTracked(chosen.armOrigins[side]))
      arms.RefreshSideFromPose(frame, torsoModel.surface, motion, chosen.pose, side);
    else
      arms.ReseedSideFromPose(frame, chosen.pose, side);
  }
}

void SyncLegs(const TrackerFrame& frame, const MultiResLevel& level, const PoseCandidate& chosen,
              const BodyLabels& labels, LegTracker& legs) {
  if (std::ranges::any_of(chosen.legOrigins, IsFromOtherSide)) legs.SwapSides();
  for (const int side : BothSides) {
    if (chosen.pose.legs[side].present)
      legs.UpdateSideFromPose(level, frame.body, labels, side, chosen.pose, !WasTracked(chosen.legOrigins[side]));
    else
      legs.ResetSide(frame.body, side);
  }
}

// A part that has jumped gives no speed. Histories belong to a side, so a limb that changes sides has jumped too.
void ForgetJumpedParts(const PoseCandidate& chosen, MotionModel& motion) {
  // The new torso is compared with what the motion model still holds of earlier frames, so this
  // must run before AddObservation.
  if (!motion.IsRotationWithinLimit(chosen.pose.torso)) motion.torso.history = {};
  for (const int side : BothSides) {
    if (!chosen.armOrigins[side].fromTracker) motion.arms[side].ClearHistory();
    if (!chosen.legOrigins[side].fromTracker) motion.legs[side].ClearHistory();
  }
  if (chosen.head.m_nPlacement != HeadPlacement::Tracked) motion.head.history = {};
}

}  // namespace

void TrackerSync::Update(const TrackerFrame& frame, const std::optional<PoseCandidate>& chosen,
                         const BodyLabels& labels, const TorsoModel& torsoModel, ArmTracker& arms, LegTracker& legs,
                         MotionModel& motion) {
  // Without a pose the motion model stays untouched and keeps the histories of the last pose.
  if (!chosen) {
    m_nFacing = FacingState::Front;
    arms.Reset();
    for (const int side : BothSides)
      legs.ResetSide(frame.body, side);
    return;
  }

  m_nFacing = NextFacing(m_nFacing, chosen->pose.torso);
  SyncArms(frame, *chosen, torsoModel, motion, arms);
  SyncLegs(frame, frame.levels[arms.Resolution()], *chosen, labels, legs);
  // A history cleared here gets the new observation right afterwards, so the part has a position
  // at once but no speed before the next frame.
  ForgetJumpedParts(*chosen, motion);
  motion.AddObservation(chosen->pose, frame.timestamp);
}
