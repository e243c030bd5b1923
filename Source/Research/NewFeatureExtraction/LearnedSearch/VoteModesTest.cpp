/*
 * Checks on small artificial heaps of votes that weight counts for more than number, that the
 * kernel's radius decides which votes join, and that nothing is found without weight.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/VoteModes.h"

#include <gtest/gtest.h>

#include "SensorUtilities/Geometry/Vector3.h"

namespace {

VotingParameters Parameters() {
  VotingParameters parameters{};
  // This makes 8 starts, with spacings of 60 mm between a start and a mode and 30 mm between
  // modes.
  parameters.startPointsQ7 = 1024;
  parameters.squaredStartSpacing = 3600;
  parameters.squaredModeSpacing = 900;
  return parameters;
}

TEST(VoteModesTest, TheHeaviestHeapWinsAndNotTheLargest) {
  // Of every four votes one weighs 2048 and three weigh 300 each, 900 together. The count of 1000
  // also exercises the thinning.
  for (const int count : {40, 1000}) {
    std::vector<WeightedVote> votes;
    for (int i = 0; i < count; ++i) {
      const XnVector3D scatter{i % 7 * 10.0f - 30, i % 5 * 10.0f - 20, 0};
      votes.push_back(i % 4 == 0 ? WeightedVote{XnPoint3D{-500, 200, 3600} + scatter, WeightedVote::MaxWeight}
                                 : WeightedVote{XnPoint3D{400, 200, 3600} + scatter, 300});
    }
    const std::optional<VoteMode> mode = FindMode(votes, ModeKernel::Narrow, Parameters());
    ASSERT_TRUE(mode);
    EXPECT_LT(Distance3(mode->position, {-500, 200, 3600}), 10);
  }
}

// The distance of 200 mm lies between the two kernel radii.
TEST(VoteModesTest, OnlyTheWideKernelJoinsVotesThatLieApart) {
  const WeightedVote votes[] = {{{0, 0, 3000}, 1000}, {{200, 0, 3000}, 1000}};
  EXPECT_EQ(FindMode(votes, ModeKernel::Narrow, Parameters())->score, 1000);
  EXPECT_NEAR(FindMode(votes, ModeKernel::Wide, Parameters())->position.X, 100, 3);
}

TEST(VoteModesTest, ThereIsNoneWithoutWeight) {
  const WeightedVote weightless{{0, 0, 3000}, 0};
  EXPECT_FALSE(FindMode({}, ModeKernel::Narrow, Parameters()));
  EXPECT_FALSE(FindMode({&weightless, 1}, ModeKernel::Wide, Parameters()));
}

}  // namespace
