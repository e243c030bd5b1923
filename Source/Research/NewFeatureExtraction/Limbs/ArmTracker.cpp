#include "Research/NewFeatureExtraction/Limbs/ArmTracker.h"

#include "Research/NewFeatureExtraction/Limbs/ArmVisibility.h"
#include "Research/NewFeatureExtraction/Limbs/ElbowSearch.h"
#include "Research/NewFeatureExtraction/Limbs/ElbowVoting.h"

namespace {

constexpr XnPoint3D NotFound{0, 0, 0};
constexpr float MaxForearmRecession = 0.5f;  // z of its direction, 60 degrees off the view, for keeping a constraint

std::optional<XnPoint3D> FindElbowOfHand(const ArmSearch& search, const std::optional<ArmLine>& forearm,
                                         const XnPoint3D& hand) {
  std::optional<XnPoint3D> elbow = SearchElbowByVoting(search, forearm, hand);
  if (!elbow && forearm) elbow = ElbowFromHand(search, hand);
  return elbow ? elbow : UnmovedElbow(search);
}

std::optional<XnPoint3D> EstimateElbow(const ArmSearch& search, const std::optional<ArmLine>& forearm) {
  if (forearm)
    if (const std::optional<XnPoint3D> elbow = EstimateElbowByBend(search, *forearm)) return elbow;
  if (FitUpperArmLine(search)) return ElbowFromUpperArmLine(search);
  return forearm ? ElbowFromForearmLine(search, *forearm) : std::nullopt;
}

void UpdateSideState(const ArmSearch& search, TrackedArm& arm) {
  if (arm.root.Z == 0 || arm.middle.Z == 0 || arm.end.Z == 0) {
    arm.elbowConstraintActive = false;
    arm.state = search.settings.allowLostArms ? LimbState::Held : LimbState::Lost;
    return;
  }

  arm.upperArmVisibility = SegmentVisibility(search.level, search.labels, search.ownLabels, arm.root, arm.middle);
  arm.forearmVisibility = SegmentVisibility(search.level, search.labels, search.ownLabels, arm.middle, arm.end);
  arm.middleVisibility = JointVisibility(search.level, &search.labels, search.ownLabels, ToFixedPoint(arm.middle, 0));
  const bool isInView = arm.upperArmVisibility == LimbVisibility::Full || arm.forearmVisibility == LimbVisibility::Full;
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
    if (previous.arms[side].present) arm.previous = CopyPreviousLimb(previous.torso, previous.arms[side]);

    const ArmSearch search{.settings = m_settings,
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
    TrackSide(search, arm);
    UpdateSideState(search, arm);
  }
}

void ArmTracker::TrackSide(const ArmSearch& search, TrackedArm& arm) {
  const std::optional<XnPoint3D> hand = m_handSearch.TrackHand(search);
  arm.root = arm.previous.root;
  arm.middle = arm.end = NotFound;
  arm.endObserved = true;
  arm.endTracked = hand.has_value();
  arm.middleTracked = false;
  if (arm.state == LimbState::Held && !hand) return;  // only its hand brings an arm back

  const std::optional<ArmLine> forearm = FitForearmLine(search, hand, m_nFacingSensorCosineQ15);
  if (hand && m_settings.useTrackedHand) {
    arm.end = *hand;
    arm.middle = FindElbowOfHand(search, forearm, *hand).value_or(NotFound);
  } else {
    TrackWithoutHand(search, forearm, arm);
  }
}

// The elbow comes first, and the hand lies a forearm's length from it.
void ArmTracker::TrackWithoutHand(const ArmSearch& search, const std::optional<ArmLine>& forearm,
                                  TrackedArm& arm) const {
  std::optional<XnPoint3D> elbow;
  if (m_settings.useTrackedElbow) elbow = TrackElbow(search, m_fElbowTrackingCosine);
  arm.middleTracked = elbow.has_value();
  if (!elbow) elbow = EstimateElbow(search, forearm);
  if (!elbow) return;

  const XnVector3D direction = forearm
                                   ? DirectionThrough(search.points.forearm, *elbow, arm.previous.lowerLine.direction)
                                   : Normalize3(arm.previous.end - *elbow);
  arm.middle = *elbow;
  arm.end = *elbow + direction * arm.lowerLength;
  arm.endObserved = forearm.has_value();
}

void ArmTracker::Reset() {
  for (TrackedArm& arm : m_arms)
    arm.MarkLost();
}

void ArmTracker::StartSides(const BodyParameters& body) {
  for (TrackedArm& arm : m_arms) {
    arm.state = LimbState::Seeded;
    arm.bend = LimbBend::Bent;
    arm.upperLength = body.upperArmLength;
    arm.lowerLength = body.lowerArmLength;
  }
}
