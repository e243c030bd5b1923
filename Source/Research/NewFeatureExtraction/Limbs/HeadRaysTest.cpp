/*
 * Draws an elliptical head before a wall and checks what rays from inside it report: their ends,
 * their mean depth, the ellipse fitted to them, and the depth at a moved center. The picture is
 * made anew in each test that casts rays, so changes to its maps stay local.
 */
#include "Research/NewFeatureExtraction/Limbs/HeadRays.h"

#include <gtest/gtest.h>

namespace {

constexpr int User = 1;
constexpr int FaceMm = 2000;

// An upright ellipse of 20 x 24 pixels around (40, 30), before a wall.
struct HeadPicture {
  HeadPicture() {
    for (int y = 0; y < 60; ++y)
      for (int x = 0; x < 80; ++x)
        if (std::hypot((x - 40) / 10.5, (y - 30) / 12.5) <= 1) {
          depth(x, y) = FaceMm;
          labels(x, y) = User;
        }
  }
  // With 25 steps a ray from inside gets past the edge, as the head is 24 pixels from top to
  // bottom.
  HeadRays Cast(ImagePoint start, const HeadRayLengths& lengths = {2, 25, 25}) const {
    return CastHeadRays({labels, depth, User}, Rect2D::Whole(80, 60), start, FaceMm, lengths);
  }

  Array2D<uint16_t> depth{60, 80, 4000};
  Array2D<uint16_t> labels{60, 80, 0};
};

TEST(HeadRaysTest, GiveTheOutlineFromAnywhereInside) {
  const std::optional<Ellipse2D> outline = FitHeadEllipse(HeadPicture().Cast({44, 25}));
  ASSERT_TRUE(outline);
  EXPECT_LT(Length(outline->center - ImagePoint{40, 30}), 0.5f);
  EXPECT_NEAR(outline->majorRadius, 12, 0.5f);
  EXPECT_NEAR(outline->minorRadius, 10, 0.5f);
}

// The bar at columns 43 to 45 is 300 mm nearer than the face. As the user's own it is passed and
// left out of the mean, which stays 2000.
TEST(HeadRaysTest, PassBehindTheUsersOwnArmOnly) {
  for (const uint16_t label : {User, 0}) {
    HeadPicture picture;
    picture.depth.Fill({43, 0, 45, 59}, FaceMm - 300);
    picture.labels.Fill({43, 0, 45, 59}, label);
    const HeadRay toTheRight = picture.Cast({40, 30})[0];
    ASSERT_EQ(toTheRight.ok, label == User);
    if (!toTheRight.ok) continue;
    EXPECT_EQ(toTheRight.end, (Pixel{50, 30}));
    EXPECT_EQ(toTheRight.depth, FaceMm);
  }
}

TEST(HeadRaysTest, EndWithTheUserOnlyBeyondTheirInnerPart) {
  HeadPicture picture;
  // Only 30 mm lie between head and support, so the label alone marks the edge, 5 steps from the
  // start: within an inner part of 10, but beyond one of 4.
  picture.depth.Fill({51, 0, 79, 59}, FaceMm + 30);  // something that he leans on
  EXPECT_FALSE(picture.Cast({45, 30}, {2, 10, 10})[0].ok);
  EXPECT_EQ(picture.Cast({45, 30}, {2, 4, 10})[0].end, (Pixel{50, 30}));
}

TEST(HeadRaysTest, NeedFiveEndsThatAreNotOnALine) {
  HeadRays rays;
  for (int i = 0; i < 4; ++i)
    rays[i] = {true, {10 + i, 10 + i * i}, FaceMm};
  EXPECT_FALSE(FitHeadEllipse(rays));
  rays[4] = {true, {0, 20}, FaceMm};
  EXPECT_TRUE(FitHeadEllipse(rays));
  EXPECT_EQ(LongestGap(rays), HeadRayCount - 5);

  for (int i = 0; i < HeadRayCount; ++i)
    rays[i] = {true, {100 + 3 * i, 200 - i}, FaceMm};
  EXPECT_FALSE(FitHeadEllipse(rays));
}

TEST(HeadRaysTest, FindTheDepthOfACenterOnTheHead) {
  HeadPicture picture;
  // The face slopes by 10 mm a pixel, so 3.5 pixels to the right make 35 mm. Column 53 is past the
  // last one of the head, 50.
  for (int x = 30; x <= 50; ++x)
    picture.depth(x, 30) = static_cast<uint16_t>(FaceMm + 10 * (x - 40));
  const HeadRays rays = picture.Cast({40, 30});
  EXPECT_EQ(EstimateCenterDepth(picture.depth, {40, 30}, FaceMm, {43.5f, 30}, 15, rays), FaceMm + 35);
  EXPECT_EQ(EstimateCenterDepth(picture.depth, {40, 30}, FaceMm, {53, 30}, 15, rays), std::nullopt);
}

}  // namespace
