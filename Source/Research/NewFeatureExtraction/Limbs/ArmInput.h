#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/Limbs/ArmPoints.h"
#include "Research/NewFeatureExtraction/Limbs/LabelProbes.h"
#include "Research/NewFeatureExtraction/Model/MotionModel.h"
#include "Research/NewFeatureExtraction/Model/TrackedArm.h"
#include "Research/NewFeatureExtraction/Settings/ArmTrackerSettings.h"

// All that the searches for one arm's joints read in one frame.
struct ArmInput {
  const ArmTrackerSettings& settings;
  const BodyParameters& body;
  const MultiResLevel& level;
  const MultiResLevel& silhouetteLevel;  // the one with the distance map
  const BodyLabelMap& labels;
  int userId;

  LimbLabels ownLabels;
  const ArmPoints& points;
  const LimbMotion& motion;
  float maxElbowDeviationSpeed;  // mm/s
  const TrackedArm& arm;         // its state is still that of the frame before

  bool IsUnoccluded(const XnPoint3D& point, const OcclusionProbes& probes) const {
    return IsPointUnoccluded(level, labels, userId, ownLabels, point, probes);
  }
};

// The mean of the arm's points within 100 mm of a joint's path, in which a point counts the more, the further it sticks
// out in a direction: by the square of its height above a plane 100 mm behind the joint.
std::optional<XnPoint3D> FindOutermostPoint(const ArmInput& input, const LimbSegment& path, const XnPoint3D& joint,
                                            const XnVector3D& outwards);

// Whether a joint that leaves its predicted path no faster than this (mm/s) can be at a place by now.
bool IsReachable(const JointMotion& motion, float maxDeviationSpeed, const XnPoint3D& place);

// How far a value has come from one bound to another: 0 below them, 1 above.
constexpr float RampBetween(float value, float low, float high) {
  return value <= low ? 0 : value >= high ? 1 : (value - low) / (high - low);
}

// The mean of points that count by their weights. Nothing when these add up to 0.
class WeightedMean {
public:
  void Add(const XnPoint3D& point, float weight) {
    m_sum += point * weight;
    m_fTotal += weight;
  }
  std::optional<XnPoint3D> Get() const { return m_fTotal != 0 ? std::optional(m_sum / m_fTotal) : std::nullopt; }

private:
  XnVector3D m_sum{0, 0, 0};
  float m_fTotal = 0;
};
