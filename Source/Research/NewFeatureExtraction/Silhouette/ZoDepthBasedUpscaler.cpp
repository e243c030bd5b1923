/*
 * Enlarges a coarse map of body labels to the resolution of a depth picture, letting depth decide
 * where one part ends and the next begins. Upscale first marks the user's pixels Unknown and the
 * others Invalid, and hides the depth of the others. Then each block of fine pixels takes labels
 * from the coarse pixels at its corners, if their depths are close enough; a pixel that matches
 * none keeps its first mark.
 */
#include "Research/NewFeatureExtraction/Silhouette/ZoDepthBasedUpscaler.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <utility>

#include "SensorUtilities/Reports/Log.h"

namespace {

constexpr int DepthThresholdMm = 100;
constexpr int InnerBlockSize = 2;  // whatever the scale

// A coarse pixel, with the depth of the fine pixel at its place.
struct BlockCorner {
  BodyLabel label;
  int depth;
};

// The fine pixels from one coarse pixel to the next.
struct FineBlock {
  int x;
  int y;
  int size;
};

// For corners that disagree. With corners at 2000 and 2080 mm, a pixel at 2050 takes the second,
// 30 mm away against 50. One at 2200 is 100 mm or more from both and is left alone. On a tie the
// earlier corner wins.
template <size_t N>
void TakeNearestCorner(const std::array<BlockCorner, N>& corners, const FineBlock& block, ConstMap depth,
                       Array2D<BodyLabel>& labels) {
  for (int y = block.y; y < block.y + block.size; ++y) {
    for (int x = block.x; x < block.x + block.size; ++x) {
      // A depth of 0 would otherwise match a corner that has no depth either.
      if (depth(x, y) == 0) continue;
      int nearest = DepthThresholdMm;
      for (const BlockCorner& corner : corners) {
        const int difference = std::abs(depth(x, y) - corner.depth);
        if (difference >= nearest) continue;
        nearest = difference;
        labels(x, y) = corner.label;
      }
    }
  }
}

// For corners that agree, a pixel anywhere between their depths will do, even far from each:
// corners at 2000 and 2500 mm let 2250 pass. Pixels with depth 0 never pass, as an unsigned bound
// can't lie below 0.
template <size_t N>
void TakeCommonLabel(const std::array<BlockCorner, N>& corners, const FineBlock& block, ConstMap depth,
                     Array2D<BodyLabel>& labels) {
  const auto [nearest, farthest] = std::ranges::minmax(corners, {}, &BlockCorner::depth);
  // The bounds wrap round, so that a corner without depth lets no pixel pass.
  const auto low = static_cast<uint16_t>(nearest.depth - DepthThresholdMm);
  const auto high = static_cast<uint16_t>(farthest.depth + DepthThresholdMm);
  // For a corner with depth 0, low is 65436, above high for ordinary depths.
  if (low >= high) return;
  for (int y = block.y; y < block.y + block.size; ++y)
    for (int x = block.x; x < block.x + block.size; ++x)
      if (low < depth(x, y) && depth(x, y) < high) labels(x, y) = corners[0].label;
}

template <size_t N>
void LabelBlock(const std::array<BlockCorner, N>& corners, const FineBlock& block, ConstMap depth,
                Array2D<BodyLabel>& labels) {
  if (std::ranges::all_of(corners, [&](const BlockCorner& corner) { return corner.label == corners[0].label; }))
    TakeCommonLabel(corners, block, depth, labels);
  else
    TakeNearestCorner(corners, block, depth, labels);
}

// Blocks in the last column and row have no coarse neighbour within the box, so they use two
// corners, and the very last block one.
void LabelBlocks(const BodyLabelMap& coarse, int scale, ConstMap depth, Array2D<BodyLabel>& labels) {
  const auto corner = [&](int x, int y) { return BlockCorner{coarse.map(x, y), depth(x * scale, y * scale)}; };
  const auto wholeBlock = [&](int x, int y) { return FineBlock{x * scale, y * scale, scale}; };
  const auto [minX, minY, maxX, maxY] = coarse.box;

  for (int y = minY; y < maxY; ++y) {
    for (int x = minX; x < maxX; ++x) {
      LabelBlock(std::array{corner(x, y), corner(x + 1, y), corner(x, y + 1), corner(x + 1, y + 1)},
                 {x * scale, y * scale, InnerBlockSize}, depth, labels);
      // Comes after the block, so the coarse pixel's own place has its label whatever the depth
      // there.
      labels(x * scale, y * scale) = coarse.map(x, y);
    }
    LabelBlock(std::array{corner(maxX, y), corner(maxX, y + 1)}, wholeBlock(maxX, y), depth, labels);
  }
  for (int x = minX; x < maxX; ++x)
    LabelBlock(std::array{corner(x, maxY), corner(x + 1, maxY)}, wholeBlock(x, maxY), depth, labels);
  LabelBlock(std::array{corner(maxX, maxY)}, wholeBlock(maxX, maxY), depth, labels);
}

}  // namespace

void ZoDepthBasedUpscaler::Upscale(const BodyLabelMap& coarse, ConstMap depth, ConstMap userIds, int userId,
                                   BodyLabelMap& fine) {
  // An empty box tells the caller that there are no labels, and it stays so on both early returns
  // below, where the map is not touched.
  fine.box = {};
  if (coarse.box.IsEmpty()) return;
  const int scale = depth.Width() / coarse.map.Columns();
  // Happens when the depth picture is narrower than the coarse map. It is reported once for each
  // upscaler, not on each frame.
  if (scale < 1) {
    if (!std::exchange(m_bInvalidDataReported, true))
      ReportError("FeatureExtractor", "ZoDepthBasedUpscaler: Invalid data");
    return;
  }
  const Rect2D& box = coarse.box;
  // Maxima are inclusive: at scale 2, columns 10 to 19 become 20 to 39, as (19 + 1) * 2 - 1 = 39.
  fine.box = {box.minX * scale, box.minY * scale, (box.maxX + 1) * scale - 1, (box.maxY + 1) * scale - 1};
  if (scale == 1) {
    fine.map = coarse.map;
    return;
  }
  PrepareInputs(depth, userIds, userId, fine);
  LabelBlocks(coarse, scale, m_maskedDepth, fine.map);
}

// Writes only within fine.box, so that has to be set before, and readers of the result should keep
// to it.
void ZoDepthBasedUpscaler::PrepareInputs(ConstMap depth, ConstMap userIds, int userId, BodyLabelMap& fine) {
  fine.map.Resize(depth.Height(), depth.Width());
  m_maskedDepth.Resize(depth.Height(), depth.Width());
  const Rect2D box = fine.box;
  for (int y = box.minY; y <= box.maxY; ++y) {
    const uint16_t* idRow = userIds.Row(y);
    const uint16_t* depthRow = depth.Row(y);
    BodyLabel* labelRow = fine.map.Row(y);
    uint16_t* maskedRow = m_maskedDepth.Row(y);
    for (int x = box.minX; x <= box.maxX; ++x) {
      const bool isUser = idRow[x] == userId;
      const uint16_t pixelDepth = depthRow[x];
      labelRow[x] = isUser ? BodyLabel::Unknown : BodyLabel::Invalid;
      maskedRow[x] = isUser ? pixelDepth : 0;
    }
  }
}
