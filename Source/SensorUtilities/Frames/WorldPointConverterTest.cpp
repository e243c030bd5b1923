/*
 * Tests WorldPointConverter in two ways: with optics chosen so that the expected numbers can be
 * worked out by hand, and with the node of a MockDepth. The cases cover the tables, the way to
 * millimetres and back, the limits of the accepted optics, and how the whole-number conversions
 * differ from the float ones.
 */
#include "SensorUtilities/Frames/WorldPointConverter.h"

#include <gtest/gtest.h>

#include <limits>

#include "SensorUtilities/Reports/SensorError.h"
#include "Simulation/Scene/MockDepth.h"

namespace {

TEST(WorldPointConverterTest, KnowsAPixelsSizeAtEveryDepth) {
  // 1280 / 160 columns make a pixel 8 times as wide, so the factor is 0.1 * 8 / 100 = 0.008, or 8
  // mm at 1000 mm.
  const WorldPointConverter converter(160, 120, 0.1f, 100, 10000);
  EXPECT_FLOAT_EQ(0.008f, converter.PixelSizeFactor());
  EXPECT_FLOAT_EQ(8, converter.PixelSize(1000));
  EXPECT_FLOAT_EQ(64, converter.PixelArea(1000));
  EXPECT_FLOAT_EQ(0.125f, converter.PixelsPerMm(1000));
  // 8 * 2^11, then 64 * 2^7 and 0.125 * 2^14.
  EXPECT_EQ(16384, converter.PixelSizeQ11(1000));
  EXPECT_EQ(8192, converter.PixelAreaQ7(1000));
  EXPECT_EQ(2048, converter.PixelsPerMmQ14(1000));
  EXPECT_EQ(0, converter.PixelsPerMm(0));
  EXPECT_EQ(0, converter.PixelsPerMmQ14(0));
  // 20000 is read as 10001, one past the maximum.
  EXPECT_FLOAT_EQ(80.008f, converter.PixelSize(converter.ClampDepth(20000)));
}

TEST(WorldPointConverterTest, TableReachesTheGreatestDepthThereIs) {
  // The extra entry has index 65536, which 16 bits could not hold.
  const WorldPointConverter converter(640, 480, 0.1042f, 120, 65535);
  EXPECT_FLOAT_EQ(65535 * converter.PixelSizeFactor(), converter.PixelSize(converter.ClampDepth(65535)));
}

TEST(WorldPointConverterTest, ConvertsToMillimetresAndBack) {
  MockDepth camera;
  const WorldPointConverter converter(640, 480, camera.Node());
  // 160 pixels right of the center and 120 above it; y is positive because it points up in the
  // world but down in the image.
  const XnPoint3D point = converter.ProjectiveToRealWorld(480, 120, 2000);
  EXPECT_NEAR(555.7, point.X, 0.5);
  EXPECT_NEAR(416.8, point.Y, 0.5);
  EXPECT_EQ(2000, point.Z);
  const XnPoint3D pixel = converter.RealWorldToProjective(point);
  EXPECT_NEAR(480, pixel.X, 0.01);
  EXPECT_NEAR(120, pixel.Y, 0.01);
  EXPECT_NEAR(160, converter.LengthToPixels(2000, point.X), 0.01);
}

TEST(WorldPointConverterTest, RefusesACameraWithoutGeometry) {
  MockDepth camera;
  // The property can still be read, so it is the check of its value that must throw.
  camera.Node().SetIntProperty("ZPD", 0);
  EXPECT_THROW(WorldPointConverter(640, 480, camera.Node()), SensorError);
  for (const float pixelSize : {0.0f, -0.1f, std::numeric_limits<float>::quiet_NaN()})
    EXPECT_THROW(WorldPointConverter(640, 480, pixelSize, 120, 10000), SensorError) << pixelSize;
}

TEST(WorldPointConverterTest, RefusesAbsurdOptics) {
  // At a distance of 120 the limits are 120 * 1e-4 = 0.012 and 120 * 1e-2 = 1.2, so 0.0119 and
  // 1.21 lie just outside, and 0.0121 and 1.19 below just inside.
  for (const float pixelSize : {1e-30f, 0.0119f, 1.21f, 1e6f, 1e30f})
    EXPECT_THROW(WorldPointConverter(640, 480, pixelSize, 120, 10000), SensorError) << pixelSize;
  EXPECT_THROW(WorldPointConverter(640, 480, 0.1042f, 1.8e19f, 10000), SensorError);
  for (const float pixelSize : {0.0121f, 1.19f})
    EXPECT_NO_THROW(WorldPointConverter(640, 480, pixelSize, 120, 10000)) << pixelSize;
}

TEST(WorldPointConverterTest, WholeNumbersAreRoundedOrTruncatedAsNamed) {
  // The factor is 0.125 * 8 / 128 = 1/128, which a float holds exactly, so results can be compared
  // without a tolerance.
  const WorldPointConverter converter(160, 120, 0.125f, 128, 10000);  // at 1376 mm a pixel is 10.75 mm wide
  EXPECT_EQ(converter.FocalLength(), 128);
  EXPECT_EQ(converter.PixelToWorld(79, 59, 1376).X, -10.75f);
  EXPECT_EQ(converter.PixelToWorldRounded(79, 59, 1376), (Vector3DFP{-11, 11, 1376}));
  // Truncation goes towards zero on both sides of the center. With 4 fraction bits nothing is
  // lost: 10.75 * 16 = 172.
  EXPECT_EQ(converter.PixelToWorldFixedPoint(79, 59, 1376), (Vector3DFP{-10, 10, 1376}));
  EXPECT_EQ(converter.PixelToWorldFixedPoint(79, 59, 1376, 4), (Vector3DFP{-172, 172, 22016}));
  // 30 / 10.75 is 2.79 pixels, so the point lies at (82.79, 62.79).
  EXPECT_EQ(converter.ProjectFixedPoint({30, -30, 1376}), (Pixel{83, 63}));
  EXPECT_EQ(converter.ProjectTruncated({30, -30, 1376}), (Pixel{82, 62}));
  EXPECT_EQ(converter.ProjectFixedPoint({30, -30, 0}), Pixel());
  EXPECT_EQ(converter.ProjectTruncated({30, -30, -5}), Pixel());
  // The product is taken in 64 bits and clamped, so a point far to the right does not wrap round
  // to the left.
  EXPECT_GT(converter.ProjectFixedPoint({MaxWholeNumber, 0, 1}).x, 160);
}

}  // namespace
