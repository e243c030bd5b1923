#include "SceneAnalysis/FarfieldKernels.h"

#include <algorithm>

#include "SensorUtilities/Maps/LaneMask.h"

namespace KERNEL_PATH {
namespace {

constexpr uint16_t MaxCount = 0x7fff;        // beyond it a counter of frames stands still
constexpr uint16_t ShadowFrames = 3;         // that a pixel must lie in shadow before its background can go
constexpr uint16_t ShadowDistance = 6;       // shifts from the background to what can cast a shadow on it
constexpr uint16_t MaskMargin = 3;           // shifts that the mask is nearer than the background around it
constexpr uint16_t BeyondEverything = 2000;  // a shift
constexpr uint16_t StaleFrames = 150;        // after which foreground that is nobody's belongs to the room

inline uint16_t Increase(uint16_t count) {
  return std::min(count, MaxCount) + 1;
}

}  // namespace

KERNEL void CountShadow(const uint16_t* shift, const uint16_t* shadow, uint16_t* __restrict ages,
                        uint16_t* __restrict shadowCounters, uint16_t* __restrict background, int width) {
  for (int x = 0; x < width; ++x) {
    const bool hasNoDepth = shift[x] == 0;
    const bool isShadowed = shadow[x] != 0;
    const uint16_t age = Increase(ages[x]);
    const uint16_t shadowed = Increase(shadowCounters[x]);
    const uint16_t nearestPossible = background[x] + ShadowDistance;
    ages[x] = hasNoDepth & !isShadowed ? age : 0;
    shadowCounters[x] = isShadowed ? shadowed : 0;
    const bool isGone = hasNoDepth & isShadowed & (shadowed >= ShadowFrames) & (shadow[x] > nearestPossible);
    background[x] = isGone ? 0 : background[x];
  }
}

KERNEL void ImproveFgRow(const uint16_t* shift, const uint16_t* above, const uint16_t* background,
                         const uint16_t* below, uint16_t* __restrict nearest, uint16_t* __restrict mask, int width) {
  const auto orFar = [](uint16_t value) { return value == 0 ? BeyondEverything : value; };
  for (int x = 0; x < width; ++x)
    nearest[x + 1] = std::min({orFar(above[x]), orFar(background[x]), orFar(below[x])});
  nearest[0] = nearest[1];
  nearest[width + 1] = nearest[width];
  for (int x = 0; x < width; ++x) {
    const uint16_t around = std::min({nearest[x], nearest[x + 1], nearest[x + 2]});
    const uint16_t limit = shift[x] + MaskMargin;
    mask[x] = (shift[x] != 0) & (around > limit);
  }
}

KERNEL void LearnStaleForeground(const uint16_t* shift, const uint16_t* mask, const uint16_t* userLabels,
                                 uint16_t* __restrict staleCounters, uint16_t* __restrict background, int count) {
  for (int i = 0; i < count; ++i) {
    const uint16_t age = staleCounters[i] + 1;
    const uint16_t isNobodys = MaskIf(mask[i] != 0) & MaskIf(userLabels[i] == 0);
    const uint16_t isStale = isNobodys & MaskIf(age > StaleFrames);
    background[i] = Select(isStale, shift[i], background[i]);
    staleCounters[i] = age & isNobodys & ~isStale;
  }
}

KERNEL void CopyBackground(const uint16_t* background, uint16_t* __restrict reference, int count) {
  for (int i = 0; i < count; ++i)
    reference[i] = background[i] != 0 ? background[i] : reference[i];
}

}  // namespace KERNEL_PATH
