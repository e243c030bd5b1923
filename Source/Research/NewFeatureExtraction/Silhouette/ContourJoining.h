#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "Research/NewFeatureExtraction/Silhouette/ContourParameters.h"
#include "Research/NewFeatureExtraction/Silhouette/EdgeChains.h"

// Makes long chains of the pieces whose ends lie near each other, all with the near side on their right, and drops the
// crumbs.
class ContourJoining {
public:
  explicit ContourJoining(const ContourParameters& parameters);

  void Run(int edgeThreshold, EdgeChains& edges);

private:
  enum class Pass {
    MostlyStrong,  // so that no weak piece gets between two of the silhouette
    Open,
    StartToEnd,  // the chains have their direction and keep it
  };

  struct ContourEnd {
    enum class Kind : uint8_t { First, Last, Only };

    int16_t column;
    int16_t row;
    uint16_t value;
    Kind kind;
    bool matched;
    int pixel;
    int chain;
    int partner;  // among the ends
    int cost;     // of the gap to it
  };

  void Join(Pass pass, EdgeChains& edges);
  void CollectEnds(Pass pass, EdgeChains& edges);
  void FindPartners(bool startEndOnly);
  bool LinkMutualPartners(EdgeChains& edges);
  void MergeLinkedContours(bool reverseAllowed, EdgeChains& edges);
  void AppendLinked(EdgeChain& chain, bool reverseAllowed, EdgeChains& edges) const;
  void PrependLinked(EdgeChain& chain, bool reverseAllowed, EdgeChains& edges) const;
  void SplitAtSideChanges(EdgeChains& edges) const;

  int m_matchRadius;
  std::size_t m_maxChains;
  std::size_t m_maxEnds;
  int m_maxValueGap = 0;

  std::vector<ContourEnd> m_ends;                   // row by row
  std::vector<std::pair<int, int>> m_longestFirst;  // negated lengths, and the chains that have them
  std::vector<int> m_chainOfEnd;                    // for each pixel that ends a chain of this pass
};
