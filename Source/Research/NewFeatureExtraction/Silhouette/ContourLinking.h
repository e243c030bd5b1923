#pragma once

#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/Silhouette/EdgeChains.h"

// Makes chains of neighbouring edge pixels that are of one kind and about equally far away. They run downwards or to
// the right and do not branch, so an outline comes in many pieces.
class ContourLinking {
public:
  // The pixels come row by row from a picture of this width.
  void LinkEdgePixels(std::span<const EdgePixel> pixels, int width, int edgeThreshold, std::size_t maxChains,
                      EdgeChains& edges);

private:
  // The last pixel that was added to a chain in some column, and that chain.
  struct ChainTail {
    int row = -2;  // next to none
    int pixel = EdgeChain::None;
    int chain = EdgeChain::None;
  };

  ChainTail& TailAt(int column, int row) { return m_tails[2 * (column + 1) + (row & 1)]; }
  ChainTail* FindBestTail(const EdgePixel& pixel, std::span<const EdgePixel> pixels, int edgeThreshold);

  std::vector<ChainTail> m_tails;  // of even and odd rows, with a spare column on either side
};
