/*
 * Works pixel by pixel on whole maps for the labelling of components: one kernel prepares the
 * depth and shift by which pixels are joined, one marks the edges of the finished labels, and one
 * compares the depth with the frame before. They share no state, and each fills its output
 * completely, so nothing of an earlier frame remains there. The inner loops use & and | in place
 * of branches, which leaves the compiler free to vectorise them.
 */
#include "Users/LabellingKernels.h"

#include <algorithm>
#include <cstdlib>

namespace KERNEL_PATH {

namespace {

constexpr uint16_t FarthestUser = 4500;  // mm, exclusive
constexpr uint16_t BackgroundShift = 1500;
constexpr int SameDepth = 100;  // mm, exclusive

}  // namespace

KERNEL void DepthForCC(const LabellingInputs& in, const Rect2D& region, uint16_t* depth, uint16_t* shift) {
  std::fill_n(depth, in.width * in.height, uint16_t{0});
  std::fill_n(shift, in.width * in.height, uint16_t{0});
  for (int y = region.minY; y <= region.maxY; ++y) {
    const int row = y * in.width;
    for (int i = row + region.minX; i <= row + region.maxX; ++i) {
      const uint16_t d = in.depth[i];
      const uint16_t s = in.shift[i];
      // A pixel that had no depth in the frame before is not raised to the background layer, even
      // when it is no foreground.
      const bool isBackground = (in.foreground[i] == 0) & (in.previousLabels[i] == 0) & (in.previousDepth[i] != 0);
      const uint16_t layer = isBackground ? BackgroundLayer : 0;
      const uint16_t shiftLayer = isBackground ? BackgroundShift : 0;
      const bool isNobody = d >= FarthestUser;
      // The layers keep background apart from people at the same depth: a shift of 1000 stays 1000
      // on a person and becomes 2500 on background, and a missing one becomes 3000. From 4500 mm
      // on, both maps get 0.
      depth[i] = static_cast<uint16_t>(isNobody ? 0 : d != 0 ? d + layer : 2 * BackgroundLayer);
      shift[i] = static_cast<uint16_t>(isNobody ? 0 : s != 0 ? s + shiftLayer : 2 * BackgroundShift);
    }
  }
  // Without a floor map the result stands. Otherwise floor pixels become 0 last, whatever layer
  // they were given.
  if (!in.floor) return;
  for (int i = 0; i < in.width * in.height; ++i) {
    depth[i] = in.floor[i] ? uint16_t{0} : depth[i];
    shift[i] = in.floor[i] ? uint16_t{0} : shift[i];
  }
}

// An edge pixel has a label and at least one of its four neighbours has another. The picture's
// border stays 0, as neighbours are missing there.
KERNEL void DerivateLabels(const uint16_t* labels, int width, int height, uint8_t* edges) {
  std::fill_n(edges, width * height, uint8_t{0});
  for (int y = 1; y < height - 1; ++y) {
    const uint16_t* row = labels + y * width;
    for (int x = 1; x < width - 1; ++x) {
      const uint16_t label = row[x];
      edges[y * width + x] = (label != 0) & ((row[x - 1] != label) | (row[x + 1] != label) | (row[x - width] != label) |
                                             (row[x + width] != label));
    }
  }
}

KERNEL void ComputeImageDiff(const LabellingInputs& in, uint8_t* change) {
  // 99 mm apart is the same, 100 is not. Two missing depths are the same too, so such a pixel
  // counts as static.
  const auto isSame = [](int a, int b) { return std::abs(a - b) < SameDepth; };
  for (int y = 0; y < in.height; ++y) {
    const uint16_t* depth = in.depth + y * in.width;
    const uint16_t* previous = in.previousDepth + y * in.width;
    // In the first and last row the pixel's own row stands in for the missing one, which adds
    // nothing to isStatic.
    const uint16_t* above = y > 0 ? previous - in.width : previous;
    const uint16_t* below = y < in.height - 1 ? previous + in.width : previous;
    uint8_t* out = change + y * in.width;
    for (int x = 0; x < in.width; ++x) {
      const bool isStatic = isSame(depth[x], previous[x]);
      const bool isTracked = isStatic | isSame(depth[x], above[x]) | isSame(depth[x], below[x]);
      out[x] = static_cast<uint8_t>(isStatic * StaticPixel | isTracked * TrackedPixel);
    }
    // The side neighbours only add a bit to what the loop before has written, so they must come
    // after it. The bounds leave out the column without a neighbour.
    for (int x = 1; x < in.width; ++x)
      out[x] |= isSame(depth[x], previous[x - 1]) * TrackedPixel;
    for (int x = 0; x < in.width - 1; ++x)
      out[x] |= isSame(depth[x], previous[x + 1]) * TrackedPixel;
  }
}

}  // namespace KERNEL_PATH
