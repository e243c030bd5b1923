/*
 * Checks the verdict just below, at and above the limits of history length, threshold and share of
 * plausible frames.
 */
#include "Research/NewFeatureExtraction/Pose/RecentOutputValidity.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

TEST(RecentOutputValidityTest, OnePlausibleFrameInTenIsEnough) {
  const struct {
    int frames;
    float best;  // the others are 0
    float facingScore;
    // A value equal to the threshold does not count, as the third case shows.
    bool valid;
  } cases[] = {{9, 0, 1, true},       {10, 0.51f, 1, true}, {10, 0.5f, 1, false},
               {11, 0.51f, 1, false}, {10, 0.11f, 0, true}, {10, 0.09f, 0, false}};
  for (const auto& c : cases) {
    std::vector<float> plausibilities(c.frames);
    // The shortest history has nine frames, so this index exists in each case.
    plausibilities[3] = c.best;
    EXPECT_EQ(IsRecentOutputValid(plausibilities, c.facingScore), c.valid) << c.frames << " frames, " << c.best;
  }
}

}  // namespace
