#include "Research/NewFeatureExtraction/Silhouette/ContourLinking.h"

#include <cstdlib>

void ContourLinking::LinkEdgePixels(std::span<const EdgePixel> pixels, int width, int edgeThreshold,
                                    std::size_t maxChains, EdgeChains& edges) {
  edges.pixels = pixels;
  edges.next.assign(pixels.size(), EdgeChain::None);
  edges.chains.clear();
  m_tails.assign(2 * (width + 2), {});

  for (int index = 0; index < std::ssize(pixels); ++index) {
    const EdgePixel& pixel = pixels[index];
    if (ChainTail* tail = FindBestTail(pixel, pixels, edgeThreshold)) {
      EdgeChain& chain = edges.chains[tail->chain];
      edges.next[chain.last] = index;
      chain.last = index;
      ++chain.pointCount;
      chain.strongCount += pixel.strong;
      TailAt(pixel.column, pixel.row) = {pixel.row, index, tail->chain};
      *tail = {};
    } else if (edges.chains.size() < maxChains) {
      TailAt(pixel.column, pixel.row) = {pixel.row, index, static_cast<int>(edges.chains.size())};
      edges.chains.push_back({.first = index, .last = index, .pointCount = 1, .strongCount = pixel.strong});
    }
  }
}

ContourLinking::ChainTail* ContourLinking::FindBestTail(const EdgePixel& pixel, std::span<const EdgePixel> pixels,
                                                        int edgeThreshold) {
  ChainTail* best = nullptr;
  int smallestDifference = edgeThreshold;
  const auto consider = [&](int column, int row) {
    ChainTail& tail = TailAt(column, row);
    if (tail.row != row || pixels[tail.pixel].strong != pixel.strong) return;
    const int difference = std::abs(pixel.value - pixels[tail.pixel].value);
    if (difference >= smallestDifference) return;
    smallestDifference = difference;
    best = &tail;
  };
  consider(pixel.column, pixel.row - 1);
  consider(pixel.column + 1, pixel.row - 1);
  consider(pixel.column - 1, pixel.row - 1);
  consider(pixel.column - 1, pixel.row);
  return best;
}
