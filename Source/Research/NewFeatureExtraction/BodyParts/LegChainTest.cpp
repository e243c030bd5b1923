/*
 * Checks LegChain on points strung along X at a fixed height and depth, so that gaps, means and
 * lengths can be worked out by hand.
 */
#include "Research/NewFeatureExtraction/BodyParts/LegChain.h"

#include <gtest/gtest.h>

namespace {

LegChain ChainAt(std::initializer_list<float> xs, const XnVector3D& rightwards = {1, 0, 0}) {
  LegChain chain;
  for (const float x : xs)
    chain.AddPoint(ToFixedPoint(XnPoint3D{x, -700, 2500}, LegChain::PointBits));
  chain.FitLine(rightwards);
  return chain;
}

TEST(LegChainTest, SplitsAtTheWidestGap) {
  // The gap runs from -160 to 100. Turning the line around swaps the two means, -200 and 120.
  for (const float rightwards : {1, -1}) {
    LegChain chain = ChainAt({-260, -180, -160, 100, 120, 140}, {rightwards, 0, 0});
    const std::optional<LegChain::Gap> gap = chain.FindGap();
    ASSERT_TRUE(gap);
    EXPECT_EQ(gap->widthMm, 260);
    EXPECT_NEAR(gap->middle.X, -30, 32);
    EXPECT_EQ(chain.MeansAround(*gap)[0].X, rightwards > 0 ? -200 : 120);
    EXPECT_EQ(chain.MeansAround(*gap)[1].X, rightwards > 0 ? 120 : -200);
  }
}

TEST(LegChainTest, OneLumpHasNoGap) {
  LegChain lump = ChainAt({0, 30, 60, 90, 120});
  EXPECT_FALSE(lump.FindGap());
  EXPECT_EQ(lump.LengthMm(), 120);
  EXPECT_EQ(lump.Ends(20)[0].X, 20);
  EXPECT_EQ(lump.Ends(20)[1].X, 100);

  // Equal points span no range, so there are no bins to search.
  EXPECT_FALSE(ChainAt({5, 5, 5, 5}).FindGap());
}

}  // namespace
