/*
 * Checks the label lookup on a 4 x 4 depth map under 2 x 2 label cells, with cases on either side
 * of each limit.
 */
#include "SensorUtilities/Maps/LabelLookup.h"

#include <gtest/gtest.h>

#include <array>

namespace {

TEST(LabelLookupTest, APixelTakesTheLabelOfACellAtItsOwnDepth) {
  // Differs from all labels used, 0 included, so a default cannot pass for a found label.
  constexpr uint16_t None = 9;
  const struct {
    const char* name;
    std::array<uint16_t, 4> labels, cellDepths;
    uint16_t depth, expected;
    // Lies between the sampled pixels, so setting its depth leaves the cell depths alone.
    Pixel pixel{1, 1};
  } cases[] = {{"inside one surface", {1, 1, 1, 1}, {2000, 2050, 2000, 2000}, 2149, 1},
               {"a hole in it", {1, 1, 1, 1}, {2000, 2050, 2000, 2000}, 2150, None},
               {"beside a cell without depth", {1, 1, 1, 1}, {2000, 0, 2000, 2000}, 2000, None},
               {"the nearest", {0, 1, 0, 2}, {3000, 2000, 3000, 2050}, 2030, 2},
               {"the first of two", {0, 1, 0, 2}, {3000, 2000, 3000, 2050}, 2025, 1},
               {"none is near", {0, 1, 0, 2}, {3000, 2000, 3000, 2050}, 2150, None},
               {"no depth", {0, 1, 0, 2}, {3000, 0, 3000, 2050}, 0, None},
               {"the last cell", {0, 1, 0, 2}, {3000, 2000, 3000, 2050}, 2000, 2, {3, 3}}};
  for (const auto& c : cases) {
    std::array<uint16_t, 16> pixels{};
    const MapView<uint16_t> depth(pixels.data(), 4, 4);
    // Cells 0 to 3 are sampled at (0, 0), (2, 0), (0, 2) and (2, 2).
    for (int cell = 0; cell < 4; ++cell)
      depth(cell % 2 * 2, cell / 2 * 2) = c.cellDepths[cell];
    depth(c.pixel.x, c.pixel.y) = c.depth;
    const ConstMap labels(c.labels.data(), 2, 2);
    EXPECT_EQ(LookupLabelWithDepthCheck(labels, depth, c.pixel, 100, None), c.expected) << c.name;
    // Outside the map on both axes, so the default is due whatever the cells hold.
    EXPECT_EQ(LookupLabelWithDepthCheck(labels, depth, {4, -1}, 100, None), None);
  }
}

}  // namespace
