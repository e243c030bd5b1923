/*
 * Finds a pixel's label from the four coarse cells at and to the right of and below it, using
 * depth to decide whether a cell belongs to the same surface.
 */
#include "SensorUtilities/Maps/LabelLookup.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>

uint16_t LookupLabelWithDepthCheck(ConstMap labels, ConstMap depth, Pixel pixel, int toleranceMm,
                                   uint16_t defaultLabel) {
  const int pixelDepth = depth.ValueOrZero(pixel.x, pixel.y);
  // A pixel outside the map also reads as 0 here. A label map wider than the depth map would make
  // the ratio below 0.
  if (pixelDepth == 0 || labels.Empty() || labels.Width() > depth.Width()) return defaultLabel;

  // The base-2 logarithm of the ratio: 640 / 160 = 4 has 3 bits, so the shift is 2.
  const int shift = static_cast<int>(std::bit_width(static_cast<unsigned>(depth.Width() / labels.Width()))) - 1;
  const int left = std::min(pixel.x >> shift, labels.Width() - 1), right = std::min(left + 1, labels.Width() - 1);
  const int top = std::min(pixel.y >> shift, labels.Height() - 1), bottom = std::min(top + 1, labels.Height() - 1);
  // A cell's depth is that of its top-left pixel.
  const auto depthOfCell = [&](int x, int y) -> int { return depth.ValueOrZero(x << shift, y << shift); };
  const std::array cellLabels{labels(left, top), labels(right, top), labels(left, bottom), labels(right, bottom)};
  const std::array cellDepths{depthOfCell(left, top), depthOfCell(right, top), depthOfCell(left, bottom),
                              depthOfCell(right, bottom)};

  if (std::ranges::count(cellLabels, cellLabels[0]) == 4) {
    // In 16 bits on purpose: next to a cell without depth the lower bound wraps round, and nothing passes.
    const auto low = static_cast<uint16_t>(std::ranges::min(cellDepths) - toleranceMm);
    // Both bounds are exclusive: cells from 2000 to 2050 with a tolerance of 100 accept 1901 to
    // 2149.
    const auto high = static_cast<uint16_t>(std::ranges::max(cellDepths) + toleranceMm);
    return low < pixelDepth && pixelDepth < high ? cellLabels[0] : defaultLabel;
  }

  uint16_t label = defaultLabel;
  // Starting at the tolerance rejects cells that far away or farther; on a tie the earlier cell
  // wins.
  int nearest = toleranceMm;
  for (size_t cell = 0; cell < cellLabels.size(); ++cell) {
    const int difference = std::abs(pixelDepth - cellDepths[cell]);
    if (difference < nearest) {
      nearest = difference;
      label = cellLabels[cell];
    }
  }
  return label;
}
