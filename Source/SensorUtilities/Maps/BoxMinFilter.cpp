/*
 * Computes a sliding minimum by scanning the clipped window afresh for each pixel of the region.
 * The destination must not be the source, since later windows still read the original values.
 */
#include "SensorUtilities/Maps/BoxMinFilter.h"

#include <algorithm>
#include <limits>

void BoxMinFilter(const Rect2D& window, const Array2D<uint16_t>& source, const Rect2D& region, uint16_t* destination) {
  for (int y = region.minY; y <= region.maxY; ++y)
    for (int x = region.minX; x <= region.maxX; ++x) {
      // With offsets -1 to 1, the region's top-left pixel sees only 2 x 2 values.
      const Rect2D inside =
          Rect2D{x + window.minX, y + window.minY, x + window.maxX, y + window.maxY}.ClippedTo(region);
      uint16_t smallest = std::numeric_limits<uint16_t>::max();
      for (int row = inside.minY; row <= inside.maxY; ++row)
        for (int column = inside.minX; column <= inside.maxX; ++column)
          smallest = std::min(smallest, source(column, row));
      destination[y * source.Columns() + x] = smallest;
    }
}
