#pragma once

#include <optional>
#include <vector>

#include "Research/NewFeatureExtraction/Limbs/LegInput.h"
#include "Research/NewFeatureExtraction/Model/SkeletonPose.h"
#include "Research/NewFeatureExtraction/Model/TorsoModel.h"
#include "Research/NewFeatureExtraction/Model/TrackedLeg.h"
#include "SensorUtilities/Geometry/Segment3D.h"

// Finds a foot or a bent knee again as the place where the leg sticks out farthest in some direction: roughly by a
// histogram along that direction, then as the center of what lies beyond a plane a little behind that place.
//
// A joint's path leads from where it was last seen to where it is expected now.
class FootAndKneeTracker {
public:
  std::optional<XnPoint3D> TrackFoot(const LegInput& input, const TrackedLeg& leg, const LegEvidence& evidence,
                                     const Segment3D& path);
  std::optional<XnPoint3D> TrackKnee(const LegInput& input, const TrackedLeg& leg, int side, const Segment3D& path,
                                     const SkeletonPose& previous, const TorsoModel& torsoModel);

private:
  // The points whose places along the direction fall into one bin.
  struct Bin {
    int count = 0;
    int64_t xQ4 = 0, yQ4 = 0, zQ4 = 0;  // sums

    void Add(const Bin& other) {
      count += other.count;
      xQ4 += other.xQ4;
      yQ4 += other.yQ4;
      zQ4 += other.zQ4;
    }
  };

  template <class IsNear>
  std::optional<XnPoint3D> FindApproximateTip(const LegInput& input, int side, const Line3D<float>& axis,
                                              float binSizeMm, float minAreaMm2, IsNear isNear);
  std::optional<XnPoint3D> MeanOfLastRun(int minCount) const;

  std::vector<Bin> m_histogram;
};
