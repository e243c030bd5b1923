/*
 * Moves the edges of a user's box across the limits of one region and compares both the failure
 * bits and the plain yes or no.
 */
#include "Research/NewFeatureExtraction/Model/FrameCut.h"

#include <gtest/gtest.h>

namespace {

TEST(FrameCutTest, AUserKeepsOnePixelFromTheTopAndTheLeftAndTwoFromTheRight) {
  // With a right edge of 157 a box may reach 155 but not 156. The users' lower edge of 119 passes
  // the region's 118 without effect.
  constexpr Rect2D Region{2, 1, 157, 118};
  const struct {
    const char* what;
    Rect2D user;
    uint32_t bits;
  } cases[] = {
      {"as large as he may be", {3, 2, 155, 119}, 0},
      {"without pixels", {}, 0},
      {"top", {3, 1, 155, 119}, CalibrationFailure::TopFOV},
      {"left", {2, 2, 155, 119}, CalibrationFailure::SideFOV},
      {"right", {3, 2, 156, 119}, CalibrationFailure::SideFOV},
      {"everywhere", Region, CalibrationFailure::TopFOV | CalibrationFailure::SideFOV},
  };
  for (const auto& [what, user, bits] : cases) {
    EXPECT_EQ(FrameCutFailureBits(Region, user), bits) << what;
    EXPECT_EQ(IsUserCutByFrame(Region, user), bits != 0) << what;
  }
}

}  // namespace
