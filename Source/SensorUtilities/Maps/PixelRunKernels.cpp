#include "SensorUtilities/Maps/PixelRunKernels.h"

#include <algorithm>
#include <cstddef>

namespace KERNEL_PATH {
namespace {

// Differences are compared in 16 bits, in which the vector path does the most pixels at a time.
uint16_t LimitAbove(int threshold) {
  return static_cast<uint16_t>(std::clamp(threshold, -1, 65534) + 1);
}

inline bool IsNear(uint16_t a, uint16_t b, uint16_t limit) {
  const uint16_t difference = a > b ? a - b : b - a;
  return difference < limit;
}

template <bool HasSecond>
inline void LinkRows(const LinkedMap& map, uint8_t* __restrict links, int linkStride) {
  const uint16_t limit = LimitAbove(map.threshold);
  const uint16_t secondLimit = LimitAbove(map.secondThreshold);
  for (int y = 0; y < map.rows; ++y) {
    const std::ptrdiff_t start = static_cast<std::ptrdiff_t>(y) * map.stride;
    const uint16_t* row = map.values + start;
    const uint16_t* second = HasSecond ? map.second + start : nullptr;
    const auto isLinked = [&](int x, int neighbour) {
      bool isNear = IsNear(row[x], row[neighbour], limit);
      if constexpr (HasSecond) isNear |= IsNear(second[x], second[neighbour], secondLimit);
      return isNear & (row[neighbour] != 0);
    };
    const int above = y > 0 ? -map.stride : 0;
    const uint8_t up = y > 0 ? LinkedUp : 0;

    links[0] = row[0] != 0 ? HasValue | (isLinked(0, above) ? up : 0) : 0;
    // Whole blocks, of which the last one overlaps its neighbour, leave the vector path no remainder.
    constexpr int Block = 32;
    for (int block = 1; block < map.columns; block += Block) {
      const int first = std::max(1, std::min(block, map.columns - Block));
      const int end = std::min(first + Block, map.columns);
      for (int x = first; x < end; ++x) {
        const uint8_t flags = HasValue | (isLinked(x, x - 1) ? LinkedLeft : 0) | (isLinked(x, x + above) ? up : 0);
        links[x] = row[x] != 0 ? flags : 0;
      }
    }
    std::fill(links + map.columns, links + linkStride, 0);
    links += linkStride;
  }
}

}  // namespace

KERNEL void LinkPixels(const LinkedMap& map, uint8_t* links, int linkStride) {
  if (map.second)
    LinkRows<true>(map, links, linkStride);
  else
    LinkRows<false>(map, links, linkStride);
}

KERNEL void MarkRuns(const uint8_t* links, uint8_t* __restrict marks, int stride, int rows) {
  // The flags are neighbouring bits, so that each can be shifted to the place of the next.
  static_assert(LinkedLeft == HasValue << 1 && StartsRun == HasValue << 1 && LinkedUp == LinkedLeft << 1);
  const std::ptrdiff_t count = static_cast<std::ptrdiff_t>(stride) * rows;
  for (std::ptrdiff_t i = 0; i < count; ++i) {
    const uint8_t starts = (links[i] & HasValue) << 1 & ~links[i];
    // Where the pixel to the left touches, too, and both rows go on from there, nothing new is touched.
    const uint8_t touchesSame = (links[i] & links[i - stride] & LinkedLeft) << 1 & links[i - 1];
    marks[i] = (links[i] & HasValue) | starts | (links[i] & LinkedUp & ~touchesSame);
  }
}

}  // namespace KERNEL_PATH
