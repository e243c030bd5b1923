#include "SensorUtilities/Frames/LabelKernels.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>

namespace KERNEL_PATH {
namespace {

constexpr int MaxDepthDifferenceMm = 100;

// The labels of a cell's corners and the depths there, from left to right and from top to bottom.
struct Cell {
  uint16_t label[4];
  uint16_t depth[4];
};

// A cell within one label: what lies near its corners' depths belongs to it. A corner closer than 100 mm wraps the
// lower bound round, and the cell stays empty.
void FillUniform(const Cell& cell, int factor, const uint16_t* __restrict depth, uint16_t* __restrict fine,
                 int fineWidth) {
  const auto [min, max] = std::minmax({cell.depth[0], cell.depth[1], cell.depth[2], cell.depth[3]});
  const auto lowest = static_cast<uint16_t>(min - MaxDepthDifferenceMm);
  const auto highest = static_cast<uint16_t>(max + MaxDepthDifferenceMm);
  const uint16_t label = cell.label[0];
  const auto fill = [&](int size) {
    for (int y = 0; y < size; ++y)
      for (int x = 0; x < size; ++x) {
        const uint16_t d = depth[y * fineWidth + x];
        fine[y * fineWidth + x] = (lowest < d) & (d < highest) ? label : 0;
      }
  };
  // Loops of known length become a handful of vector instructions.
  if (factor == 4)
    fill(4);
  else if (factor == 2)
    fill(2);
  else
    fill(factor);
}

// A cell on an edge: every pixel takes the label of the corner that is nearest in depth.
void FillMixed(const Cell& cell, int factor, const uint16_t* depth, uint16_t* fine, int fineWidth) {
  for (int y = 0; y < factor; ++y, depth += fineWidth, fine += fineWidth)
    for (int x = 0; x < factor; ++x) {
      if (depth[x] == 0) continue;
      int nearest = MaxDepthDifferenceMm;
      for (int i = 0; i < 4; ++i) {
        const int difference = std::abs(depth[x] - cell.depth[i]);
        if (difference >= nearest) continue;
        nearest = difference;
        fine[x] = cell.label[i];
      }
    }
}

}  // namespace

KERNEL void UpscaleLabels(const uint16_t* coarse, int width, int height, int factor, const uint16_t* fineDepth,
                          uint16_t* fine, int fineWidth) {
  for (int y = 0; y < height; ++y) {
    // The last column and the last row of cells have no corners beyond them and use their own twice.
    const int below = std::min(y + 1, height - 1);
    const uint16_t* labels[2] = {coarse + y * width, coarse + below * width};
    const std::ptrdiff_t top = static_cast<std::ptrdiff_t>(y) * factor * fineWidth;
    const uint16_t* depths[2] = {fineDepth + top, fineDepth + static_cast<std::ptrdiff_t>(below) * factor * fineWidth};
    for (int x = 0; x < width; ++x) {
      const int right = std::min(x + 1, width - 1);
      const int anyLabel = labels[0][x] | labels[0][right] | labels[1][x] | labels[1][right];
      if (anyLabel == 0) continue;
      const Cell cell = {
          {labels[0][x], labels[0][right], labels[1][x], labels[1][right]},
          {depths[0][x * factor], depths[0][right * factor], depths[1][x * factor], depths[1][right * factor]}};
      const bool isUniform =
          cell.label[0] == cell.label[1] && cell.label[0] == cell.label[2] && cell.label[0] == cell.label[3];
      const std::ptrdiff_t offset = top + x * factor;
      (isUniform ? FillUniform : FillMixed)(cell, factor, fineDepth + offset, fine + offset, fineWidth);
    }
  }
}

}  // namespace KERNEL_PATH
