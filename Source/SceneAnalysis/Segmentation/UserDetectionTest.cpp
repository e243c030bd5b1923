/*
 * Checks the three ways to find new users: by foreground, by confirmed suspects and by points
 * named from outside. Only the foreground tests set a wall, after the components are drawn. The
 * other two start from components added as background, which carry no measurements, so the
 * detection has to measure them itself.
 */
#include "SceneAnalysis/Segmentation/UserDetection.h"

#include <gtest/gtest.h>

#include "SceneAnalysis/Segmentation/TestFrame.h"

namespace {

constexpr int Depth = 2000;  // mm; a pixel is 13.9 mm wide at that depth
constexpr int Wall = 4000;
constexpr Rect2D Standing = {70, 20, 99, 109};  // 403 x 1236 mm

TEST(UserDetectionTest, ForegroundOfAPersonsSizeIsANewUser) {
  // Sizes run from edge pixel to edge pixel: rows 60 to 104 are 44 steps of 13.9 mm, or 611 mm.
  // The widest person allowed lies between 57 and 58 columns.
  const struct {
    const char* what;
    Rect2D area;
    int wall;
    bool isUser;
  } cases[] = {
      {"a person", Standing, Wall, true},
      {"611 mm tall", {70, 60, 99, 104}, Wall, false},
      {"792 mm wide", {42, 20, 99, 109}, Wall, true},
      {"806 mm wide", {41, 20, 99, 109}, Wall, false},
      {"in front of nothing known", Standing, 0, false},
  };
  for (const auto& [what, area, wall, isUser] : cases) {
    TestFrame scene;
    scene.Add(area, Depth);
    scene.SetWall(wall);
    EXPECT_EQ(DetectByBg(scene.frame, scene.components, scene.users), isUser) << what;
    EXPECT_EQ(scene.components.UserOf(1), isUser ? 1 : 0) << what;
    EXPECT_EQ(scene.users[1].alive, isUser) << what;
  }
}

TEST(UserDetectionTest, APersonInPiecesIsOneUser) {
  TestFrame scene;
  // Alone this piece is 40 rows or 556 mm tall, less than the 611 mm refused above.
  scene.Add({70, 20, 99, 60}, Depth);
  scene.Add({72, 62, 99, 109}, Depth);
  const int halfLearnt = scene.AddBackground({98, 20, 110, 109}, Depth);
  scene.SetWall(Wall);
  EXPECT_TRUE(DetectByBg(scene.frame, scene.components, scene.users));
  for (int label : {1, 2, halfLearnt})
    EXPECT_EQ(scene.components.UserOf(label), 1) << "component " << label;
  EXPECT_FALSE(scene.users[2].alive);
}

// Whoever shows up in the shadow of somebody who hides a user may be that one.
TEST(UserDetectionTest, SomebodyHiddenIsNotNew) {
  for (bool isMirrored : {false, true}) {
    TestFrame scene;
    scene.frame.isMirrored = isMirrored;
    SceneUser& hidden = scene.NewUser(Standing, Depth);
    // Labels start again at 1 after NextFrame, so a label kept here would point to the occluder's
    // component. Without components he may be anywhere in the shadow.
    hidden.ccs.Clear();
    scene.NextFrame();
    SceneUser& occluder = scene.NewUser({60, 10, 80, 109}, 1500);  // with a shadow of 6 columns
    occluder.occluding = occluder.occludes[hidden.id] = true;
    // Left of the occluder. Unmirrored, the shadow covers columns 54 to 59 and meets this region,
    // which ends at 55; mirrored, it falls on the other side and the region is new.
    scene.Add({30, 20, 55, 109}, Depth);
    scene.SetWall(Wall);
    EXPECT_EQ(DetectByBg(scene.frame, scene.components, scene.users), isMirrored);
  }
}

TEST(UserDetectionTest, AConfirmedSuspectIsANewUserOnce) {
  const struct {
    Rect2D area;
    bool isUser;
  } cases[] = {{Standing, true}, {{75, 50, 84, 95}, false}};  // the second one has 0.09 m2
  // The small one has 10 x 46 pixels of about 193 mm2, some 89,000 mm2, below MinSuspectAreaMm2.
  for (const auto& [area, isUser] : cases) {
    TestFrame scene;
    const int label = scene.AddBackground(area, Depth);
    MotionCluster cluster;
    cluster.minColumn = 69;
    cluster.maxColumn = 100;
    cluster.topRow = 19;
    cluster.bottomRow = 110;
    cluster.minDepth10 = Depth;
    cluster.maxDepth90 = Depth + 50;
    std::vector suspects = {Suspect(cluster)};
    EXPECT_FALSE(DetectBySuspects(scene.frame, scene.components, scene.users, suspects)) << "not confirmed";
    suspects[0].confirmed = true;
    EXPECT_EQ(DetectBySuspects(scene.frame, scene.components, scene.users, suspects), isUser);
    EXPECT_EQ(scene.components.UserOf(label), isUser ? 1 : 0);
    // The new user now accounts for what moves in the box; the small component is still too
    // little.
    EXPECT_FALSE(DetectBySuspects(scene.frame, scene.components, scene.users, suspects));
  }
}

TEST(UserDetectionTest, ScenePointsNamePeople) {
  TestFrame scene;
  const int low = scene.AddBackground({10, 60, 39, 104}, Depth);
  // 1237 mm tall, so height squared over ten is about 153,000 mm2, but its 450 pixels cover only
  // some 87,000: a pole. The person covers about 521,000.
  const int pole = scene.AddBackground({50, 20, 54, 109}, Depth);
  const int person = scene.AddBackground(Standing, Depth);
  // Four points outside the picture, one without depth, then one on each component in turn.
  DetectAtScenePoints(scene.frame, scene.components, scene.users,
                      {{-1, 5}, {160, 5}, {5, 120}, {2000000000, 2000000000}, {5, 5}, {20, 70}, {52, 50}, {80, 50}});
  EXPECT_EQ(scene.components.UserOf(low), 0);
  EXPECT_EQ(scene.components.UserOf(pole), 0);
  EXPECT_EQ(scene.components.UserOf(person), 1);
  EXPECT_EQ(scene.components[person].zCenter, Depth);

  // Each point takes another id, even on the same person, until none is free and the rest are
  // passed over.
  const ScenePoints many(20, {80, 50});
  DetectAtScenePoints(scene.frame, scene.components, scene.users, many);
  EXPECT_FALSE(scene.users.HasFreeUserId());
}

}  // namespace
