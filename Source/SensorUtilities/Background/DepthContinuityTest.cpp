/*
 * Checks the allowed shift difference on either side of a pixel, near and far away, with a made-up
 * depth table.
 */
#include "SensorUtilities/Background/DepthContinuity.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

TEST(DepthContinuityTest, StepMayBe30MillimetresOrTwoShiftsFarAway) {
  std::vector<uint16_t> shiftToDepth;  // 10 mm a shift, and 40 mm from shift 500 on
  for (int shift = 0; shift < 1053; ++shift)
    shiftToDepth.push_back(static_cast<uint16_t>(shift < 500 ? 10 * shift : 40 * shift - 15000));
  const DepthContinuity continuity(shiftToDepth);
  for (const int side : {-1, 1}) {
    // At 10 mm a shift, 3 shifts are 30 mm and 4 are 40 mm.
    EXPECT_TRUE(continuity.Continues(300, 300 + 3 * side));
    EXPECT_FALSE(continuity.Continues(300, 300 + 4 * side));
    // Here one shift is 40 mm, so the fixed tolerance of 2 shifts applies.
    EXPECT_TRUE(continuity.Continues(800, 800 + 2 * side));
    EXPECT_FALSE(continuity.Continues(800, 800 + 3 * side));
  }
}

}  // namespace
