/*
 * Casts votes from copies of one patch and one example, so that their position, weight and number
 * can be worked out by hand. Cast fills joints and replaces the votes of an earlier call. The
 * tests then compare them with what the database says of the example.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/JointVotes.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/LearnedSearch/TestLbsModel.h"
#include "SensorUtilities/Geometry/Vector3.h"

namespace {

constexpr int Example = 7;

// Every patch lies in the middle of the picture at 3 m, and all its neighbours are the one example.
class JointVotesTest : public testing::Test {
protected:
  void Cast(std::size_t patchCount, int perPatch, float squaredDistance = 1) {
    const std::vector<LbsPatch> patches(patchCount, {80, 60, 3000});
    const std::size_t count = patchCount * perPatch;
    CastVotes(patches, {perPatch, std::vector(count, Example), std::vector(count, squaredDistance)}, *model, joints);
  }

  const std::unique_ptr<LbsModel> model = TestLbsModel();
  const LbsDatabase& database = model->Database();
  PerSlot<JointVotes> joints;
};

TEST_F(JointVotesTest, AJointLiesToThePatchAsItDidInTheExampleAndOnlyAnEqualDescriptorWeighsMore) {
  Cast(1, 1);
  for (const int slot : LbsSlot::Voted) {
    ASSERT_EQ(joints[slot].votes.size(), 1u);
    // Pixel (80, 60) is the middle at 160x120, so the patch itself lies at (0, 0, 3000).
    const XnVector3D fromPatch = database.JointPosition(Example, slot) - database.PatchPosition(Example);
    EXPECT_LT(Distance3(joints[slot].votes[0].position, XnPoint3D{0, 0, 3000} + fromPatch), 0.01);
    EXPECT_EQ(joints[slot].votes[0].matchWeightQ8, 64);
  }
  Cast(1, 1, 0);
  EXPECT_NEAR(joints[LbsSlot::Head].votes.at(0).matchWeightQ8, 255, 1);
}

TEST_F(JointVotesTest, WithAllPatchesATenthOfTheVotesFromAfarIsKept) {
  // These 350 votes stay below the cap of 1000. With a round of 101, far joints keep 350 * 10 /
  // 101, or about 35.
  Cast(70, 5);
  int farJoints = 0;
  for (const int slot : LbsSlot::Voted) {
    // This limit has to agree with the model's nearDisplacement.
    const bool isNear = database.DisplacementCode(Example, slot) <= 32;
    farJoints += !isNear;
    EXPECT_EQ(joints[slot].nearCount, isNear ? 350 : 0);
    EXPECT_NEAR(joints[slot].votes.size(), isNear ? 350 : 35, 20);
  }
  // Without a far joint the thinning would not have been tried at all.
  EXPECT_GT(farJoints, 0);
}

}  // namespace
