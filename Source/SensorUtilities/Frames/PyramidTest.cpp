/*
 * Checks which source pixels and levels derived maps come from, and when GetLevel refuses. Fill
 * numbers the native pixels in row order, so a derived value tells where it was taken from.
 */
#include "SensorUtilities/Frames/Pyramid.h"

#include <gtest/gtest.h>

#include "SensorUtilities/Frames/MapMetaData.h"
#include "SensorUtilities/Reports/SensorError.h"

namespace {

// Every pixel tells its place in the native map.
void Fill(ShiftPyramid& pyramid, int resolution) {
  pyramid.SetNativeLevel(resolution);
  Array2D<uint16_t>& map = pyramid.BeginFill();
  // The largest map has 1310720 pixels, too many for 16 bits, so the numbers wrap there; at
  // 160x120 they stay exact.
  for (int i = 0; i < map.Count(); ++i)
    map[i] = static_cast<uint16_t>(i % 65521);
  pyramid.EndFill();
}

TEST(PyramidTest, KeepsTheTopLeftPixelOfEachBlock) {
  ShiftPyramid pyramid;
  Fill(pyramid, 2);
  // Pixel (3, 2) of this 40x30 map must hold 8 * 160 + 12 = 1292.
  const Array2D<uint16_t>& coarse = pyramid.GetLevel(0);
  ASSERT_EQ(30, coarse.Rows());
  ASSERT_EQ(40, coarse.Columns());
  for (int y = 0; y < 30; ++y)
    for (int x = 0; x < 40; ++x)
      ASSERT_EQ(4 * y * 160 + 4 * x, coarse(x, y));
}

TEST(PyramidTest, DerivesFromTheNearestFinerLevelOncePerFill) {
  ShiftPyramid pyramid;
  Fill(pyramid, 2);
  // The marked pixel shows that level 0 is derived from level 1 and not from the native one, where
  // it is 0.
  pyramid.GetLevel(1)(0, 0) = 777;
  EXPECT_EQ(777, pyramid.GetLevel(0)(0, 0));
  // The new fill outdates both derived levels, so the 777 is gone.
  pyramid.BeginFill().Fill(5);
  pyramid.EndFill();
  EXPECT_EQ(5, pyramid.GetLevel(0)(0, 0));
}

TEST(PyramidTest, RefusesWhatItDoesNotHave) {
  ShiftPyramid pyramid;
  EXPECT_THROW(pyramid.GetLevel(0), SensorError) << "no native level";
  pyramid.SetNativeLevel(2);
  EXPECT_THROW(pyramid.GetLevel(2), SensorError) << "not filled";
  pyramid.EndFill();
  EXPECT_NO_THROW(pyramid.GetLevel(2));
  EXPECT_THROW(pyramid.GetLevel(3), SensorError) << "finer";
}

// Half of 1024 rows is more than 480: both kinds of map are cut to the same size.
TEST(PyramidTest, CutsTheLargestFormatToTheTable) {
  ShiftPyramid shift;
  Fill(shift, 5);
  DepthPyramid depth;
  depth.SetNativeLevel(5);
  // Depth maps get no buffer from SetNativeLevel, so the copy from empty metadata allocates one.
  CopyDepthMetaData(depth.BeginFill(), xn::DepthMetaData(), 1280, 1024);
  std::copy_n(shift.GetLevel(5).Data(), 1280 * 1024, depth.BeginFill().WritableData());
  depth.EndFill();
  for (int resolution = 4; resolution >= 0; --resolution) {
    const Array2D<uint16_t>& shiftMap = shift.GetLevel(resolution);
    const xn::DepthMetaData& depthMap = depth.GetLevel(resolution);
    ASSERT_EQ(ResolutionHeights[resolution], shiftMap.Rows());
    ASSERT_EQ(ResolutionHeights[resolution], static_cast<int>(depthMap.YRes()));
    ASSERT_EQ(ResolutionWidths[resolution], static_cast<int>(depthMap.XRes()));
    EXPECT_TRUE(std::equal(shiftMap.begin(), shiftMap.end(), depthMap.Data()));
  }
}

}  // namespace
