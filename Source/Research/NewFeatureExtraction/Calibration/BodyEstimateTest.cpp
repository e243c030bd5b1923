/*
 * Feeds hand-picked heights and widths into an estimate with a history of six frames and checks
 * when a value appears, narrows and converges. The constructor's empty record counts as a frame,
 * so five more fill the history.
 */
#include "Research/NewFeatureExtraction/Calibration/BodyEstimate.h"

#include <gtest/gtest.h>

namespace {

class BodyEstimateTest : public testing::Test {
protected:
  void Measure(std::initializer_list<float> heights, float shoulderWidth = 0, bool fromShoulders = false) {
    for (const float height : heights) {
      m_estimate.AddFrame({height, fromShoulders, shoulderWidth});
      m_estimate.Update(++m_nFrame);
    }
  }

  BodyEstimate m_estimate{6};
  uint32_t m_nFrame = 0;
};

TEST_F(BodyEstimateTest, NeedsFiveHeightsInSixFramesAndOnlyGetsNarrower) {
  Measure({0, 0, 1700, 1702, 1704, 1750});
  EXPECT_EQ(m_estimate.Body().height, 0);
  // The last six frames now hold five heights within 50 mm, and their mean is 8559 / 5 = 1711.8.
  Measure({1703});
  EXPECT_FLOAT_EQ(m_estimate.Body().height, 1711.8f);
  EXPECT_EQ(m_estimate.Body().heightStd, 50);
  EXPECT_FALSE(m_estimate.IsMature(m_nFrame + 5));
  EXPECT_TRUE(m_estimate.IsMature(m_nFrame + 6));

  // Five of these span 60, which is not below 50.
  Measure({1500, 1560, 1500, 1560, 1500, 1560});
  EXPECT_FLOAT_EQ(m_estimate.Body().height, 1711.8f);
  Measure({1900, 1600, 1601, 1602, 1603, 1604});
  EXPECT_FLOAT_EQ(m_estimate.Body().height, 1602);
  EXPECT_EQ(m_estimate.Body().heightStd, 4);
}

TEST_F(BodyEstimateTest, EqualWidthsGiveThatWidth) {
  Measure({1700, 1700, 1700, 1700, 1700}, 320);
  EXPECT_EQ(m_estimate.Body().shoulderWidth, 320);
  EXPECT_EQ(m_estimate.Body().shoulderWidthStd, 0);
}

TEST_F(BodyEstimateTest, ConvergesBelowThirtyMillimetresOrTwoPixels) {
  Measure({1700, 1710, 1720, 1725, 1730});
  // The spread is exactly 30, and the limit of 2 * 15 must be above it.
  EXPECT_FALSE(m_estimate.HasConverged(15));
  EXPECT_TRUE(m_estimate.HasConverged(15.5f));
  Measure({1729});
  EXPECT_TRUE(m_estimate.HasConverged(1));
}

TEST_F(BodyEstimateTest, HeightsFromTheShouldersMayDifferTwiceAsMuch) {
  // A spread of 59 is still below 2 * 30.
  Measure({1700, 1710, 1720, 1725, 1759}, 320, true);
  EXPECT_TRUE(m_estimate.HasConverged(1));
}

}  // namespace
