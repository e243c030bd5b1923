#pragma once

#include <optional>
#include <utility>

#include "Research/NewFeatureExtraction/Limbs/ArmHandSearch.h"
#include "Research/NewFeatureExtraction/Limbs/ArmLines.h"
#include "Research/NewFeatureExtraction/Limbs/ArmReseeding.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"

// Follows both arms from the last chosen pose into this frame, along the pixels that carry their labels. A side runs
// only once it has been seeded, which TrackerSync does at the end of a frame.
class ArmTracker {
public:
  // The resolution is that of the coarse body labels.
  ArmTracker(const ArmTrackerSettings& settings, int resolution);

  void Update(const TrackerFrame& frame, const SkeletonPose& previous, const MotionModel& motion,
              const BodyLabels& labels);

  int Resolution() const { return m_nResolution; }
  const TrackedArms& Arms() const { return m_arms; }

  // Forgets both arms: they are lost until they are seeded.
  void Reset();
  // Lets both sides run without seeding, as bent arms of this body: for a pose of the learned search.
  void StartSides(const BodyParameters& body);

  // These bring the sides in line with the chosen pose, at the end of a frame.
  void SwapSides() { std::swap(m_arms[LeftSide], m_arms[RightSide]); }
  void ResetSide(int side) { m_arms[side].MarkLost(); }
  void ReseedSideFromPose(const TrackerFrame& frame, const SkeletonPose& chosen, int side) {
    m_reseeding.ReseedSideFromPose(frame.levels[m_nResolution], frame.body, chosen, side, m_arms[side]);
  }
  void RefreshSideFromPose(const TrackerFrame& frame, const ImplicitSurface& torsoSurface, const MotionModel& motion,
                           const SkeletonPose& chosen, int side) {
    m_reseeding.RefreshSideFromPose(frame.body, torsoSurface, motion, chosen, side, m_arms[side]);
  }

private:
  void TrackSide(const ArmInput& input, TrackedArm& arm);
  void TrackWithoutHand(const ArmInput& input, const std::optional<ArmLine>& forearm, TrackedArm& arm) const;

  ArmTrackerSettings m_settings;
  int32_t m_nFacingSensorCosineQ15;
  float m_fElbowTrackingCosine;
  int m_nResolution;
  ArmReseeding m_reseeding;

  TrackedArms m_arms;

  PerSide<ArmPoints> m_points;
  ArmHandSearch m_handSearch;
};
