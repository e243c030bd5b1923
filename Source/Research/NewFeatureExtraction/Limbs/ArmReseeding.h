#pragma once

#include "Research/NewFeatureExtraction/Model/ImplicitSurface.h"
#include "Research/NewFeatureExtraction/Model/MotionModel.h"
#include "Research/NewFeatureExtraction/Model/TrackedArm.h"
#include "Research/NewFeatureExtraction/Settings/ArmTrackerSettings.h"
#include "SensorUtilities/Frames/MultiResContainer.h"

// Brings a side of the arm tracker in line with the arm of the pose that was chosen.
class ArmReseeding {
public:
  explicit ArmReseeding(const ArmTrackerSettings& settings);

  // Takes over an arm that was detected anew: nothing of the side's past is kept.
  void ReseedSideFromPose(const MultiResLevel& level, const BodyParameters& body, const SkeletonPose& pose, int side,
                          TrackedArm& arm) const;
  // Goes on with the tracker's own arm, whose flags change with hysteresis.
  void RefreshSideFromPose(const BodyParameters& body, const ImplicitSurface& torsoSurface, const MotionModel& motion,
                           const SkeletonPose& pose, int side, TrackedArm& arm) const;

private:
  LimbBend BendOf(const LimbPose& arm) const;
  bool UpdateFacingSensorFlag(bool wasFacing, const LimbPose& arm) const;
  bool UpdateElbowConstraint(const ImplicitSurface& torsoSurface, const MotionModel& motion, const SkeletonPose& pose,
                             int side, const TrackedArm& arm) const;

  int32_t m_nExtendedCosineQ15;
  int32_t m_nFlexedCosineQ15;
  AngleThreshold m_facingSensor;
  float m_fConstraintStartMm;  // from the torso
  float m_fConstraintEndMm;
};
