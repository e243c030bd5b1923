/*
 * Runs each kernel twice on the same input, once for either value of the switch in KERNEL_CALL,
 * and expects equal output. Frames supplies noise for unusual values and a drawn room for even
 * areas, edges and gaps. A separate test pins down the limit of CopyDepth with fixed numbers,
 * since two builds could agree on a wrong result.
 */
#include "SensorUtilities/Frames/FrameKernels.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>
#include <vector>

#include "SensorUtilities/Frames/LabelKernels.h"
#include "SensorUtilities/Maps/DownscaleKernels.h"

namespace {

constexpr int Width = 640;
constexpr int Height = 480;

// Noise over all values, and a room: a wall, a floor and a figure with a shadow.
std::vector<std::vector<uint16_t>> Frames() {
  std::vector<uint16_t> noise(Width * Height);
  std::mt19937 random(1);
  for (uint16_t& depth : noise)
    depth = static_cast<uint16_t>(random());
  std::vector<uint16_t> room(Width * Height);
  for (int y = 0; y < Height; ++y)
    for (int x = 0; x < Width; ++x) {
      // The floor comes out from under the wall at row 356, where 460800 / 116 = 3972, and is at
      // 1928 in the last row. Nearer the horizon the quotient exceeds 16 bits, so it is cut to
      // 4000 before the cast.
      const int floor = y > 240 ? 800 * 576 / (y - 240) : 4000;
      const bool isFigure = x > 250 && x < 333 && y > 100;
      const bool isShadow = x > 240 && x <= 250 && y > 100;
      room[y * Width + x] = static_cast<uint16_t>(isFigure ? 2100 + x % 7 : isShadow ? 0 : std::min(floor, 4000));
    }
  return {noise, room};
}

TEST(FrameKernelsTest, VectorAndScalarBuildsAgree) {
  std::vector<uint16_t> table(65536);
  // Filled from the back, so depth d maps to 65535 - d. With 65536 entries every 16-bit depth has
  // its place.
  std::iota(table.rbegin(), table.rend(), 0);
  for (const std::vector<uint16_t>& depth : Frames()) {
    const auto expectSame = [&](const char* name, auto kernel) {
      // Both start at 0, which UpscaleLabels requires, and pixels that a kernel leaves out compare
      // equal.
      std::vector<uint16_t> vector(Width * Height);
      std::vector<uint16_t> scalar(Width * Height);
      kernel(true, vector.data());
      kernel(false, scalar.data());
      EXPECT_EQ(scalar, vector) << name;
    };
    expectSame("CopyDepth", [&](bool useSSE, uint16_t* out) {
      // Three pixels less make the count odd, so whole vectors cannot cover it and the remainder
      // is tested too.
      KERNEL_CALL(useSSE, CopyDepth(depth.data(), out, Width * Height - 3, 10000));
    });
    expectSame("ConvertToShift", [&](bool useSSE, uint16_t* out) {
      KERNEL_CALL(useSSE, ConvertToShift(depth.data(), out, Width * Height - 3, table.data()));
    });
    for (const int factor : {2, 4, 8, 16})
      expectSame("DownscaleDepth", [&](bool useSSE, uint16_t* out) {
        KERNEL_CALL(useSSE, DownscaleDepth(depth.data(), out, Width, Height, factor, Height));
      });
    for (const int factor : {2, 4, 8}) {
      std::vector<uint16_t> labels(Width * Height);
      VectorPath::DownscaleDepth(depth.data(), labels.data(), Width, Height, factor, Height);
      // Turns coarse depths into labels 0 to 3 that change where the depth does: the figure's 2100
      // becomes 2, the wall's 4000 becomes 3 and the shadow stays 0.
      for (uint16_t& label : labels)
        label = label / 1024 % 4;
      expectSame("UpscaleLabels", [&](bool useSSE, uint16_t* out) {
        KERNEL_CALL(useSSE,
                    UpscaleLabels(labels.data(), Width / factor, Height / factor, factor, depth.data(), out, Width));
      });
    }
  }
}

TEST(FrameKernelsTest, RemovesWhatIsAboveTheMaximumInPlaceToo) {
  std::vector<uint16_t> depth(100, 10001);
  // The maximum itself must stay; only what is greater becomes 0.
  depth[3] = 10000;
  std::vector<uint16_t> expected(100);
  expected[3] = 10000;
  VectorPath::CopyDepth(depth.data(), depth.data(), 100, 10000);
  EXPECT_EQ(expected, depth);
}

}  // namespace
