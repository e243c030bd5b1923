#pragma once

#include <optional>
#include <vector>

#include "Research/NewFeatureExtraction/LearnedSearch/LimbCapsules.h"
#include "Research/NewFeatureExtraction/LearnedSearch/UserView.h"
#include "Research/NewFeatureExtraction/Model/Contours.h"

// The search finds wrists. This moves each to the middle of what the outline encloses beyond it, and where that cannot
// be seen, a little further along the forearm.
class HandRefiner {
public:
  HandRefiner();

  void Refine(const TrackerFrame& frame, const TracedContours& outline, SkeletonPose& pose);

private:
  // Points of the outline that lie around one center and face away from it.
  struct Cluster {
    XnVector3D sum{0, 0, 0};  // of the points, each moved inwards
    float count = 0;
    float score = 0;  // the lower, the rounder
    ImagePoint lowestDirection, highestDirection;

    explicit Cluster(const ContourPoint& first);
    XnPoint3D Center() const { return sum / count; }
    float DirectionArea() const;
    bool Accepts(const ContourPoint& point) const;
    void Add(const ContourPoint& point);
  };

  std::optional<XnPoint3D> FindHand(const UserView& view, const TracedContours& outline, const LimbCapsules& capsules,
                                    const LimbPose& arm, int side);
  int ClusterHandPoints(const TracedContours& outline, const LimbCapsules& capsules, const LimbPose& arm, int side);
  const Cluster* SelectBestCluster(const UserView& view) const;
  XnPoint3D CenterWithNeighbours(const Cluster& best) const;

  std::vector<Cluster> m_clusters;
};
