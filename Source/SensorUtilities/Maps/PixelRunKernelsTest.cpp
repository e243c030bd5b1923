/*
 * Runs the linking and the marking kernel over random maps by both paths and demands equal bytes.
 * It proves agreement between the paths, not that the flags are right.
 */
#include "SensorUtilities/Maps/PixelRunKernels.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "SensorUtilities/Maps/Array2D.h"

TEST(PixelRunKernelsTest, BothPathsGiveTheSameBytes) {
  std::mt19937 random(1);
  // LinkPixels takes pixel 0 alone and then blocks of 32. 33 columns make one exact block, while
  // for 100 the last block is moved back from 97 to 68.
  for (const int columns : {1, 31, 32, 33, 100, 160}) {
    constexpr int Rows = 20, Stride = 160;
    Array2D<uint16_t> values(Rows, Stride), second(Rows, Stride);
    for (uint16_t& value : values)
      value = random() % 4 ? 65535 - random() % 100 : random() % 100;
    for (uint16_t& value : second)
      value = random();
    for (const uint16_t* secondValues : {static_cast<uint16_t*>(nullptr), second.Data()})
      for (const int threshold : {-1, 0, 50, 100'000}) {
        const LinkedMap map{values.Data(), secondValues, Stride, columns, Rows, threshold, 20'000};
        Array2D<uint8_t> links[2], marks[2];
        for (const bool vector : {false, true}) {
          // The extra row stays zero, since MarkRuns reads the links above its first row.
          links[vector].Assign(Rows + 1, 192, 0);
          marks[vector].Assign(Rows, 192, 0);
          KERNEL_CALL(vector, LinkPixels(map, links[vector].Row(1), 192));
          KERNEL_CALL(vector, MarkRuns(links[vector].Row(1), marks[vector].Data(), 192, Rows));
        }
        EXPECT_TRUE(std::ranges::equal(links[0], links[1])) << columns << " columns, threshold " << threshold;
        EXPECT_TRUE(std::ranges::equal(marks[0], marks[1])) << columns << " columns, threshold " << threshold;
      }
  }
}
