/*
 * Compares rows of shifts with a plane, in integers and without branches: conditions are 0 or 1
 * and joined by &, which suits vector code. MarkFloorRow and MarkFrameRow write masks, and
 * SumMarkedRow turns a mask into the sums that PlaneFit::Add takes for a row.
 */
#include "SceneAnalysis/Floor/FloorKernels.h"

#include "SceneAnalysis/Floor/FloorPlane.h"

namespace KERNEL_PATH {

namespace {

constexpr int Tolerance = 3;  // shifts that a pixel may lie off the plane

}  // namespace

KERNEL FloorCounts MarkFloorRow(const uint16_t* background, const uint16_t* inside, int width, PlaneRow plane,
                                int farthestShift, uint16_t* __restrict mask) {
  int onFloor = 0, below = 0;
  for (int x = 0; x < width; ++x) {
    const int expected = (plane.start + x * plane.step) >> PlaneBits;
    const int shift = background[x];
    const int counts = (shift != 0) & inside[x];
    // A larger shift is farther away, so behind the plane means below it. Where 500 is expected,
    // 497 to 503 are on the floor, 504 and more are below, and 496 gets no mark.
    const int isBelow = counts & (expected < shift - Tolerance);
    const int isOnFloor =
        counts & (expected >= shift - Tolerance) & (expected <= shift + Tolerance) & (shift < farthestShift);
    onFloor += isOnFloor;
    below += isBelow;
    mask[x] = static_cast<uint16_t>(isOnFloor * FloorPlane::OnFloor + isBelow * FloorPlane::BelowFloor);
  }
  return {onFloor, below};
}

KERNEL RowSums SumMarkedRow(const uint16_t* background, const uint16_t* inside, const uint16_t* mask, int width) {
  int n = 0, sumX = 0, sumXX = 0, sumShift = 0, sumXShift = 0;
  for (int x = 0; x < width; ++x) {
    // Every mark counts, BelowFloor as well as OnFloor.
    const int counts = (mask[x] != 0) & inside[x];
    const int column = counts * x;
    n += counts;
    sumX += column;
    sumXX += column * x;
    sumShift += counts * background[x];
    sumXShift += column * background[x];
  }
  return {n, sumX, sumXX, sumShift, sumXShift};
}

KERNEL void MarkFrameRow(const uint16_t* shift, int width, PlaneRow plane, uint16_t* __restrict mask) {
  for (int x = 0; x < width; ++x) {
    const int expected = (plane.start + x * plane.step) >> PlaneBits;
    // Without the test for 0, pixels without depth would be marked wherever the plane's shift is 3
    // or less.
    mask[x] = (shift[x] != 0) & (shift[x] >= expected - Tolerance);
  }
}

}  // namespace KERNEL_PATH
