/*
 * Turns a chain round in place: each pixel's next becomes the pixel before it, and the ends swap
 * with their links.
 */
#include "Research/NewFeatureExtraction/Silhouette/EdgeChains.h"

#include <utility>

void EdgeChains::Reverse(EdgeChain& chain) {
  int previous = EdgeChain::None;
  for (int pixel = chain.first; pixel != EdgeChain::None;) {
    const int following = std::exchange(next[pixel], previous);
    previous = std::exchange(pixel, following);
  }
  std::swap(chain.first, chain.last);
  std::swap(chain.startLink, chain.endLink);
}
