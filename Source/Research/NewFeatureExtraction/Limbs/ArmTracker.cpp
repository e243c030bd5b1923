/*
 * Looks for the elbow and hand of each arm that is not lost. The labelled pixels are collected
 * once for both sides; then each side goes from its hand to the elbow or, if the hand is not
 * tracked or not to be used, from the elbow to the hand. A joint left at NotFound signals failure,
 * which ends as a held or a lost arm. The searches see the arm by reference while it is being
 * rewritten, so the order of the writes matters.
 */
#include "Research/NewFeatureExtraction/Limbs/ArmTracker.h"

#include "Research/NewFeatureExtraction/Limbs/ArmVisibility.h"
#include "Research/NewFeatureExtraction/Limbs/ElbowSearch.h"
#include "Research/NewFeatureExtraction/Limbs/ElbowVoting.h"

namespace {

constexpr XnPoint3D NotFound{0, 0, 0};
constexpr float MaxForearmRecession = 0.5f;  // z of its direction, 60 degrees off the view, for keeping a constraint

std::optional<XnPoint3D> FindElbowOfHand(const ArmInput& input, const std::optional<ArmLine>& forearm,
                                         const XnPoint3D& hand) {
  // Each step runs only if the one before gave nothing. The second also needs a forearm line to
  // exist, though it is not handed the line.
  std::optional<XnPoint3D> elbow = SearchElbowByVoting(input, forearm, hand);
  if (!elbow && forearm) elbow = ElbowFromHand(input, hand);
  return elbow ? elbow : UnmovedElbow(input);
}

std::optional<XnPoint3D> EstimateElbow(const ArmInput& input, const std::optional<ArmLine>& forearm) {
  if (forearm)
    if (const std::optional<XnPoint3D> elbow = EstimateElbowByBend(input, *forearm)) return elbow;
  // The fit only tests that the upper arm has a line. Whatever the call then gives is final, and
  // the forearm's line is not tried.
  if (FitUpperArmLine(input)) return ElbowFromUpperArmLine(input);
  return forearm ? ElbowFromForearmLine(input, *forearm) : std::nullopt;
}

void UpdateSideState(const ArmInput& input, TrackedArm& arm) {
  // NotFound has a depth of 0, which no point in front of the camera has. A held arm is searched
  // again in the next frame, whereas Update skips a lost one until it is seeded or started.
  if (arm.root.Z == 0 || arm.middle.Z == 0 || arm.end.Z == 0) {
    arm.elbowConstraintActive = false;
    arm.state = input.settings.allowLostArms ? LimbState::Held : LimbState::Lost;
    return;
  }

  arm.upperArmVisibility = SegmentVisibility(input.level, input.labels, input.ownLabels, arm.root, arm.middle);
  arm.forearmVisibility = SegmentVisibility(input.level, input.labels, input.ownLabels, arm.middle, arm.end);
  arm.middleVisibility = JointVisibility(input.level, &input.labels, input.ownLabels, ToFixedPoint(arm.middle, 0));
  const bool isInView = arm.upperArmVisibility == LimbVisibility::Full || arm.forearmVisibility == LimbVisibility::Full;
  // Keeping a constraint asks less than starting one in ArmReseeding: one part in full view
  // instead of both, and a Z of up to 0.5 instead of 0.342.
  if (!isInView || Normalize3(arm.end - arm.middle).Z > MaxForearmRecession) arm.elbowConstraintActive = false;
  arm.state = LimbState::Tracked;
}

}  // namespace

ArmTracker::ArmTracker(const ArmTrackerSettings& settings, int resolution)
    : m_settings(settings),
      m_nFacingSensorCosineQ15(settings.FacingSensor().innerCosineQ15),
      m_fElbowTrackingCosine(settings.ElbowTrackingCosine()),
      m_nResolution(resolution),
      m_reseeding(settings) {}

void ArmTracker::Update(const TrackerFrame& frame, const SkeletonPose& previous, const MotionModel& motion,
                        const BodyLabels& labels) {
  const MultiResLevel& level = frame.levels[m_nResolution];
  CollectArmPoints(level, labels.coarse, frame.user.id, m_points);

  for (const int side : BothSides) {
    TrackedArm& arm = m_arms[side];
    if (arm.state == LimbState::Lost) continue;
    // If the pose lacks this arm, the copy from an earlier frame stays in use.
    if (previous.arms[side].present) arm.previous = CopyPreviousLimb(previous.torso, previous.arms[side]);

    const ArmInput input{.settings = m_settings,
                         .body = frame.body,
                         .level = level,
                         .silhouetteLevel = frame.levels[frame.levels.distanceTransformRes],
                         .labels = labels.coarse,
                         .userId = frame.user.id,
                         .ownLabels = LimbLabels::Arm(side),
                         .points = m_points[side],
                         .motion = motion.arms[side],
                         .maxElbowDeviationSpeed = motion.settings.maxElbowDeviationSpeed,
                         .arm = arm};
    // TrackSide needs the state of the frame before, so the new state is set after it.
    TrackSide(input, arm);
    UpdateSideState(input, arm);
  }
}

void ArmTracker::TrackSide(const ArmInput& input, TrackedArm& arm) {
  // This has to precede the resets below: input.arm is this same arm, and its old joints would be
  // gone.
  const std::optional<XnPoint3D> hand = m_handSearch.TrackHand(input);
  arm.root = arm.previous.root;
  arm.middle = arm.end = NotFound;
  arm.endObserved = true;
  arm.endTracked = hand.has_value();
  arm.middleTracked = false;
  // Elbow and hand stay NotFound here, so UpdateSideState does not call the arm tracked.
  if (arm.state == LimbState::Held && !hand) return;  // only its hand brings an arm back

  // The hand checks the forearm's line even when the settings keep it from being used as the arm's
  // end.
  const std::optional<ArmLine> forearm = FitForearmLine(input, hand, m_nFacingSensorCosineQ15);
  if (hand && m_settings.useTrackedHand) {
    arm.end = *hand;
    arm.middle = FindElbowOfHand(input, forearm, *hand).value_or(NotFound);
  } else {
    TrackWithoutHand(input, forearm, arm);
  }
}

// The elbow comes first, and the hand lies a forearm's length from it.
void ArmTracker::TrackWithoutHand(const ArmInput& input, const std::optional<ArmLine>& forearm, TrackedArm& arm) const {
  std::optional<XnPoint3D> elbow;
  if (m_settings.useTrackedElbow) elbow = TrackElbow(input, m_fElbowTrackingCosine);
  arm.middleTracked = elbow.has_value();
  // An estimated elbow serves as well as a tracked one from here on, but middleTracked stays
  // false.
  if (!elbow) elbow = EstimateElbow(input, forearm);
  if (!elbow) return;

  // With a line, the forearm's points give the direction. Without one the arm points to where the
  // hand last was, and endObserved becomes false.
  const XnVector3D direction = forearm
                                   ? DirectionThrough(input.points.forearm, *elbow, arm.previous.lowerLine.direction)
                                   : Normalize3(arm.previous.end - *elbow);
  arm.middle = *elbow;
  arm.end = *elbow + direction * arm.lowerLength;
  arm.endObserved = forearm.has_value();
}

void ArmTracker::Reset() {
  for (TrackedArm& arm : m_arms)
    arm.MarkLost();
}

// The joints are not set here; Update copies them from the previous pose before it tracks.
void ArmTracker::StartSides(const BodyParameters& body) {
  for (TrackedArm& arm : m_arms) {
    arm.state = LimbState::Seeded;
    arm.bend = LimbBend::Bent;
    arm.upperLength = body.upperArmLength;
    arm.lowerLength = body.lowerArmLength;
  }
}
