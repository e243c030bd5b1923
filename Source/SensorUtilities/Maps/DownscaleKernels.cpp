/*
 * Shrinks a depth map by copying samples without averaging, so no depth arises that the source did
 * not contain.
 */
#include "SensorUtilities/Maps/DownscaleKernels.h"

#include <algorithm>
#include <cstddef>

namespace KERNEL_PATH {

KERNEL void DownscaleDepth(const uint16_t* source, uint16_t* destination, int width, int height, int factor,
                           int maxRows) {
  // Rounded up, so a partial block at the edge still gives a sample: 641 columns at factor 2
  // become 321.
  const int columns = (width + factor - 1) / factor;
  const int rows = std::min((height + factor - 1) / factor, maxRows);
  for (int y = 0; y < rows; ++y) {
    const uint16_t* row = source + static_cast<std::ptrdiff_t>(y) * factor * width;
    // The compiler only vectorises a step that it knows.
    if (factor == 2)
      for (int x = 0; x < columns; ++x)
        destination[x] = row[2 * x];
    else if (factor == 4)
      for (int x = 0; x < columns; ++x)
        destination[x] = row[4 * x];
    else
      for (int x = 0; x < columns; ++x)
        destination[x] = row[factor * x];
    // Output rows are packed without padding.
    destination += columns;
  }
}

}  // namespace KERNEL_PATH
