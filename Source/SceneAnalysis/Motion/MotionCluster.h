#pragma once

#include <cstdint>
#include <limits>
#include <span>
#include <vector>

#include "SceneAnalysis/Motion/MotionBlocks.h"

// A group of upright bars that overlap: all that can be a person in one frame. Means are weighted by area; x and depth
// in mm.
struct MotionCluster {
  int64_t area = 0;  // mm2
  float meanX = 0, meanDepth = 0;
  float meanX10 = 0, meanX90 = 0;
  float meanDepthStart = 0, meanDepthEnd = 0;
  int minDepth10 = 10000, maxDepth90 = 0;
  int minColumn = std::numeric_limits<int>::max(), maxColumn = 0;
  int topRow = std::numeric_limits<int>::max(), bottomRow = 0;
};

// Groups the bars of a frame and drops groups that are too small.
class MotionClusters {
public:
  void Build(std::span<const MotionBlock* const> blocks);

  const std::vector<MotionCluster>& All() const { return m_clusters; }

private:
  std::vector<int> m_groups;  // by block
  std::vector<MotionCluster> m_clusters;
};
