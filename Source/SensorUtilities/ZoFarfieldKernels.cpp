#include "ZoFarfieldKernels.h"

#include <algorithm>

namespace KERNEL_PATH {
namespace {

constexpr uint16_t MaxAge = 11;         // frames that a background outlives its depth, and one
constexpr uint16_t StableDistance = 6;  // shifts

inline uint16_t Distance(uint16_t a, uint16_t b) {
  return std::max(a, b) - std::min(a, b);
}

inline bool IsStable(uint16_t a, uint16_t b, uint16_t c) {
  return static_cast<uint16_t>(std::max({a, b, c}) - std::min({a, b, c})) < StableDistance;
}

}  // namespace

KERNEL void CountNoDepth(const uint16_t* shift, uint16_t* ages, int width) {
  for (int x = 0; x < width; ++x) {
    const uint16_t older = std::min<uint16_t>(ages[x], MaxAge) + 1;
    ages[x] = shift[x] == 0 ? older : 0;
  }
}

KERNEL LearnedRow LearnRow(const FarfieldRow& row, const uint16_t* ages, uint16_t* __restrict background,
                           uint16_t* __restrict receding, int width) {
  const uint16_t* shift = row.shift;
  const uint16_t* previous = row.previousShift;
  const uint16_t* older = row.olderShift;
  uint16_t noDepth = 0, recedingCount = 0;  // a row is shorter than that
  for (int x = 0; x < width; ++x) {
    const uint16_t known = ages[x] >= MaxAge ? 0 : background[x];
    const bool isFarther = (known != 0) & (known < shift[x]);
    background[x] = isFarther & IsStable(shift[x], previous[x], older[x]) ? shift[x] : known;
    receding[x] = isFarther ? known : 0;
    noDepth += shift[x] == 0;
    recedingCount += isFarther;
  }
  return {noDepth, recedingCount};
}

KERNEL ForegroundGrowth ForegroundRow(const FarfieldRow& row, const uint16_t* background, int margin,
                                      const uint16_t* previousForeground, uint16_t* __restrict foreground,
                                      uint16_t* __restrict usedColumns, int width) {
  const uint16_t nearer = static_cast<uint16_t>(margin);
  const uint16_t* shift = row.shift;
  const uint16_t* depth = row.depth;
  const uint16_t* previousDepth = row.previousDepth;
  int growth = 0;
  uint16_t used = 0;
  for (int x = 0; x < width; ++x) {
    const uint16_t limit = shift[x] + nearer;
    const bool isForeground = (shift[x] != 0) & ((background[x] == 0) | (limit < background[x]));
    const uint16_t value = isForeground ? depth[x] : 0;
    foreground[x] = value;
    usedColumns[x] |= value;
    used |= value;
    const bool was = previousForeground[x] != 0;
    const int16_t gained = (value != 0) & !was & (previousDepth[x] != 0) ? DepthSquare(depth[x]) : 0;
    const int16_t lost = (value == 0) & was ? DepthSquare(previousDepth[x]) : 0;
    growth += static_cast<int16_t>(gained - lost);
  }
  return {growth, used == 0};
}

KERNEL void MarkStablePixels(const FarfieldRow& row, const uint16_t* background, uint8_t* __restrict pixels,
                             int width) {
  const uint16_t* shift = row.shift;
  const uint16_t* previous = row.previousShift;
  const uint16_t* older = row.olderShift;
  for (int x = 0; x < width; ++x) {
    const uint8_t stable = IsStable(shift[x], previous[x], older[x]) ? StablePixel : 0;
    const uint8_t known = background[x] != 0 ? OnBackground : 0;
    pixels[x] = stable | known;
  }
}

KERNEL void MarkEdgePixels(const uint16_t* labels, int stride, uint8_t* __restrict pixels, int width) {
  const uint16_t* above = labels - stride;
  const uint16_t* below = labels + stride;
  for (int x = 0; x < width; ++x) {
    const uint16_t label = labels[x];
    const bool isInside =
        (labels[x - 1] == label) & (labels[x + 1] == label) & (above[x] == label) & (below[x] == label);
    pixels[x] |= (label != 0) & !isInside ? EdgePixel : 0;
  }
}

}  // namespace KERNEL_PATH
