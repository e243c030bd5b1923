/*
 * Gathers foreground that belongs to no user into clusters and rates each as a possible new user.
 * Components are filtered first, then grouped in pairs by columns and depth, and their areas and
 * boxes are summed up per cluster. The height comes last, and GetKind relies on it.
 */
#include "SceneAnalysis/Segmentation/GluingClusters.h"

#include <span>

#include "SceneAnalysis/Grouping.h"
#include "SceneAnalysis/Users/BodySize.h"
#include "SceneAnalysis/Users/UserExtent.h"

namespace {

constexpr int MinPixels = 4;  // of a component; what has fewer is speckle
constexpr int64_t StrongAreaMm2 = 42687;

// Does one stand over the other, at the same depth?
bool BelongTogether(const Box3D<int>& a, const Box3D<int>& b) {
  // Depth ranges that only meet count as the same depth: 2000 to 2300 mm and 2300 to 2500 mm do.
  return ShareHalfTheirColumns(a, b) && b.maxZ >= a.minZ && b.minZ <= a.maxZ;
}

}  // namespace

GluingClusters::Cluster::Kind GluingClusters::Cluster::GetKind() const {
  // What is too tall for a person is dropped, unless it holds a forced component; even then it is
  // never Strong, however large its area.
  if (height >= MaxPersonHeight) return isForced ? Candidate : Nobody;
  if (isForced) return area > StrongAreaMm2 || height > MinPersonHeight ? Strong : Nobody;
  return height > MinPersonHeight ? Candidate : Nobody;
}

ComponentList GluingClusters::LabelsOf(int cluster) const {
  ComponentList result;
  // Only the first labels.Count() entries of clusterOf are filled, so the loop must not go by the
  // array's size.
  for (int i = 0; i < labels.Count(); ++i)
    if (clusterOf[i] == cluster) result.Add(labels[i]);
  return result;
}

GluingClusters BuildGluingClusters(const RoomProjection& room, const ComponentTable& components) {
  GluingClusters result;
  auto& labels = result.labels;
  for (int label = 1; label <= components.Count(); ++label) {
    const Component& component = components[label];
    if (component.isFg && component.pixelCount >= MinPixels && component.userId == 0 && !component.m_blockDetection)
      labels.Add(label);
  }

  const int count = FindGroups(std::span(result.clusterOf).first(labels.Count()), [&](int i, int j) {
    return BelongTogether(components[labels[i]].bounds, components[labels[j]].bounds);
  });
  // The clusters must exist before the next loop adds to them by index.
  for (int cluster = 0; cluster < count; ++cluster)
    result.clusters.Add({});
  for (int i = 0; i < labels.Count(); ++i) {
    const Component& component = components[labels[i]];
    GluingClusters::Cluster& cluster = result.clusters[result.clusterOf[i]];
    cluster.area += component.area;
    cluster.box.Add(component.bounds);
    cluster.isForced |= component.m_forceDetection;
  }
  // Needs the finished boxes: rows are converted at the far end of the whole cluster.
  for (GluingClusters::Cluster& cluster : result.clusters)
    cluster.height = RowsToMm(room, cluster.box.maxY - cluster.box.minY, cluster.box.maxZ);
  return result;
}
