#pragma once

#include "Research/NewFeatureExtraction/Model/BodyLabels.h"
#include "Research/NewFeatureExtraction/Model/TrackedLimb.h"
#include "SensorUtilities/Containers/BoundedList.h"
#include "SensorUtilities/Frames/MultiResContainer.h"

// Looks around a joint for what stands in front of it. Label maps have the resolution of the level.

// The labels of one arm or leg.
struct LimbLabels {
  BodyLabel upper;
  BodyLabel lower;

  static constexpr LimbLabels Arm(int side) { return {UpperArmLabel(side), LowerArmLabel(side)}; }
  static constexpr LimbLabels Leg(int side) { return {UpperLegLabel(side), LowerLegLabel(side)}; }
  constexpr bool Contains(BodyLabel label) const { return label == upper || label == lower; }
};

inline constexpr int LabelProbeCount = 4;
using ProbedLabels = BoundedList<BodyLabel, LabelProbeCount>;

// Probes 50 mm to the right of, below, to the left of and above a point in whole mm, and answers the labels of those
// that hide it: that lie more than 100 mm before it or outside the picture. Without a map they are all Unknown.
ProbedLabels SampleLabelsAroundPoint(const MultiResLevel& level, const BodyLabelMap* labels, const Vector3DFP& point);

// How many of those probes see the joint. Its own limb does not hide it.
LimbVisibility JointVisibility(const MultiResLevel& level, const BodyLabelMap* labels, LimbLabels limb,
                               const Vector3DFP& joint);

// Where IsPointUnoccluded probes, 100 mm from the point, and how strictly.
struct OcclusionProbes {
  enum Pattern { Ahead, HalfCircleAhead, Circle, Sideways };

  Pattern pattern = Circle;
  XnVector3D direction{0, 0, 0};  // what "ahead" is
  bool testOffUser = true;        // things that are not the user occlude too, from 150 mm before the point
  float depthMargin = 0;          // other parts of the user occlude from so many mm before the point
};

// Whether no probe lies outside the level's region or on something nearer that is not this limb.
bool IsPointUnoccluded(const MultiResLevel& level, const BodyLabelMap& labels, int userId, LimbLabels limb,
                       const XnPoint3D& point, const OcclusionProbes& probes);
