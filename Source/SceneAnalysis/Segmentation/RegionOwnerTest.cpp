/*
 * Checks which user a loose foreground region falls to, and when it becomes somebody new.
 * FindRegionOwner is reached through DetectByBg, which asks it only about regions that pass as a
 * person and are not explained by a user nearby. Each test draws users and a region, then sets the
 * wall last, because SetWall copies the foreground from the components present at that moment.
 * Tests that need a past run UpdateUserRecords and NextFrame first.
 */
#include "SceneAnalysis/Segmentation/RegionOwner.h"

#include <gtest/gtest.h>

#include "SceneAnalysis/Segmentation/TestFrame.h"
#include "SceneAnalysis/Segmentation/UserDetection.h"
#include "SceneAnalysis/Users/UserUpdate.h"

namespace {

constexpr int Depth = 2000;  // mm; a pixel is 13.9 mm wide at that depth
constexpr int Wall = 4000;

TEST(RegionOwnerTest, ALimbThatComesOffAWalkerIsHis) {
  const struct {
    const char* what;
    Rect2D area;
    int depth;
    bool isHis;
  } cases[] = {
      {"the far leg, 250 mm beside his middle", {90, 55, 100, 109}, 2250, true},
      {"somebody 380 mm beside him", {99, 40, 112, 109}, 2100, false},
      {"a child 300 mm in front of him", {90, 35, 100, 109}, 1700, false},
  };
  for (const auto& [what, area, depth, isHis] : cases) {
    TestFrame scene;
    const SceneUser& user = scene.NewUser({70, 20, 89, 109}, Depth);
    const int label = scene.Add(area, depth);
    scene.SetWall(Wall);
    // True whether the region went to an owner or became user 2, so only the ids below tell which.
    EXPECT_TRUE(DetectByBg(scene.frame, scene.components, scene.users)) << what;
    EXPECT_EQ(scene.components.UserOf(label) == user.id, isHis) << what;
    EXPECT_EQ(scene.users[2].alive, !isHis) << what;
  }
}

TEST(RegionOwnerTest, WhoShowsOnBothSidesOfSomebodyIsOneUser) {
  for (bool isHidden : {true, false}) {
    TestFrame scene;
    const SceneUser& user = scene.NewUser({62, 20, 65, 99}, 3000);
    // He fills columns 68 to 77 of the gap between the pieces, 66 to 79. With nobody there the
    // right piece is a new user.
    if (isHidden) scene.NewUser({68, 10, 77, 109}, Depth);
    const int label = scene.Add({80, 30, 83, 99}, 3000);
    scene.SetWall(Wall);
    EXPECT_TRUE(DetectByBg(scene.frame, scene.components, scene.users));
    EXPECT_EQ(scene.components.UserOf(label) == user.id, isHidden);
  }
}

// Of somebody who walks in an arm is seen first, and is lost when the rest of him shows.
TEST(RegionOwnerTest, AUserWhoWasOnlyAPieceGetsTheWholeBody) {
  // 30 updates are still young enough, 31 are not. The body's middle is 32 columns, about 445 mm,
  // from the piece's, farther than the 380 mm refused for a walker's limb above.
  for (const auto& [updates, isHis] : {std::pair{30, true}, {31, false}}) {
    TestFrame scene;
    TouchingPairs pairs;
    const SceneUser& user = scene.NewUser({130, 20, 135, 109}, Depth);
    for (int i = 0; i < updates; ++i) {
      UpdateUserRecords(scene.frame, scene.components, scene.users, {}, pairs);
      scene.NextFrame();
    }
    const int label = scene.Add({90, 20, 110, 109}, Depth);
    scene.SetWall(Wall);
    EXPECT_TRUE(DetectByBg(scene.frame, scene.components, scene.users));
    EXPECT_EQ(scene.components.UserOf(label) == user.id, isHis) << updates << " updates old";
  }
}

// At ten frames a second somebody who walks towards the camera is more than 100 mm nearer in each: no pixel looks the
// same.
TEST(RegionOwnerTest, AUserWhoMovesFastKeepsHisId) {
  for (bool wasThere : {true, false}) {
    TestFrame scene;
    TouchingPairs pairs;
    SceneUser& user = scene.NewUser({70, 20, 89, 109}, Depth);
    // Well past the 30 updates of the test before, so youth cannot explain the result.
    user.age = 100;
    const auto update = [&] { UpdateUserRecords(scene.frame, scene.components, scene.users, {}, pairs); };
    update();
    scene.NextFrame();
    // This second update sees an empty picture, so he was already gone before the region shows up.
    if (!wasThere) update();
    const int label = scene.Add({74, 15, 95, 113}, Depth - 300);
    scene.SetWall(Wall);
    EXPECT_TRUE(DetectByBg(scene.frame, scene.components, scene.users));
    EXPECT_EQ(scene.components.UserOf(label) == user.id, wasThere);
  }
}

TEST(RegionOwnerTest, WhoeverIsWithSomebodyIsFoundBesideHim) {
  const struct {
    const char* what;
    bool isWithHim, isBack, isHis;
  } cases[] = {
      {"he is hidden", false, false, false},
      {"the other one has his pixels", true, false, true},
      {"he has just parted from him", true, true, false},
  };
  for (const auto& [what, isWithHim, isBack, isHis] : cases) {
    TestFrame scene;
    TouchingPairs pairs;
    const SceneUser& other = scene.NewUser({20, 20, 39, 109}, Depth);
    SceneUser& user = scene.NewUser({50, 20, 69, 109}, Depth);
    user.age = 100;
    for (int i = 0; i < 2; ++i) {  // in the second nothing is left of him
      UpdateUserRecords(scene.frame, scene.components, scene.users, {}, pairs);
      scene.NextFrame();
    }
    // The region's middle is 40 columns, about 556 mm, from his last place; here that counts as
    // him only while the other one has his pixels.
    if (isWithHim) user.takenOverBy = other.id;
    if (isBack) scene.users.AttachComponent(user, scene.Add({50, 20, 69, 109}, Depth), scene.components);
    const int label = scene.Add({90, 20, 109, 109}, Depth);
    scene.SetWall(Wall);
    EXPECT_TRUE(DetectByBg(scene.frame, scene.components, scene.users)) << what;
    EXPECT_EQ(scene.components.UserOf(label) == user.id, isHis) << what;
  }
}

TEST(RegionOwnerTest, ALimbBetweenTwoUsersIsTheNearerOnes) {
  TestFrame scene;
  scene.NewUser({60, 20, 75, 109}, Depth);
  // Made second, so that taking the first user in reach would fail. His middle is 11 columns from
  // the limb's, the other's 13.
  const SceneUser& nearer = scene.NewUser({84, 20, 99, 109}, Depth);
  const int label = scene.Add({78, 45, 82, 109}, Depth + 200);
  scene.SetWall(Wall);
  EXPECT_TRUE(DetectByBg(scene.frame, scene.components, scene.users));
  EXPECT_EQ(scene.components.UserOf(label), nearer.id);
}

// To a camera that looks down by 30 degrees the legs are farther than the rest of the body.
TEST(RegionOwnerTest, LegsAreBelowTheBodyAlsoForATiltedCamera) {
  TestFrame scene;
  // Must come before NewUser and Add, which compute room positions with the tilt set by then.
  scene.frame.room.SetTilt(887, -512);
  const SceneUser& user = scene.NewUser({70, 10, 89, 50}, Depth);
  // 420 mm farther, so that it shares no depth with the body: DetectByBg passes over a region that
  // shares depth and more than half of its columns with a user.
  const int label = scene.Add({72, 55, 87, 115}, Depth + 420);
  scene.SetWall(Wall);
  EXPECT_TRUE(DetectByBg(scene.frame, scene.components, scene.users));
  EXPECT_EQ(scene.components.UserOf(label), user.id);
}

}  // namespace
