/*
 * Works through whole maps pixel by pixel for the labelling: DepthForCC prepares the depths and
 * shifts by which pixels are joined, DerivateLabels marks the borders in the finished labels, and
 * ComputeImageDiff compares the depth with the frame before. Conditions are mostly written as
 * masks instead of branches, so that the loops suit vector registers. The outputs are declared
 * __restrict and so must not overlap what is read.
 */
#include "SceneAnalysis/Components/LabellingKernels.h"

#include <algorithm>

#include "SensorUtilities/Maps/LaneMask.h"

namespace KERNEL_PATH {

namespace {

constexpr uint16_t UserRangeEndMm = 4500;     // what is at that depth or beyond can be nobody
constexpr uint16_t BackgroundShift = 1500;    // for shifts what BackgroundLayer is for depths
constexpr uint16_t ChangedDepthStepMm = 100;  // what differs by less did not change

// The difference has 16 bits like the values, so that as many pixels as possible go through a register.
inline uint16_t Difference(uint16_t a, uint16_t b) {
  // The smaller is taken from the larger because 16 bits without sign would wrap: 2000 - 2100
  // would be 65436 instead of 100.
  return static_cast<uint16_t>(std::max(a, b) - std::min(a, b));
}

}  // namespace

KERNEL void DepthForCC(const LabellingInputs& in, const Rect2D& region, uint16_t* __restrict depth,
                       uint16_t* __restrict shift) {
  // The loop below writes inside the region alone, so the rest has to be cleared here.
  std::fill_n(depth, in.width * in.height, uint16_t{0});
  std::fill_n(shift, in.width * in.height, uint16_t{0});
  for (int y = region.minY; y <= region.maxY; ++y) {
    const int row = y * in.width + region.minX;
    const uint16_t* inDepth = in.depth + row;
    const uint16_t* inShift = in.shift + row;
    const uint16_t* previousDepth = in.previousDepth + row;
    const uint16_t* previousLabels = in.previousLabels + row;
    const uint16_t* foreground = in.foreground + row;
    for (int i = 0; i < region.Width(); ++i) {
      const uint16_t d = inDepth[i];
      const uint16_t s = inShift[i];
      // A pixel that had no depth before is not put to the background, since nothing tells yet
      // what it is.
      const uint16_t isBackground =
          MaskIf(foreground[i] == 0) & MaskIf(previousLabels[i] == 0) & MaskIf(previousDepth[i] != 0);
      const uint16_t isNear = MaskIf(d < UserRangeEndMm);
      // The layers cannot meet: depths stay below 4500, background lies from 5001 to 9499, holes
      // are at 10000. At 2000 mm a background pixel gets 7000, and a hole passes the range test
      // because 0 is below 4500.
      depth[row + i] = isNear & Select(MaskIf(d != 0), d + (isBackground & BackgroundLayer), 2 * BackgroundLayer);
      // Range is judged by depth here too. A pixel at 300 mm without shift gets 3000, the same as
      // a hole.
      shift[row + i] = isNear & Select(MaskIf(s != 0), s + (isBackground & BackgroundShift), 2 * BackgroundShift);
    }
  }
  if (!in.floor) return;
  const uint16_t* floor = in.floor;
  for (int i = 0; i < in.width * in.height; ++i) {
    depth[i] &= MaskIf(floor[i] == 0);
    shift[i] &= MaskIf(floor[i] == 0);
  }
}

KERNEL void DerivateLabels(const uint16_t* labels, int width, int height, uint8_t* __restrict edges) {
  std::fill_n(edges, width * height, uint8_t{0});
  // The outermost rows and columns keep their 0, so all four neighbours are inside the picture.
  for (int y = 1; y < height - 1; ++y) {
    const uint16_t* row = labels + y * width;
    for (int x = 1; x < width - 1; ++x) {
      const uint16_t label = row[x];
      edges[y * width + x] = (label != 0) & ((row[x - 1] != label) | (row[x + 1] != label) | (row[x - width] != label) |
                                             (row[x + width] != label));
    }
  }
}

KERNEL void ComputeImageDiff(const LabellingInputs& in, uint8_t* __restrict change) {
  const uint16_t* depth = in.depth;
  const uint16_t* previous = in.previousDepth;
  const auto compare = [&](int pixel, int left, int right, int above, int below) {
    const uint16_t d = depth[pixel];
    const uint16_t inPlace = Difference(d, previous[pixel]);
    const uint16_t beside = std::min(Difference(d, previous[left]), Difference(d, previous[right]));
    const uint16_t over = std::min(Difference(d, previous[above]), Difference(d, previous[below]));
    // In place is among the candidates, so a static pixel is tracked too. With 2000 now, 2150
    // before and 2060 before on its left, the differences are 150 and 60: tracked, not static. No
    // depth in both frames counts as static.
    const uint16_t nearest = std::min(inPlace, std::min(beside, over));
    return static_cast<uint8_t>((MaskIf(inPlace < ChangedDepthStepMm) & StaticPixel) |
                                (MaskIf(nearest < ChangedDepthStepMm) & TrackedPixel));
  };
  // The picture as one long row; along its edges there are fewer neighbours.
  const int width = in.width;
  const int count = in.width * in.height;
  // In the first and last column, left or right is a pixel of another row. Those results are wrong
  // for a moment and are replaced below, so the edges must come after this loop.
  for (int i = width; i < count - width; ++i)
    change[i] = compare(i, i - 1, i + 1, i - width, i + width);
  const auto compareAtEdge = [&](int x, int y) {
    const int i = y * width + x;
    // A missing neighbour is replaced by the pixel itself, which adds nothing to the minimum, as
    // the difference in place is in it already.
    change[i] = compare(i, x > 0 ? i - 1 : i, x < width - 1 ? i + 1 : i, y > 0 ? i - width : i,
                        y < in.height - 1 ? i + width : i);
  };
  for (int x = 0; x < width; ++x) {
    compareAtEdge(x, 0);
    compareAtEdge(x, in.height - 1);
  }
  for (int y = 0; y < in.height; ++y) {
    compareAtEdge(0, y);
    compareAtEdge(width - 1, y);
  }
}

}  // namespace KERNEL_PATH
