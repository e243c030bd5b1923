/*
 * Feeds hand-made votes to JointSearch and checks which of two competing groups wins, or what is
 * left when there are none. Mostly the smaller group has the better place, so it can win only
 * through the factor under test. Votes are dropped after each search, while joints and memory live
 * on through a test.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/JointSearch.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/LearnedSearch/TestLbsModel.h"
#include "SensorUtilities/Geometry/Vector3.h"

namespace {

using enum LbsSlot::Index;

constexpr XnPoint3D Center{0, 0, 3000};

// Searches joints with a warp that changes nothing.
class JointSearchTest : public testing::Test {
protected:
  void Vote(int slot, const XnPoint3D& position, int count, Pixel patch = {}) {
    // Displacement code 4 makes a vote weigh 440 before other factors; the match weight of 64
    // leaves an arm's vote a quarter of that.
    votes[slot].votes.insert(votes[slot].votes.end(), count, {position, patch, 4, 64});
  }
  // A step of more than one frame leaves a gap in the ids, which makes the search ignore the last
  // places.
  void Search(int framesLater = 1) {
    frameId += framesLater;
    search.FindJointModes({frameId, Center, votes, warp, true, parameters.boneLengths, 300}, joints);
    votes = {};
  }

  const LbsCamera camera{QQVGA, TestShiftTables(), 3600};
  // The search refers to this object, so a test can still change partners after the search is
  // built.
  VotingParameters parameters = LbsParameters(TestLbsParameterFile(), QQVGA).voting;
  SilhouetteWarp warp{camera};
  JointSearch search{camera, parameters};
  PerSlot<JointVotes> votes;
  LbsJointStates joints;
  uint32_t frameId = 0;
};

TEST_F(JointSearchTest, FewVotesGiveLessConfidenceAndTheNeckLiesBetweenTheShoulders) {
  Vote(LeftShoulder, {-200, 500, 3000}, 1);  // weighs 440
  Vote(RightShoulder, {200, 540, 3000}, 2);
  // One vote stays below the full score of 800, while two reach 880.
  Search();
  EXPECT_EQ(joints[LeftShoulder].confidence, 440 * 512 / 800);
  EXPECT_EQ(joints[RightShoulder].confidence, 512);
  EXPECT_EQ(joints[Neck].confidence, 379);
  EXPECT_EQ(joints[Neck].position, (XnPoint3D{0, 520, 3000}));
}

TEST_F(JointSearchTest, VotesAtABonesLengthFromTheJointBeforeOutweighMoreElsewhere) {
  Vote(LeftShoulder, {-200, 500, 3000}, 10);
  Vote(LeftElbow, {-200, 180, 3000}, 10);
  // These votes lie 680 mm from the shoulder, the ten above only 320 mm.
  Vote(LeftElbow, {400, 180, 3000}, 30);
  Search();
  EXPECT_EQ(joints[LeftElbow].position.X, -200);
}

TEST_F(JointSearchTest, VotesOfPatchesNearTheImagePartnerOutweighMoreOfOthers) {
  parameters.imagePartners[RightShoulder] = LeftShoulder;
  Vote(LeftShoulder, Center, 10);
  Vote(RightShoulder, {300, 0, 3000}, 10, {85, 60});
  Vote(RightShoulder, {-300, 0, 3000}, 25, {20, 60});
  Search();
  EXPECT_EQ(joints[RightShoulder].position.X, 300);
}

TEST_F(JointSearchTest, VotesOfPatchesWithAirBeforeTheDepthPartnerCountLittle) {
  const Rect2D body{70, 20, 110, 100};
  const Array2D<uint16_t> depths(120, 160, 3600);
  Array2D<uint16_t> labels(120, 160);
  labels.Fill(body, 1);
  const LbsInput input{1, depths, {}, labels, {}, 1, body, {0, 0, 3600}};
  LbsRandom random;
  LbsUserRegion region;
  ASSERT_TRUE(region.Measure(input, random) && warp.Update(input, region, 1));

  parameters.depthPartners[RightShoulder] = LeftShoulder;
  Vote(LeftShoulder, Center, 10);
  Vote(RightShoulder, {300, 0, 3000}, 10, {105, 60});
  // The partner is seen near column 80. Midway from column 20 is column 50, off the body, so 50
  // votes count as about 3; midway from column 105 is still on it.
  Vote(RightShoulder, {-300, 0, 3000}, 50, {20, 60});
  Search();
  EXPECT_EQ(joints[RightShoulder].position.X, 300);
}

TEST_F(JointSearchTest, TheLastFramesPlaceCountsOnlyInTheNextFrame) {
  const XnPoint3D old{-300, 0, 3000}, other{300, 0, 3000};
  for (const int framesLater : {1, 2}) {
    search.Reset();
    Vote(LeftShoulder, old, 10);
    Vote(Head, old, 10);
    Search();
    Vote(LeftShoulder, old, 10);
    Vote(LeftShoulder, other, 20);
    Search(framesLater);
    EXPECT_EQ(joints[LeftShoulder].position, framesLater == 1 ? old : other);
    // The head gets no votes in the second search, so this shows the fallback alone.
    EXPECT_EQ(joints[Head].position, framesLater == 1 ? old : Center);
    EXPECT_EQ(joints[Head].confidence, 0);
  }
}

TEST_F(JointSearchTest, AJointThatKeepsLeapingLosesItsConfidence) {
  for (int i = 0; i < 30; ++i) {
    // Each step of 600 mm exceeds 1.5 * 300 = 450 mm, so every one counts as a leap and enters the
    // smoothing as 128.
    Vote(LeftShoulder, {i % 2 * 600.0f, 0, 3000}, 10);
    Vote(RightShoulder, Center, 10);
    Search();
  }
  EXPECT_LE(joints[LeftShoulder].smoothedConfidence, 128);
  EXPECT_EQ(joints[RightShoulder].smoothedConfidence, 512);
}

}  // namespace
