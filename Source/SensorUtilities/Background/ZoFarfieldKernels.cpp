/*
 * Compares one row of shifts with the learnt background and keeps that background up to date.
 * There is no branch per pixel: a condition becomes a mask of all ones or zero that is combined
 * with the values. The ages decide which background LearnRow drops, and ForegroundRow takes as
 * foreground what is nearer than the background it is given. MarkStablePixels overwrites the flags
 * of a row and MarkEdgePixels adds to them, so they must run in that order.
 */
#include "SensorUtilities/Background/ZoFarfieldKernels.h"

#include <algorithm>

#include "SensorUtilities/Maps/LaneMask.h"

namespace KERNEL_PATH {
namespace {

constexpr uint16_t MaxAge = 11;         // frames that a background outlives its depth, and one
constexpr uint16_t StableDistance = 6;  // shifts

// The three shifts may spread over less than six: 1000, 1003 and 1005 are stable, 1000 and 1006
// are not. Missing depth takes part as shift 0, which makes a pixel unstable next to any shift
// from six up.
inline uint16_t IsStable(uint16_t a, uint16_t b, uint16_t c) {
  const uint16_t nearest = std::min(std::min(a, b), c);
  const uint16_t farthest = std::max(std::max(a, b), c);
  return MaskIf(static_cast<uint16_t>(farthest - nearest) < StableDistance);
}

}  // namespace

KERNEL void CountNoDepth(const uint16_t* shift, uint16_t* ages, int width) {
  for (int x = 0; x < width; ++x) {
    // The count stops at 12, so a long gap cannot wrap it to 0 and pass for depth.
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
    const uint16_t now = shift[x];
    // Age 10 keeps the background, age 11 clears it. A cleared pixel stays 0 in this loop, since
    // isFarther needs a known background, while Relearning (1) gives way to any larger shift that
    // is stable.
    const uint16_t known = background[x] & MaskIf(ages[x] < MaxAge);
    const uint16_t isFarther = MaskIf(known != 0) & MaskIf(known < now);
    background[x] = Select(isFarther & IsStable(now, previous[x], older[x]), now, known);
    receding[x] = known & isFarther;
    // A mask of all ones is -1 in 16 bits, so subtracting it counts one pixel.
    noDepth -= MaskIf(now == 0);
    recedingCount -= isFarther;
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
    const uint16_t now = shift[x];
    const uint16_t behind = background[x];
    const uint16_t here = depth[x];
    const uint16_t before = previousDepth[x];
    const uint16_t square = DepthSquare(here);
    const uint16_t squareBefore = DepthSquare(before);
    const uint16_t limit = now + nearer;
    const uint16_t isForeground = MaskIf(now != 0) & (MaskIf(behind == 0) | MaskIf(limit < behind));
    const uint16_t value = here & isForeground;
    foreground[x] = value;
    // Bits gather here over the rows, so the caller has to clear the columns before the first one.
    usedColumns[x] |= value;
    used |= value;
    const uint16_t is = MaskIf(value != 0);
    const uint16_t was = MaskIf(previousForeground[x] != 0);
    const uint16_t gained = square & is & ~was & MaskIf(before != 0);
    const uint16_t lost = squareBefore & ~is & was;
    // At most one of the two is not 0, and a depth square is at most 128 * 128 = 16384, so the
    // difference fits into 16 signed bits.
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
    const uint8_t stable = IsStable(shift[x], previous[x], older[x]) & StablePixel;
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
