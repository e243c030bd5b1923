/*
 * Writes the arm of the chosen pose back into the tracker's own record, either from scratch or as
 * a continuation. A refresh compares the chosen joints with those that the tracker found, and
 * reads the visibilities it left, so it has to follow the tracker's update of the same frame. The
 * flags for facing the sensor and for the elbow constraint start and end at different thresholds,
 * which keeps them from flickering.
 */
#include "Research/NewFeatureExtraction/Limbs/ArmReseeding.h"

#include <algorithm>

#include "Research/NewFeatureExtraction/Limbs/ArmInput.h"
#include "Research/NewFeatureExtraction/Limbs/ArmVisibility.h"

namespace {

constexpr float MaxStretch = 1.1f;                  // of the body's lengths
constexpr int MaxRoundingErrorSquared = 2;          // mm2
constexpr float MaxForearmRecession = 0.34202015f;  // z of its direction, 70 degrees off the view, for a new constraint

// The tracked joint is cut to whole millimetres, so a joint that was taken over can differ a
// little. An offset of (1, 1, 0) still counts as the same, (1, 1, 1) or (2, 0, 0) does not.
bool IsSameJoint(const Vector3DFP& chosen, const XnPoint3D& tracked) {
  return SquaredDistance3(chosen, Truncate(tracked)) <= MaxRoundingErrorSquared;
}

// For a measured 250 mm, 200 seen gives 250, 260 gives 260, and 300 is cut to 275.
float StretchedLength(float seen, float measured) {
  return std::min(std::max(seen, measured), MaxStretch * measured);
}

bool IsArmMotionConsistent(const MotionModel& motion, const LimbPose& arm, int side) {
  return IsReachable(motion.arms[side].end, motion.settings.maxHandDeviationSpeed, arm.end) &&
         IsReachable(motion.arms[side].middle, motion.settings.maxElbowDeviationSpeed, arm.middle);
}

}  // namespace

// The constraint starts above the threshold plus the hysteresis and ends below their difference:
// with 100 and 20 mm, say, above 120 and below 80.
ArmReseeding::ArmReseeding(const ArmTrackerSettings& settings)
    : m_nExtendedCosineQ15(settings.ElbowExtended().innerCosineQ15),
      m_nFlexedCosineQ15(settings.ElbowFlexed().outerCosineQ15),
      m_facingSensor(settings.FacingSensor()),
      m_fConstraintStartMm(settings.elbowConstraintTorsoDistanceThreshold +
                           settings.elbowConstraintTorsoDistanceHysteresis),
      m_fConstraintEndMm(settings.elbowConstraintTorsoDistanceThreshold -
                         settings.elbowConstraintTorsoDistanceHysteresis) {}

void ArmReseeding::ReseedSideFromPose(const MultiResLevel& level, const BodyParameters& body, const SkeletonPose& pose,
                                      int side, TrackedArm& arm) const {
  const LimbPose& chosen = pose.arms[side];
  arm.state = LimbState::Seeded;
  arm.elbowConstraintActive = arm.middleFromTracking = arm.endFromTracking = false;
  arm.bend = BendOf(chosen);
  // The arm has no past, so it must pass the stricter threshold.
  arm.forearmFacingSensor = UpdateFacingSensorFlag(false, chosen);
  arm.upperArmVisibility = SegmentVisibilityFP(level, chosen.rootFP, chosen.middleFP);
  arm.forearmVisibility = SegmentVisibilityFP(level, chosen.middleFP, chosen.endFP);
  arm.middleVisibility = JointVisibility(level, nullptr, LimbLabels::Arm(side), chosen.middleFP);
  arm.upperLength = body.upperArmLength;
  arm.lowerLength = body.lowerArmLength;
}

void ArmReseeding::RefreshSideFromPose(const BodyParameters& body, const ImplicitSurface& torsoSurface,
                                       const MotionModel& motion, const SkeletonPose& pose, int side,
                                       TrackedArm& arm) const {
  const LimbPose& chosen = pose.arms[side];
  arm.middleFromTracking = arm.middleTracked && IsSameJoint(chosen.middleFP, arm.middle);
  arm.endFromTracking = arm.endTracked && IsSameJoint(chosen.endFP, arm.end);
  arm.forearmFacingSensor = UpdateFacingSensorFlag(arm.forearmFacingSensor, chosen);
  // The old flag goes in and selects the threshold, so it must not be cleared before this call.
  arm.elbowConstraintActive = UpdateElbowConstraint(torsoSurface, motion, pose, side, arm);
  // Without a tracked hand the tracker lays out the forearm with lowerLength itself, so the
  // lengths stay as they are.
  if (arm.endTracked) {
    arm.upperLength = StretchedLength(Distance3(chosen.middle, chosen.root), body.upperArmLength);
    arm.lowerLength = StretchedLength(Distance3(chosen.end, chosen.middle), body.lowerArmLength);
  }
}

LimbBend ArmReseeding::BendOf(const LimbPose& arm) const {
  // Two Q15 vectors give a Q30 product, shifted back to Q15. A straight arm comes to about 32768,
  // a right angle to 0.
  const int cosineQ15 =
      RoundShift(Dot(UnitVector(arm.middleFP - arm.rootFP, 15), UnitVector(arm.endFP - arm.middleFP, 15)), 15);
  if (cosineQ15 > m_nExtendedCosineQ15) return LimbBend::Extended;
  return cosineQ15 < m_nFlexedCosineQ15 ? LimbBend::Flexed : LimbBend::Bent;
}

bool ArmReseeding::UpdateFacingSensorFlag(bool wasFacing, const LimbPose& arm) const {
  // The camera is at the origin, so the negated elbow points to it. Here Q14 times Q15 is shifted
  // by 14 to give Q15.
  const int cosineQ15 = RoundShift(Dot(UnitVector(arm.endFP - arm.middleFP, 14), UnitVector(-arm.middleFP, 15)), 14);
  return wasFacing ? cosineQ15 >= m_facingSensor.outerCosineQ15 : cosineQ15 > m_facingSensor.innerCosineQ15;
}

bool ArmReseeding::UpdateElbowConstraint(const ImplicitSurface& torsoSurface, const MotionModel& motion,
                                         const SkeletonPose& pose, int side, const TrackedArm& arm) const {
  const LimbPose& chosen = pose.arms[side];
  // A jump ends even a constraint that is already active.
  if (!IsArmMotionConsistent(motion, chosen, side)) return false;

  const auto fromTorso = [&](const Vector3DFP& joint) {
    return static_cast<float>(torsoSurface.IntegerDistance(pose.torsoFP.ToLocal(joint)));
  };
  // The nearer of hand and elbow decides.
  const float clearance = std::min(fromTorso(chosen.endFP), fromTorso(chosen.middleFP));
  if (arm.elbowConstraintActive) return clearance >= m_fConstraintEndMm;
  // The direction and the visibilities are the tracker's, not those of the chosen pose. A forearm
  // that points towards the camera has a negative Z and passes.
  return clearance > m_fConstraintStartMm && Normalize3(arm.end - arm.middle).Z < MaxForearmRecession &&
         arm.upperArmVisibility == LimbVisibility::Full && arm.forearmVisibility == LimbVisibility::Full;
}
