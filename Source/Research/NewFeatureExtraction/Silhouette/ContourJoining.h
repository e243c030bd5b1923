#pragma once

#include <cstdint>
#include <vector>

#include "Research/NewFeatureExtraction/Silhouette/ContourParameters.h"
#include "Research/NewFeatureExtraction/Silhouette/EdgeChains.h"
#include "Research/NewFeatureExtraction/Silhouette/EndMatching.h"

// Makes long chains of the pieces whose ends lie near each other, all with the near side on their right, and drops the
// crumbs.
class ContourJoining {
public:
  explicit ContourJoining(const ContourParameters& parameters);

  void Run(int edgeThreshold, EdgeChains& edges);

private:
  // Which chains are joined, one pass after the other.
  enum class Pass {
    MostlyStrong,  // so that no weak piece gets between two of the silhouette
    Open,
    StartToEnd,  // the chains have their direction and keep it
  };

  void Join(Pass pass, int edgeThreshold, EdgeChains& edges);
  void MergeLinkedContours(bool reverseAllowed, EdgeChains& edges);
  void AppendLinked(EdgeChain& chain, bool reverseAllowed, EdgeChains& edges) const;
  void PrependLinked(EdgeChain& chain, bool reverseAllowed, EdgeChains& edges) const;
  void SplitAtSideChanges(EdgeChains& edges) const;

  std::size_t m_nMaxChains;
  EndMatching m_matching;
  std::vector<int> m_chainsOfPass;
  std::vector<uint64_t> m_mergeOrder;  // a chain's place, below the negative of its length
};
