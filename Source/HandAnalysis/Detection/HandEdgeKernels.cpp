/*
 * Computes depth steps between neighbouring pixels, how far each pixel lies below the last upper
 * edge in its column, and how many pixels are nearer than a limit. CountBelowTopEdge takes the
 * upward steps that ComputeSteps wrote, and its rows must come from the top down, since each
 * continues the distances and edge depths of the one above.
 */
#include "HandAnalysis/Detection/HandEdgeKernels.h"

#include <algorithm>

#include "SensorUtilities/Maps/LaneMask.h"

namespace KERNEL_PATH {

namespace {

// A hole counts as far, not as nearest: from 800 mm to no depth the step is 9200, not -800.
uint16_t DepthOrFar(uint16_t depth) {
  return Select(MaskIf(depth == 0), FarDepthMm, depth);
}

int16_t Step(uint16_t from, uint16_t to) {
  return static_cast<int16_t>(DepthOrFar(to) - DepthOrFar(from));
}

}  // namespace

KERNEL void ComputeSteps(const uint16_t* depth, int width, const Rect2D& region, int columnsWithout, int16_t* fromLeft,
                         int16_t* toAbove) {
  const int count = region.Width();
  for (int y = region.minY; y <= region.maxY; ++y) {
    const int first = y * width + region.minX;
    int16_t* horizontal = fromLeft + first;
    int16_t* vertical = toAbove + first;
    if (y == region.minY) {
      std::fill_n(horizontal, count, int16_t{0});
      std::fill_n(vertical, count, int16_t{0});
      continue;
    }
    const uint16_t* row = depth + first;
    const uint16_t* above = row - width;
    for (int i = 0; i < count; ++i)
      vertical[i] = Step(row[i], above[i]);
    for (int i = 1; i < count; ++i)
      horizontal[i] = Step(row[i - 1], row[i]);
    // Lasts only when columnsWithout is 0; otherwise the fill below clears it.
    horizontal[0] = y == region.minY + 1 ? int16_t{0} : Step(above[count - 1], above[count]);
    std::fill_n(horizontal, columnsWithout, int16_t{0});
    std::fill_n(vertical, columnsWithout, int16_t{0});
  }
}

KERNEL void CountBelowTopEdge(const uint16_t* depth, const int16_t* stepToAbove, const uint16_t* above, int count,
                              int minStep, int limit, uint16_t* edgeDepth, uint16_t* distance) {
  for (int i = 0; i < count; ++i) {
    const uint16_t isEdge = MaskIf(stepToAbove[i] > static_cast<int16_t>(minStep));
    // A pixel covers more mm farther away, so the distance is weighted with the edge's depth. At
    // 800 mm the scale is 50: with a limit of 1000, 19 above gives 950 and counts on to 20, while
    // 20 above gives 1000 and so FarFromTopEdge.
    const int16_t scale = static_cast<int16_t>(static_cast<int16_t>(edgeDepth[i]) >> EdgeDepthShift);
    const int16_t reached = static_cast<int16_t>(scale * above[i]);
    const uint16_t isNear = MaskIf(static_cast<int16_t>(limit) > reached);
    const uint16_t counted = Select(isNear, static_cast<uint16_t>(above[i] + 1), FarFromTopEdge);
    distance[i] = static_cast<uint16_t>(counted & ~isEdge);
    edgeDepth[i] = Select(isEdge, depth[i], edgeDepth[i]);
  }
}

// Without the test for 0, holes would count as near.
KERNEL int CountNearer(const uint16_t* depth, int count, int limit) {
  int near = 0;
  for (int i = 0; i < count; ++i)
    near += depth[i] != 0 && depth[i] < limit;
  return near;
}

}  // namespace KERNEL_PATH
