#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/Silhouette/ContourParameters.h"
#include "Research/NewFeatureExtraction/Silhouette/EdgeChains.h"

// Links the ends of different chains that are each other's nearest, in the image and in depth.
//
// Noise makes hundreds of ends, and no processor can foresee which of them are near. So the lists here are filtered by
// writing every element and counting only the wanted ones.
class EndMatching {
public:
  explicit EndMatching(const ContourParameters& parameters);

  // Links the ends of the chains that take part, which have no links yet. With "startEndOnly" a start goes only with an
  // end.
  void MatchContourEnds(std::span<const int> chains, int edgeThreshold, bool startEndOnly, EdgeChains& edges);

  // The chain that a link of the last matching leads to.
  int ChainOf(int link) const { return m_chainOfEnd[link]; }

private:
  // The start or the end of a chain, which looks for a partner.
  struct ContourEnd {
    int pixel;
    int chain;
    bool matched;
    uint64_t bestRank;  // of its gaps
  };
  // Between two ends, the first of which comes first in their list.
  struct Gap {
    uint16_t first;
    uint16_t second;
    uint32_t cost;

    // The lowest is the best. Among equally good partners an end takes the nearest in the list before it, else the
    // nearest behind it.
    uint64_t RankForSecond() const { return (uint64_t{cost} << 32) + (second - first); }
    uint64_t RankForFirst() const { return RankForSecond() + (1 << 16); }
  };

  void CollectEnds(std::span<const int> chains, const EdgeChains& edges);
  std::span<Gap> FindGaps();
  std::span<Gap> KeepBridgeable(std::span<Gap> gaps, int maxValueGap, bool startEndOnly, const EdgeChains& edges) const;
  std::span<Gap> LinkMutualPartners(std::span<Gap> gaps, EdgeChains& edges);

  int m_nMatchRadius;
  std::size_t m_nMaxEnds;

  // These have an entry for each edge pixel.
  std::vector<uint8_t> m_endCount;  // a chain of one pixel has both its ends there
  std::vector<int> m_chainOfEnd;

  // These have an entry for each end, row by row.
  std::vector<int> m_endPixels;
  std::vector<EdgePixel> m_places;
  std::vector<ContourEnd> m_ends;

  std::vector<Gap> m_gaps;  // never shrinks
};
