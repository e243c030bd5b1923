/*
 * Checks the search region against offsets worked out by hand, then at the borders of the image
 * and of the depth range. The pixels are compared by turning their corners back into world
 * positions.
 */
#include "HandAnalysis/SearchRegion.h"

#include <gtest/gtest.h>

#include "HandAnalysis/TestDepthScene.h"

namespace {

// The sizes differ between most sides, so that a mixed-up side or axis shows, while the limit is
// the same all round.
constexpr SearchSize Search = {{-40, -30, -50, 45, 60, 50}, {-120, -120, -120, 120, 120, 120}};

TEST(SearchRegionTest, ReachesFromWhereAHandWasToWhereItMayBe) {
  struct Case {
    float uncertainty;
    XnPoint3D lastSeen;
    Box3D<float> offsets;
  };
  // The first case adds 10 mm to each size. In the second the last sighting pulls two sides
  // outwards, as in z with 1580 - 1500 + 10 = 90, while its y lies within the size and changes
  // nothing. The third is cut to the limit.
  const XnPoint3D position = {100, 200, 1500};
  const Case cases[] = {
      {10, position, {-50, -40, -60, 55, 70, 60}},
      {10, {20, 205, 1580}, {-90, -40, -60, 55, 70, 90}},
      {500, position, Search.limit},
  };
  TestDepthScene scene(640, 480);
  const ZoDepthMapContainer frame = scene.Frame(1);
  for (const Case& c : cases) {
    const SearchRegion region = ComputeSearchRegion(frame, position, c.uncertainty, c.lastSeen, Search);
    EXPECT_EQ(region.offsets, c.offsets) << c.uncertainty;
    EXPECT_EQ(region.depths.min, 1500 + c.offsets.minZ);
    EXPECT_EQ(region.depths.max, 1500 + c.offsets.maxZ);
    const auto toWorld = [&](int x, int y) {
      return frame.converter->ProjectiveToRealWorld(static_cast<float>(x), static_cast<float>(y), 1500) - position;
    };
    // Cutting to whole pixels can move an edge by up to one pixel, so that is the tolerance.
    constexpr float PixelMm = 2.7f;
    const XnVector3D topLeft = toWorld(region.pixels.minX, region.pixels.minY);
    const XnVector3D bottomRight = toWorld(region.pixels.maxX, region.pixels.maxY);
    EXPECT_NEAR(topLeft.X, c.offsets.minX, PixelMm);
    EXPECT_NEAR(topLeft.Y, c.offsets.maxY, PixelMm);
    EXPECT_NEAR(bottomRight.X, c.offsets.maxX, PixelMm);
    EXPECT_NEAR(bottomRight.Y, c.offsets.minY, PixelMm);
  }
}

TEST(SearchRegionTest, EndsWhereTheCameraSeesNothing) {
  TestDepthScene scene(640, 480);
  const ZoDepthMapContainer frame = scene.Frame(1);
  const auto regionAt = [&](const XnPoint3D& p) { return ComputeSearchRegion(frame, p, 10, p, Search); };
  const float edge = frame.converter->ProjectiveToRealWorld(0, 0, 1500).X;
  EXPECT_EQ(regionAt({edge, 0, 1500}).pixels.minX, 0);
  // The region reaches 45 + 10 = 55 mm to the right, so from 50 mm outside it still touches the
  // image and from 60 mm it no longer does.
  EXPECT_FALSE(regionAt({edge - 50, 0, 1500}).IsEmpty());
  EXPECT_TRUE(regionAt({edge - 60, 0, 1500}).IsEmpty());
  // 40 - 50 - 10 would be -20, which is raised to 1.
  EXPECT_EQ(regionAt({0, 0, 40}).depths.min, 1);
  const float farthest = static_cast<float>(frame.MaxDepth());
  EXPECT_EQ(regionAt({0, 0, farthest}).depths.max, frame.MaxDepth());
  // The near side lies 60 mm before the position, still 10 mm beyond the farthest depth.
  EXPECT_TRUE(regionAt({0, 0, farthest + 70}).IsEmpty());
  for (const float z : {0.0f, -1000.0f})
    EXPECT_TRUE(regionAt({0, 0, z}).IsEmpty());
}

}  // namespace
