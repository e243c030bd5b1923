#pragma once

#include "Research/NewFeatureExtraction/Limbs/FootAndKneeTracker.h"
#include "Research/NewFeatureExtraction/Limbs/LegFitting.h"
#include "Research/NewFeatureExtraction/Limbs/LegOutline.h"
#include "Research/NewFeatureExtraction/Limbs/LegReseeding.h"
#include "Research/NewFeatureExtraction/Model/BodyLabels.h"
#include "Research/NewFeatureExtraction/Model/MotionModel.h"
#include "Research/NewFeatureExtraction/Model/TorsoModel.h"
#include "Research/NewFeatureExtraction/Model/TrackedLeg.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "Research/NewFeatureExtraction/Settings/LegTrackerSettings.h"

// Follows both legs from the pose of the frame before into this frame.
class LegTracker {
public:
  // The resolution is "legTrackerRes".
  LegTracker(const LegTrackerSettings& settings, int resolution);

  void Update(const TrackerFrame& frame, const SkeletonPose& previous, const MotionModel& motion,
              const BodyLabels& labels, const TorsoModel& torsoModel);

  const TrackedLegs& Legs() const { return m_legs; }
  TrackedLegs& Legs() { return m_legs; }  // whose side confidences are set from outside
  // What the last Update has found of a leg.
  const LegEvidence& Evidence(int side) const { return m_evidence[side]; }

  // Forgets both legs: they are lost until they are seeded.
  void Reset();
  // Lets both sides run without seeding, as bent legs of this body: for a pose of the learned search.
  void StartSides(const BodyParameters& body);

  // These bring the sides in line with the chosen pose, at the end of a frame. The level is that of the coarse labels.
  void SwapSides();
  void ResetSide(const BodyParameters& body, int side);
  void UpdateSideFromPose(const MultiResLevel& level, const BodyParameters& body, const BodyLabels& labels, int side,
                          const SkeletonPose& pose, bool reseed);

private:
  const BodyLabelMap& ChooseLabels(const BodyLabels& labels);
  void PrepareSide(const LegInput& input, const SkeletonPose& previous, int side);
  Rect2D SampleLegPixels(const TrackerFrame& frame, const BodyLabelMap& labels);
  void TrackFootAndKnee(const LegInput& input, const SkeletonPose& previous, const LimbMotion& motion,
                        const TorsoModel& torsoModel, int side);
  LimbState NextState(const TrackedLeg& leg) const;

  LegTrackerSettings m_settings;
  int m_nResolution;
  float m_fKneeTrackingCosine;

  TrackedLegs m_legs;
  PerSide<LegOutline> m_outlines;

  PerSide<LegEvidence> m_evidence;
  FootAndKneeTracker m_footAndKnee;
  LegFitting m_fitting;
  LegReseeding m_reseeding;
};
