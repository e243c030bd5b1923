/*
 * Draws people as rectangles into a TestFrame and checks the occlusion flags after the records are
 * updated. A frame is made by NextFrame, a Show for whoever is to be seen, and Update; a user who
 * gets no Show has no pixels in it. Most flags are judged against the frame before, so a test
 * first lets its user be seen whole.
 */
#include "SceneAnalysis/Users/OcclusionFlags.h"

#include <gtest/gtest.h>

#include "SceneAnalysis/Segmentation/TestFrame.h"
#include "SceneAnalysis/Users/UserUpdate.h"

namespace {

class OcclusionFlagsTest : public testing::Test {
protected:
  void Update() {
    UpdateUserRecords(scene.frame, scene.components, scene.users, {}, pairs);
    // CheckReferenceBoxes wants user ids as labels, while the records are updated through the
    // component table, so the remapping has to come second.
    scene.RemapLabels();
  }
  void Show(SceneUser& user, const Rect2D& area, int depth) {
    scene.users.AttachComponent(user, scene.Add(area, depth), scene.components);
  }

  TestFrame scene;
  TouchingPairs pairs;
};

TEST_F(OcclusionFlagsTest, ANearUserHidesAFarOne) {
  SceneUser& far = scene.NewUser({70, 30, 89, 89}, 3500);
  SceneUser& near = scene.NewUser({20, 10, 49, 109}, 2000);
  Update();
  EXPECT_FALSE(near.occluding);

  scene.NextFrame();
  // Columns 65 to 94 cover the 70 to 89 where the far user stood, and he gets no component.
  Show(near, {65, 10, 94, 109}, 2000);
  Update();
  EXPECT_TRUE(far.occluded);
  EXPECT_TRUE(near.occluding);
  EXPECT_TRUE(near.occludes[far.id]);
  EXPECT_TRUE(far.occludedBy[near.id]);
  EXPECT_LT(near.shadowLeft, 65);  // the sensor's shadow lies to the left of what casts it
  EXPECT_EQ(near.shadowRight, 94);

  // As long as he stays hidden he is behind the same user, wherever that one goes.
  scene.NextFrame();
  Show(near, {120, 10, 149, 109}, 2000);
  Update();
  EXPECT_TRUE(far.occludedBy[near.id]);
}

TEST_F(OcclusionFlagsTest, WhoseArmShowsBesideSomebodyIsHiddenByHim) {
  SceneUser& far = scene.NewUser({60, 30, 99, 89}, 3500);
  Update();
  scene.NextFrame();
  SceneUser& near = scene.NewUser({70, 10, 89, 109}, 2000);
  // Four columns by thirty rows are enough that he isn't wholly hidden.
  Show(far, {94, 60, 97, 89}, 3500);
  Update();
  EXPECT_FALSE(far.occluded);
  EXPECT_TRUE(near.occludes[far.id]);
}

TEST_F(OcclusionFlagsTest, AnEdgeOfThePictureCutsAUserOff) {
  SceneUser& user = scene.NewUser({100, 20, 129, 109}, 2000);
  Update();
  scene.NextFrame();
  Show(user, {150, 20, 159, 59}, 2000);
  Update();
  EXPECT_TRUE(user.partiallyOccluded);
  EXPECT_TRUE(user.occludedByRightSide);
  EXPECT_FALSE(user.occludedByLeftSide);
  EXPECT_EQ(user.rightSideX, 159);
}

TEST_F(OcclusionFlagsTest, AUserWhoTurnsIntoAHoleIsHiddenByNoDepth) {
  SceneUser& user = scene.NewUser({70, 20, 99, 109}, 2000);
  Update();
  scene.NextFrame();
  Update();
  EXPECT_TRUE(user.occludedByNoDepth);
}

TEST_F(OcclusionFlagsTest, AUserLeavesTheReferenceBoxByWalkingAway) {
  SceneUser& user = scene.NewUser({70, 20, 99, 109}, 2000);
  const auto isLostAt = [&](int column) {
    scene.NextFrame();
    Show(user, {column, 20, column + 29, 109}, 2000);
    Update();
    CheckReferenceBoxes(scene.frame, scene.users);
    return user.referenceLost;
  };
  EXPECT_FALSE(isLostAt(70));
  // From column 84 he shares columns 84 to 99 with the box, 16 of 30; from 85 only 15.
  EXPECT_FALSE(isLostAt(84));  // half of him is still there
  EXPECT_TRUE(isLostAt(85));
  EXPECT_TRUE(isLostAt(70));  // and coming back changes nothing
}

}  // namespace
