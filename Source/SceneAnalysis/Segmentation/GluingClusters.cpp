#include "SceneAnalysis/Segmentation/GluingClusters.h"

#include <algorithm>

#include "SceneAnalysis/Grouping.h"
#include "SceneAnalysis/Users/BodySize.h"

namespace {

constexpr int MinPixels = 4;
constexpr int64_t StrongArea = 42687;  // mm2

bool BelongTogether(const Box3D<int>& a, const Box3D<int>& b) {
  const int overlap = std::min(a.maxX, b.maxX) - std::max(a.minX, b.minX);
  const int narrow = std::min(a.maxX - a.minX, b.maxX - b.minX);
  return 2 * overlap >= narrow && b.maxZ >= a.minZ && b.minZ <= a.maxZ;
}

}  // namespace

GluingClusters::Cluster::Kind GluingClusters::Cluster::GetKind() const {
  if (height >= MaxPersonHeight) return isForced ? Candidate : Nobody;
  if (isForced) return area > StrongArea || height > MinPersonHeight ? Strong : Nobody;
  return height > MinPersonHeight ? Candidate : Nobody;
}

GluingClusters BuildGluingClusters(const RoomProjection& room, const ComponentTable& components) {
  GluingClusters result;
  auto& labels = result.labels;
  for (int label = 1; label <= components.Count(); ++label) {
    const Component& c = components[label];
    if (c.isFg && c.pixelCount >= MinPixels && c.userId == 0 && !c.m_blockDetection) labels.Add(label);
  }

  const int count = FindGroups(std::span(result.clusterOf).first(labels.Count()), [&](int i, int j) {
    return BelongTogether(components[labels[i]].bounds, components[labels[j]].bounds);
  });
  for (int cluster = 0; cluster < count; ++cluster)
    result.clusters.Add({});
  for (int i = 0; i < labels.Count(); ++i) {
    const Component& c = components[labels[i]];
    GluingClusters::Cluster& cluster = result.clusters[result.clusterOf[i]];
    cluster.area += c.area;
    cluster.box.Add(c.bounds);
    cluster.isForced |= c.m_forceDetection;
  }
  for (GluingClusters::Cluster& cluster : result.clusters)
    cluster.height = RowsToMm(room, cluster.box.maxY - cluster.box.minY, cluster.box.maxZ);
  return result;
}
