/*
 * Computes moving minimums and maximums over a rectangle of a map. FilterWindow turns the window
 * size given at run time into a Filter with fixed loop bounds. Filter then reduces each row's
 * window vertically into a small buffer and that buffer horizontally into the destination. Values
 * are compared as signed 16-bit numbers, so they must stay below 32768.
 */
#include "SensorUtilities/Maps/WindowFilterKernels.h"

#include <algorithm>
#include <cstddef>

namespace KERNEL_PATH {
namespace {

// What the windows take of their values. "Neutral" stands for pixels outside the rectangle.
struct Minimum {
  static constexpr int16_t Neutral = 32767;
  static int16_t Of(int16_t a, int16_t b) { return a < b ? a : b; }
};
struct Maximum {
  // Neutral because no value is negative.
  static constexpr int16_t Neutral = 0;
  static int16_t Of(int16_t a, int16_t b) { return a > b ? a : b; }
};

// Combines the rows of the window first, and then the columns of the result, a stretch of the row at a time.
template <class Operation, int Width, int Height>
[[gnu::always_inline]] inline void Filter(const int16_t* source, int16_t* __restrict destination, std::ptrdiff_t stride,
                                          const Rect2D& rectangle) {
  constexpr int Stretch = 320;
  constexpr int Before = Width / 2;
  constexpr int After = (Width - 1) / 2;
  // Writing covers whole groups of 8 columns: a rectangle from 13 to 21 writes 8 to 23, of which 8
  // to 12 and 22 to 23 become 0.
  const int firstWritten = rectangle.minX / 8 * 8;
  const int endWritten = (rectangle.maxX | 7) + 1;
  for (int y = rectangle.minY; y <= rectangle.maxY; ++y) {
    const int16_t* rows[Height];
    // Rows beyond the rectangle are replaced by its edge row, which repeats a value already in the
    // window and so cannot change the result.
    for (int i = 0; i < Height; ++i)
      rows[i] = source + std::clamp(y + i - Height / 2, rectangle.minY, rectangle.maxY) * stride;
    // Source and destination must be different maps, because the following rows still read source
    // rows that are finished here.
    int16_t* out = destination + y * stride;
    for (int first = rectangle.minX; first <= rectangle.maxX; first += Stretch) {
      const int count = std::min(Stretch, rectangle.maxX + 1 - first);
      // At a seam between stretches the real neighbours are read; only columns beyond the
      // rectangle are filled with the neutral value.
      const int begin = std::max(first - Before, rectangle.minX);
      const int end = std::min(first + count + After, rectangle.maxX + 1);
      int16_t columns[Before + Stretch + After];
      std::fill_n(columns, begin - (first - Before), Operation::Neutral);
      std::fill(columns + (end - first + Before), columns + (count + Before + After), Operation::Neutral);
      for (int x = begin; x < end; ++x) {
        int16_t value = rows[0][x];
        for (int i = 1; i < Height; ++i)
          value = Operation::Of(value, rows[i][x]);
        columns[x - first + Before] = value;
      }
      // Entry x of the buffer is source column first + x - Before, the left end of the window for
      // output column first + x.
      for (int x = 0; x < count; ++x) {
        int16_t value = columns[x];
        for (int i = 1; i < Width; ++i)
          value = Operation::Of(value, columns[x + i]);
        out[first + x] = value;
      }
    }
    std::fill(out + firstWritten, out + rectangle.minX, 0);
    std::fill(out + rectangle.maxX + 1, out + endWritten, 0);
  }
}

template <class Operation>
[[gnu::always_inline]] inline void FilterWindow(const uint16_t* source, uint16_t* destination, int stride,
                                                const Rect2D& rectangle, int width, int height) {
  // With a stride that is a multiple of 8, rounding the right edge up never runs into the next
  // row.
  if (stride % 8 != 0 || rectangle.IsEmpty()) return;
  const auto* from = reinterpret_cast<const int16_t*>(source);
  auto* to = reinterpret_cast<int16_t*>(destination);
  if (height == 3 && width == 3) Filter<Operation, 3, 3>(from, to, stride, rectangle);
  if (height == 3 && width == 4) Filter<Operation, 4, 3>(from, to, stride, rectangle);
  if (height == 5 && width == 3) Filter<Operation, 3, 5>(from, to, stride, rectangle);
  if (height == 5 && width == 4) Filter<Operation, 4, 5>(from, to, stride, rectangle);
  if (height == 5 && width == 5) Filter<Operation, 5, 5>(from, to, stride, rectangle);
  if (height == 5 && width == 6) Filter<Operation, 6, 5>(from, to, stride, rectangle);
}

}  // namespace

KERNEL void DepthRowKernelSSE(const uint16_t* source, uint16_t* destination, int stride, const Rect2D& rectangle,
                              int windowWidth, int windowHeight) {
  FilterWindow<Minimum>(source, destination, stride, rectangle, windowWidth, windowHeight);
}

KERNEL void DepthRowKernelSSEMax(const uint16_t* source, uint16_t* destination, int stride, const Rect2D& rectangle,
                                 int windowWidth, int windowHeight) {
  FilterWindow<Maximum>(source, destination, stride, rectangle, windowWidth, windowHeight);
}

}  // namespace KERNEL_PATH
