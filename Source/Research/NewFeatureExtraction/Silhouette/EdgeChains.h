#pragma once

#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/Silhouette/EdgeMaps.h"

// A contour in the making: edge pixels, named by their places in the list of all, each of which leads to the next.
struct EdgeChain {
  static constexpr int None = -1;

  int first;
  int last;
  int pointCount;
  int strongCount;
  int startLink = None;  // the end pixel of another chain that is to be joined here
  int endLink = None;
  bool closed = false;
  bool valid = true;  // not any more when another chain has taken it over

  bool IsMostlyStrong() const { return 2 * strongCount > pointCount; }
  bool IsOpen() const { return valid && !closed; }
};

// All chains of a frame.
struct EdgeChains {
  std::span<const EdgePixel> pixels;
  std::vector<int> next;  // for each pixel; EdgeChain::None behind a chain's last
  std::vector<EdgeChain> chains;

  void Reverse(EdgeChain& chain);
};
