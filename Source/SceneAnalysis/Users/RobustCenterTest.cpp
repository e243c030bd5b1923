/*
 * Checks which center a user is tracked by when he is whole, has a narrow neck or has a gap in
 * depth. Update keeps the order that the code needs: records, then labels as user ids, then
 * centers. Several Shows for one user in a frame put him together from pieces.
 */
#include "SceneAnalysis/Users/RobustCenter.h"

#include <gtest/gtest.h>

#include "SceneAnalysis/Segmentation/TestFrame.h"
#include "SceneAnalysis/Users/UserUpdate.h"

namespace {

class RobustCenterTest : public testing::Test {
protected:
  void Update() {
    UpdateUserRecords(scene.frame, scene.components, scene.users, {}, pairs);
    scene.RemapLabels();
    UpdateRobustCenters(scene.frame, scene.users, histograms);
  }
  void Show(SceneUser& user, const Rect2D& area, int depth) {
    scene.users.AttachComponent(user, scene.Add(area, depth), scene.components);
  }

  TestFrame scene;
  TouchingPairs pairs;
  UserHistograms histograms;
};

TEST_F(RobustCenterTest, FollowsTheWholeUser) {
  SceneUser& user = scene.NewUser({60, 20, 89, 109}, 2000);
  Update();
  EXPECT_EQ(user.robustCenter.x, user.Center().x);
  EXPECT_EQ(user.velocity, SceneUser::Point());
  scene.NextFrame();
  Show(user, {62, 20, 91, 109}, 2000);
  Update();
  // Two columns at 2000 mm are about 28 mm. The first step after standing still is taken whole,
  // without the limit on changes.
  EXPECT_NEAR(user.velocity.x, 28, 1);
  EXPECT_EQ(user.predictedCenter.x, user.robustCenter.x + user.velocity.x);
  EXPECT_FALSE(user.robustPart);
}

TEST_F(RobustCenterTest, ANarrowNeckDividesTheUser) {
  SceneUser& user = scene.NewUser({50, 20, 79, 109}, 2000);
  Update();
  scene.NextFrame();
  Show(user, {50, 20, 79, 109}, 2000);
  Show(user, {80, 60, 84, 63}, 2000);  // 56 mm high
  Show(user, {85, 20, 114, 109}, 2000);
  Update();
  EXPECT_EQ(user.splitColumn, 82);
  EXPECT_TRUE(user.robustPart);
  // The split leaves two columns of the neck to the left part and three to the right, so by area
  // the right one would win. The prediction decides for the left.
  EXPECT_NEAR(user.robustCenter.x, scene.frame.room.WorldX(65, 2000), 30);  // the part that goes on as before
}

TEST_F(RobustCenterTest, AGapInDepthDividesTheUser) {
  SceneUser& user = scene.NewUser({40, 20, 69, 109}, 2000);
  Update();
  scene.NextFrame();
  // Both parts lean, so that their areas rise and fall with the depth. The nearer one is the larger one.
  const int widths[] = {20, 30, 16};
  for (int i = 0; i < 3; ++i) {
    const int row = 20 + 30 * i;
    Show(user, {40, row, 39 + widths[i], row + 29}, 2000 + 24 * i);
    // The far pieces are 6, 10 and 5 columns wide. They share no column with the near ones, so the
    // two don't pass for one body.
    Show(user, {75, row, 74 + widths[i] / 3, row + 29}, 2950 + 40 * i);
  }
  Update();
  EXPECT_EQ(user.splitColumn, -1);
  EXPECT_GT(user.splitFarDepth, user.splitNearDepth);
  EXPECT_GT(user.splitNearDepth, 2000);
  EXPECT_LT(user.splitFarDepth, 3000);
  EXPECT_TRUE(user.robustPart);
  EXPECT_NEAR(user.robustCenter.z, 2024, 50);
}

}  // namespace
