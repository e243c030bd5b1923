/*
 * Groups bars that cover the same ground seen from above and sums up each group as one cluster.
 * Build numbers the bars with FindGroups, lets Add gather their values into the cluster of that
 * number, drops small clusters and has Finish divide by the area.
 */
#include "SceneAnalysis/Motion/MotionCluster.h"

#include <algorithm>

#include "SceneAnalysis/Grouping.h"

namespace {

constexpr int64_t MinClusterArea = 100000;  // mm2

// Seen from above, is the bar's middle inside the other one?
bool IsInside(const MotionBlock& a, const MotionBlock& b) {
  return b.depth10 < a.medianDepth && a.medianDepth < b.depth90 && b.x10 < a.medianX && a.medianX < b.x90;
}

bool BelongTogether(const MotionBlock& a, const MotionBlock& b) {
  const int x = std::min(a.x90, b.x90) - std::max(a.x10, b.x10);
  const int z = std::min(a.depth90, b.depth90) - std::max(a.depth10, b.depth10);
  // Two negative overlaps would multiply to a positive area, hence the tests of the signs. Bars of
  // 40000 and 90000 mm2 that share 250 x 100 mm pass, as 50000 > 40000. A bar without any depth
  // has a footprint of 0 and can only join through IsInside.
  return (x >= 0 && z >= 0 && 2 * int64_t{x} * z > std::min(a.footprint, b.footprint)) || IsInside(a, b) ||
         IsInside(b, a);
}

// Adds a bar to a cluster, whose means are sums until Finish.
void Add(MotionCluster& cluster, const MotionBlock& block) {
  const auto area = static_cast<float>(block.area);
  cluster.area += block.area;
  cluster.meanX += static_cast<float>(block.medianX) * area;
  cluster.meanDepth += static_cast<float>(block.medianDepth) * area;
  cluster.meanX10 += static_cast<float>(block.x10) * area;
  cluster.meanX90 += static_cast<float>(block.x90) * area;
  cluster.meanDepthStart += static_cast<float>(block.medianDepthStart) * area;
  cluster.meanDepthEnd += static_cast<float>(block.medianDepthEnd) * area;
  cluster.minDepth10 = std::min(cluster.minDepth10, block.depth10);
  cluster.maxDepth90 = std::max(cluster.maxDepth90, block.depth90);
  cluster.minColumn = std::min(cluster.minColumn, block.minColumn);
  cluster.maxColumn = std::max(cluster.maxColumn, block.maxColumn);
  // Segments are stored from the top, so the first and the last hold the extreme rows.
  cluster.topRow = std::min(cluster.topRow, block.segments.front().row);
  cluster.bottomRow = std::max(cluster.bottomRow, block.segments.back().row);
}

void Finish(MotionCluster& cluster) {
  for (float* mean : {&cluster.meanX, &cluster.meanDepth, &cluster.meanX10, &cluster.meanX90, &cluster.meanDepthStart,
                      &cluster.meanDepthEnd})
    *mean /= static_cast<float>(cluster.area);
}

}  // namespace

void MotionClusters::Build(std::span<const MotionBlock* const> blocks) {
  m_groups.resize(blocks.size());
  const int count = FindGroups(m_groups, [&](int i, int j) { return BelongTogether(*blocks[i], *blocks[j]); });
  m_clusters.assign(count, {});
  for (std::size_t i = 0; i < blocks.size(); ++i)
    Add(m_clusters[m_groups[i]], *blocks[i]);
  // This has to come before Finish: what stays has at least MinClusterArea, so nothing is divided
  // by zero. From here on the numbers in m_groups no longer match the places in m_clusters.
  std::erase_if(m_clusters, [](const MotionCluster& cluster) { return cluster.area < MinClusterArea; });
  for (MotionCluster& cluster : m_clusters)
    Finish(cluster);
}
