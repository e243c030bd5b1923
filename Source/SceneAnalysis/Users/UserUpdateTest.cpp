/*
 * Stages short scenes, runs UpdateUserRecords on them and checks the user records, contact pairs
 * and component owners it leaves. A test draws components with NewUser or Show, sets the contacts
 * by hand, calls Update and reads the same SceneUser reference again. Scene, contacts and pairs
 * live on through a test, so a result depends on the frames before it.
 */
#include "SceneAnalysis/Users/UserUpdate.h"

#include <gtest/gtest.h>

#include "SceneAnalysis/Segmentation/TestFrame.h"
#include "SceneAnalysis/Users/TouchingPairs.h"

namespace {

constexpr int Depth = 2000;                     // mm; a pixel is 13.9 mm wide
// Both corners belong to the rectangle, so it has 30 columns and 90 rows; the sizes are taken
// between the outermost pixels, 29 x 13.9 and 89 x 13.9 mm.
constexpr Rect2D Standing = {70, 20, 99, 109};  // 403 x 1236 mm at that depth

class UserUpdateTest : public testing::Test {
protected:
  void Update() { UpdateUserRecords(scene.frame, scene.components, scene.users, contacts, pairs); }

  // The user goes on with this component alone.
  void Show(SceneUser& user, const Rect2D& area, int depth = Depth) {
    scene.users.AttachComponent(user, scene.Add(area, depth), scene.components);
  }

  TestFrame scene;
  ContactMatrix contacts{};
  TouchingPairs pairs;
};

TEST_F(UserUpdateTest, MeasuresTheBody) {
  SceneUser& user = scene.NewUser(Standing, Depth);
  Update();
  EXPECT_EQ(user.id, 1);
  EXPECT_EQ(user.age, 1u);
  EXPECT_FALSE(user.isNew);
  EXPECT_NEAR(user.Center().x, 56, 14);
  EXPECT_NEAR(user.Center().y, -56, 14);
  EXPECT_EQ(user.Center().z, Depth);
  EXPECT_NEAR(user.height, 1236, 15);
  EXPECT_NEAR(static_cast<double>(user.area), 30 * 90 * 13.89 * 13.89, 1000);
  EXPECT_FALSE(user.partiallyOccluded);
}

TEST_F(UserUpdateTest, LetsGoOfWhatIsTooLargeForAPerson) {
  const Rect2D wall = {0, 0, 159, 59};  // 160 x 60 pixels: 1.85 m2
  SceneUser& alone = scene.NewUser(wall, Depth);
  Update();
  EXPECT_FALSE(alone.alive);
  EXPECT_EQ(scene.components.UserOf(1), 0);
  EXPECT_EQ(scene.users.TakeFreeUserId(), 1);
}

TEST_F(UserUpdateTest, RemembersAHiddenUserForThreeHundredFrames) {
  SceneUser& user = scene.NewUser(Standing, Depth);
  Update();
  const int height = user.height;
  // After 300 frames without a component the record still stands with its last height; the frame
  // after the loop is the 301st and ends it.
  for (int frame = 0; frame < 300; ++frame) {
    scene.NextFrame();
    Update();
  }
  EXPECT_TRUE(user.alive);
  EXPECT_TRUE(user.occluded);
  EXPECT_EQ(user.height, height);
  EXPECT_EQ(user.Center(), SceneUser::Point());
  scene.NextFrame();
  Update();
  EXPECT_FALSE(user.alive);
  EXPECT_EQ(scene.users.TakeFreeUserId(), 1);
}

TEST_F(UserUpdateTest, ANewUserWithoutPixelsIsNobody) {
  SceneUser& user = scene.NewUser(Standing, Depth);
  // Component 1 loses its owner before the first update, so the user is still new and has nothing
  // to be measured by.
  scene.components[1].userId = 0;
  Update();
  EXPECT_FALSE(user.alive);
}

TEST_F(UserUpdateTest, UsersWhoTouchKeepTheirPixels) {
  SceneUser& left = scene.NewUser({40, 20, 69, 109}, Depth);
  SceneUser& right = scene.NewUser({80, 20, 109, 109}, Depth);
  Update();
  scene.RemapLabels();

  // They close up, and the labelling gives everything to the left one.
  scene.NextFrame();
  contacts[left.id][right.id] = TouchingArea + 1;
  // One component now spans columns 45 to 104, whose middle is 74.5, so the boundary between the
  // two users is expected near column 75.
  Show(left, {45, 20, 104, 109});
  Update();
  ASSERT_EQ(pairs.size(), 1u);
  EXPECT_EQ(pairs[0].rightId, right.id);
  EXPECT_NEAR(pairs[0].boundaryColumn, 75, 2);
  EXPECT_EQ(left.contactUserId, right.id);
  EXPECT_TRUE(right.inContact);
  EXPECT_TRUE(left.alive && right.alive);

  scene.RemapLabels();
  RemapTouching(scene.frame, scene.users, pairs);
  EXPECT_EQ(scene.frame.labels(46, 60), left.id);
  EXPECT_EQ(scene.frame.labels(103, 60), right.id);

  // They part.
  contacts = {};
  scene.NextFrame();
  Show(left, {40, 20, 69, 109});
  Show(right, {80, 20, 109, 109});
  Update();
  EXPECT_TRUE(pairs.empty());
  EXPECT_FALSE(right.inContact);
}

TEST_F(UserUpdateTest, TheOlderUserTakesOverARemnant) {
  SceneUser& older = scene.NewUser({80, 20, 109, 109}, Depth);
  Update();
  scene.NextFrame();
  Show(older, {80, 20, 109, 109});
  SceneUser& younger = scene.NewUser({40, 20, 69, 109}, Depth);
  Update();
  contacts[younger.id][older.id] = TouchingArea + 1;
  scene.NextFrame();
  Show(younger, {50, 20, 109, 109});
  Update();
  ASSERT_EQ(pairs.size(), 1u);

  scene.NextFrame();
  Show(younger, {80, 20, 109, 70});  // less than both were together
  Update();
  EXPECT_TRUE(pairs.empty());
  EXPECT_EQ(scene.components.UserOf(1), older.id);
  EXPECT_EQ(older.box.minX, 80);
  EXPECT_GT(older.fgArea, 0);
  // Row 45 is the middle of rows 20 to 70, so the older user is measured from the remnant in this
  // same update.
  EXPECT_NEAR(older.Center().y, scene.frame.room.WorldY(45, Depth), 14);
  EXPECT_EQ(younger.area, 0);
}

// Two older users each touch what is left of a younger one.
TEST_F(UserUpdateTest, ARemnantIsTakenOverOnce) {
  const Rect2D left = {20, 20, 49, 109}, right = {110, 20, 139, 109}, between = {60, 20, 99, 109};
  SceneUser& first = scene.NewUser(left, Depth);
  SceneUser& second = scene.NewUser(right, Depth);
  Update();
  scene.NextFrame();
  Show(first, left);
  Show(second, right);
  SceneUser& younger = scene.NewUser(between, Depth);
  Update();
  contacts[younger.id][first.id] = contacts[younger.id][second.id] = TouchingArea + 1;
  // The younger user shrinks from 40 columns to 10 while both contacts stay set, so either older
  // user could claim the rest.
  for (const Rect2D& area : {between, Rect2D{70, 20, 79, 109}}) {
    scene.NextFrame();
    Show(first, left);
    Show(second, right);
    Show(younger, area);
    Update();
  }
  EXPECT_EQ(younger.area, 0);
  // Component 3 is the younger user's, the third to be added in the frame. Had the second user
  // received it as well, the second box would begin at column 70 instead of 110.
  EXPECT_EQ(scene.components.UserOf(3), first.id);
  EXPECT_EQ(second.box.minX, right.minX);
  EXPECT_FALSE(second.occluded);
}

}  // namespace
