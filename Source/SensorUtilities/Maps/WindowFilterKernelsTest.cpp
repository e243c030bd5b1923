/*
 * Compares the window filters with a slow reference that visits each pixel of each window.
 * Filtered runs a kernel by the chosen path, and Expected builds the whole destination, including
 * the zeroed columns beside the rectangle. Both start from maps full of Untouched, so a write in
 * the wrong place shows up as well as a wrong value. BoxMinFilter is held against the same
 * reference.
 */
#include "SensorUtilities/Maps/WindowFilterKernels.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/BoxMinFilter.h"

namespace {

using Map = Array2D<uint16_t>;

constexpr uint16_t Untouched = 777;

Map Filtered(const Map& source, const Rect2D& rectangle, int width, int height, bool maximum, bool vector) {
  Map result(source.Rows(), source.Columns(), Untouched);
  if (maximum)
    KERNEL_CALL(vector, DepthRowKernelSSEMax(source.Data(), result.Data(), source.Columns(), rectangle, width, height));
  else
    KERNEL_CALL(vector, DepthRowKernelSSE(source.Data(), result.Data(), source.Columns(), rectangle, width, height));
  return result;
}

// Pixel by pixel.
Map Expected(const Map& source, const Rect2D& rectangle, int width, int height, bool maximum) {
  Map result(source.Rows(), source.Columns(), Untouched);
  for (int y = rectangle.minY; y <= rectangle.maxY; ++y)
    for (int x = rectangle.minX / 8 * 8; x <= (rectangle.maxX | 7); ++x) {
      result(x, y) = 0;
      if (!rectangle.Contains(x, y)) continue;
      // The pixel itself is part of its window, so it is a valid start for either extreme.
      result(x, y) = source(x, y);
      const Rect2D window{x - width / 2, y - height / 2, x + (width - 1) / 2, y + height / 2};
      const Rect2D inside = window.ClippedTo(rectangle);
      for (int row = inside.minY; row <= inside.maxY; ++row)
        for (int column = inside.minX; column <= inside.maxX; ++column)
          result(x, y) =
              maximum ? std::max(result(x, y), source(column, row)) : std::min(result(x, y), source(column, row));
    }
  return result;
}

// Values stay below 32768, the range in which the kernels' signed comparison keeps their order.
Map RandomMap(int rows, int columns, std::mt19937& random) {
  Map map(rows, columns);
  for (uint16_t& value : map)
    value = random() % 32768;
  return map;
}

}  // namespace

TEST(WindowFilterKernelsTest, GiveTheExtremesOfTheWindowInBothPaths) {
  std::mt19937 random(3);
  for (int round = 0; round < 60; ++round) {
    // Both widths are multiples of 8, as the kernels demand. 648 columns need stretches of 320,
    // 320 and 8, so seams are tested; 48 fit into one.
    const Map source = RandomMap(9, round % 2 ? 48 : 648, random);
    Rect2D rectangle = Rect2D::Whole(source.Columns(), source.Rows());
    // The first ten rounds filter the whole map, the others a rectangle spanned by two random
    // pixels, which may be as small as one pixel.
    if (round >= 10) {
      rectangle = {};
      rectangle.Add(random() % source.Columns(), random() % source.Rows());
      rectangle.Add(random() % source.Columns(), random() % source.Rows());
    }
    for (const auto& [width, height] : {std::pair{3, 3}, {4, 3}, {3, 5}, {4, 5}, {5, 5}, {6, 5}})
      for (const bool maximum : {false, true})
        for (const bool vector : {false, true})
          ASSERT_TRUE(std::ranges::equal(Filtered(source, rectangle, width, height, maximum, vector),
                                         Expected(source, rectangle, width, height, maximum)))
              << width << "x" << height << (maximum ? " maximum" : " minimum") << ", columns " << rectangle.minX
              << " to " << rectangle.maxX;
  }
}

TEST(WindowFilterKernelsTest, LeaveTheDestinationAloneWhenTheyCannotFilterIt) {
  std::mt19937 random(4);
  // Each case breaks one condition: 50 is no multiple of 8, two windows have no filter, and the
  // last rectangle ends a row above its start.
  const struct {
    const char* name;
    int columns;
    Rect2D rectangle;
    int width, height;
  } cases[] = {
      {"stride", 50, Rect2D::Whole(50, 9), 3, 3},
      {"window 5x3", 48, Rect2D::Whole(48, 9), 5, 3},
      {"window 7x5", 48, Rect2D::Whole(48, 9), 7, 5},
      {"no rows", 48, {0, 5, 47, 4}, 3, 3},
  };
  for (const auto& [name, columns, rectangle, width, height] : cases)
    for (const bool vector : {false, true}) {
      const Map result = Filtered(RandomMap(9, columns, random), rectangle, width, height, false, vector);
      EXPECT_EQ(std::ranges::count(result, Untouched), result.Count()) << name;
    }
}

TEST(BoxMinFilterTest, AgreesWithTheKernelOfTheSameWindow) {
  std::mt19937 random(5);
  const Map source = RandomMap(30, 40, random);
  const Rect2D region{3, 1, 38, 28};
  Map result(30, 40, Untouched);
  // Offsets from -2 to 2 are the reach of a window of width and height 5.
  BoxMinFilter({-2, -2, 2, 2}, source, region, result.Data());
  const Map expected = Expected(source, region, 5, 5, false);
  // Unlike the kernels, BoxMinFilter writes no zeros beside the region, so there the map must
  // still be Untouched.
  for (int y = 0; y < 30; ++y)
    for (int x = 0; x < 40; ++x)
      ASSERT_EQ(result(x, y), region.Contains(x, y) ? expected(x, y) : Untouched);

  // A window from 1 to 0 holds no columns, and the minimum of nothing is the largest 16-bit value.
  BoxMinFilter({1, 0, 0, 0}, source, region, result.Data());
  EXPECT_EQ(result(10, 10), 65535);
}
