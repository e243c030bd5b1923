/*
 * Checks which source the height and the thigh are taken from, and that sizes left at their
 * defaults give no unusable lengths. The detector's thigh is a fixed 400 mm, which tells it apart
 * from a thigh scaled from a height.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/LearnedBodySizes.h"

#include <gtest/gtest.h>

namespace {

TEST(LearnedBodySizesTest, TakesTheBestSourceThatThereIs) {
  constexpr float OwnThigh = 400, Share = BodyProportions::UpperLegLength;
  const struct {
    const char* what;
    std::optional<float> measured;
    bool fixed;
    float armHeight, bodyHeight;
    float height, thigh;
  } cases[] = {
      {"a measured height", 1500, true, 1600, 1800, 1500, Share * 1500},
      {"nothing is sure yet", {}, false, 1600, 1800, 1700, Share * 1700},
      {"the two agree", {}, true, 1700, 1750, 1725, (OwnThigh + Share * 1700) / 2},
      {"the body is longer", {}, true, 1600, 1800, 1800, OwnThigh},
      {"the arms are", {}, true, 1800, 1600, 1800, Share * 1800},
  };
  for (const auto& c : cases) {
    // The fourth value, the mean of both heights, counts only while the sizes are not fixed: 1600
    // and 1800 give 1700.
    const LbsBodySizes sizes{c.fixed,  c.armHeight, c.bodyHeight, (c.armHeight + c.bodyHeight) / 2, 300, 280, 270, 450,
                             OwnThigh, 410,         230};
    BodyParameters body;
    EstimateBodyParametersFromLbs(sizes, c.measured, body);
    EXPECT_FLOAT_EQ(body.height, c.height) << c.what;
    EXPECT_FLOAT_EQ(body.upperLegLength, c.thigh) << c.what;
    // The radius has to follow the thigh that was chosen: 400 mm give 75 mm.
    EXPECT_FLOAT_EQ(body.upperLegRadius, 50 + (c.thigh - 300) / 4) << c.what;
    EXPECT_FLOAT_EQ(body.shoulderWidth, 330) << c.what;
  }
}

TEST(LearnedBodySizesTest, NoLengthBecomesZeroOrNegative) {
  BodyParameters body;
  // The body height exceeds the arm height, so the joints' lengths are used. Taking half a head
  // from the missing neck distance would go below zero, and stops at 0.
  EstimateBodyParametersFromLbs({.fixed = true, .bodyHeight = 1800}, std::nullopt, body);
  EXPECT_GT(body.shoulderWidth, 0);
  EXPECT_GT(body.torsoHeight, 0);
  EXPECT_EQ(body.neckHeight, 0);
}

}  // namespace
