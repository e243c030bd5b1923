#include "SensorUtilities/Frames/LabelKernels.h"

#include <algorithm>
#include <cstddef>

#include "SensorUtilities/Maps/LaneMask.h"

namespace KERNEL_PATH {
namespace {

constexpr int MaxDepthDifferenceMm = 100;
constexpr int StripCells = 8;  // side by side; they are filled together

// The upper or the lower corners of a strip of cells, each repeated for all columns of the cell to its right. A pixel
// has its left corner at its own column, and its right one a cell further on.
struct Corners {
  uint16_t label[(StripCells + 1) * MaxUpscaleFactor];
  uint16_t depth[(StripCells + 1) * MaxUpscaleFactor];
};

// A row of coarse labels, and the row of fine depths that it was taken from.
struct CornerRow {
  const uint16_t* labels;
  const uint16_t* depths;
  int width;

  bool MayHaveLabelInStrip(int first) const {
    if (first + StripCells > width) return true;
    uint16_t any = labels[std::min(first + StripCells, width - 1)];
    for (int i = 0; i < StripCells; ++i)
      any |= labels[first + i];
    return any != 0;
  }
  void Spread(int first, int factor, Corners& corners) const {
    for (int i = 0; i <= StripCells; ++i) {
      const int x = std::min(first + i, width - 1);
      std::fill_n(corners.label + i * factor, factor, labels[x]);
      std::fill_n(corners.depth + i * factor, factor, depths[x * factor]);
    }
  }
};

// In a cell within one label, what lies near its corners' depths belongs to it; a corner closer than 100 mm wraps the
// lower bound round, and the cell stays empty. In a cell on an edge every pixel takes the label of the corner that is
// nearest in depth.
[[gnu::always_inline]] inline void FillRow(const Corners& upper, const Corners& lower, int factor, int count,
                                           const uint16_t* __restrict depths, uint16_t* __restrict fine) {
  for (int x = 0; x < count; ++x) {
    const uint16_t depth = depths[x], firstLabel = upper.label[x];
    uint16_t isUniform = MaskIf(true), min = upper.depth[x], max = min;
    uint16_t nearest = MaxDepthDifferenceMm, nearestLabel = 0;
    const auto addCorner = [&](uint16_t label, uint16_t cornerDepth) {
      isUniform &= MaskIf(label == firstLabel);
      min = std::min(min, cornerDepth);
      max = std::max(max, cornerDepth);
      const uint16_t difference = Excess(depth, cornerDepth) | Excess(cornerDepth, depth);
      nearestLabel = Select(MaskIf(difference < nearest), label, nearestLabel);
      nearest = std::min(nearest, difference);
    };
    addCorner(upper.label[x], upper.depth[x]);
    addCorner(upper.label[x + factor], upper.depth[x + factor]);
    addCorner(lower.label[x], lower.depth[x]);
    addCorner(lower.label[x + factor], lower.depth[x + factor]);

    const uint16_t isNear = MaskIf(static_cast<uint16_t>(min - MaxDepthDifferenceMm) < depth) &
                            MaskIf(depth < static_cast<uint16_t>(max + MaxDepthDifferenceMm));
    fine[x] = Select(isUniform, firstLabel & isNear, nearestLabel & MaskIf(depth != 0));
  }
}

[[gnu::always_inline]] inline void FillStrips(const uint16_t* coarse, int width, int height, int factor,
                                              const uint16_t* fineDepth, uint16_t* fine, int fineWidth) {
  const auto fineRowStart = [&](int y) { return static_cast<std::ptrdiff_t>(y) * factor * fineWidth; };
  const auto cornerRow = [&](int y) { return CornerRow{coarse + y * width, fineDepth + fineRowStart(y), width}; };
  Corners upper, lower;
  for (int y = 0; y < height; ++y) {
    // The last column and the last row of cells have no corners beyond them and use their own twice.
    const CornerRow above = cornerRow(y), below = cornerRow(std::min(y + 1, height - 1));
    for (int first = 0; first < width; first += StripCells) {
      if (!above.MayHaveLabelInStrip(first) && !below.MayHaveLabelInStrip(first)) continue;
      above.Spread(first, factor, upper);
      below.Spread(first, factor, lower);
      const int count = std::min(StripCells, width - first) * factor;
      for (int row = 0; row < factor; ++row) {
        const std::ptrdiff_t start = fineRowStart(y) + row * fineWidth + first * factor;
        FillRow(upper, lower, factor, count, fineDepth + start, fine + start);
      }
    }
  }
}

}  // namespace

KERNEL void UpscaleLabels(const uint16_t* coarse, int width, int height, int factor, const uint16_t* fineDepth,
                          uint16_t* fine, int fineWidth) {
  // Loops of known length become a handful of vector instructions.
  if (factor == 4)
    FillStrips(coarse, width, height, 4, fineDepth, fine, fineWidth);
  else if (factor == 2)
    FillStrips(coarse, width, height, 2, fineDepth, fine, fineWidth);
  else
    FillStrips(coarse, width, height, factor, fineDepth, fine, fineWidth);
}

}  // namespace KERNEL_PATH
