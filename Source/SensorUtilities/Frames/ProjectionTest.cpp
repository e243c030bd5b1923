/*
 * Checks projected shapes against pixel positions worked out for a 160x120 image centred on (80,
 * 60).
 */
#include "SensorUtilities/Frames/Projection.h"

#include <gtest/gtest.h>

namespace {

// At 1280 mm a pixel is 10 mm wide.
const WorldPointConverter Converter(160, 120, 0.125f, 128, 10000);

TEST(ProjectionTest, BoxAroundAThickSegment) {
  // The near end is at (60, 60) with radius 10, the far end at (100, 40) with radius 5, as pixels
  // are 20 mm wide there.
  EXPECT_EQ(SegmentImageBox(Converter, {{-200, 0, 1280}, {400, 400, 2560}}, 100), (Rect2D{50, 35, 105, 70}));
  EXPECT_EQ(SegmentImageBox(Converter, {{0, 0, 1e-20f}, {0, 0, 1280}}, 100), Rect2D::Whole(160, 120));
  EXPECT_TRUE(SegmentImageBox(Converter, {{2000, 0, 1280}, {3000, 0, 1280}}, 100).IsEmpty());
}

TEST(ProjectionTest, BoxAroundATurnedBox) {
  const Frame3D onItsSide{{100, 0, 1380}, FromColumns({0, 1, 0}, {-1, 0, 0}, {0, 0, 1})};
  // World x runs from -200 to 400, giving columns 60 to 120; world y reaches 900, which is row -30
  // and clipped to 0.
  EXPECT_EQ(ProjectBoxToImage(Converter, onItsSide, {-100, -300, -100, 900, 300, 100}), (Rect2D{60, 0, 120, 70}));
}

TEST(ProjectionTest, LineKeepsItsDirectionInTheImage) {
  const Line2D up = ProjectLineToImage(Converter, {{100, 0, 1280}, {0, 1, 0}});
  EXPECT_EQ(Truncate(up.origin), (Pixel{90, 60}));
  EXPECT_FLOAT_EQ(up.direction.y, -1);
  EXPECT_EQ(ProjectLineToImage(Converter, {{0, 0, 1280}, {0, 0, 1}}).direction.x, 1);
}

}  // namespace
