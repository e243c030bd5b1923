#pragma once

#include "Research/NewFeatureExtraction/Model/BodyLabels.h"
#include "Research/NewFeatureExtraction/Model/MotionModel.h"
#include "Research/NewFeatureExtraction/Model/TorsoModel.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "Research/NewFeatureExtraction/Settings/BodySegmentationSettings.h"

// Gives each of a user's pixels to the part of a pose that it lies closest to, measured in that part's radius.
class PoseLabelling {
public:
  PoseLabelling(const BodySegmentationSettings& settings, int resolution);

  void LabelFromPose(const TrackerFrame& frame, const SkeletonPose& pose, const MotionModel& motion,
                     const TorsoModel& torsoModel);

  const BodyLabelMap& Labels() const { return m_labels; }

private:
  // A pixel, and what the part that has it pays for it. Who pays less gets it.
  struct Claim {
    Vector3DFP point;  // what the pixel shows, mm
    int32_t cost;      // of the part that has it; 0 when no other can take it
  };
  struct LimbShape;

  void InitCostMap(const MultiResLevel& level, int userId);
  void LabelTorso(const WorldPointConverter& converter, const Frame3D& torso, const TorsoModel& model);
  void LabelHead(const WorldPointConverter& converter, const XnPoint3D& head);
  void LabelLimb(const WorldPointConverter& converter, const LimbPose& limb, const LimbMotion& motion,
                 const LimbShape& shape);
  void ReleaseDistantPixels(int legSide);

  // Offers the pixels of a box to a part, at the cost that the function names for a claim and its present label.
  template <class Cost>
  void LabelPart(const Rect2D& searchBox, BodyLabel label, Cost costOf);

  BodySegmentationSettings m_settings;
  BodyLabelMap m_labels;
  Array2D<Claim> m_claims;
};
