/*
 * Runs LabelGluing on users and loose parts drawn as rectangles in front of a wall, and checks who
 * owns each part afterwards.
 */
#include "SceneAnalysis/Segmentation/LabelGluing.h"

#include <gtest/gtest.h>

#include "SceneAnalysis/Segmentation/TestFrame.h"

namespace {

constexpr int Depth = 2000;  // mm; a pixel is 13.9 mm wide at that depth
constexpr int Wall = 4000;
constexpr Rect2D Body = {70, 30, 99, 109};

TEST(LabelGluingTest, GivesUsersTheirLooseParts) {
  const struct {
    const char* what;
    Rect2D area;
    int depth;
    int wall;
    // A part that starts at column 104 is past the body's last column plus one, 99 + 1, and is
    // turned down before any contact is measured. The next person covers rows 40 to 109, 69 * 13.9
    // = 958 mm, too tall to be glued.
    bool isGlued;
  } cases[] = {
      {"an arm", {100, 40, 109, 49}, Depth, Wall, true},
      {"an arm pointing back", {100, 40, 109, 49}, Depth + 600, Wall, true},
      {"something large 600 mm behind", {100, 40, 129, 49}, Depth + 600, Wall, false},
      {"something 900 mm behind", {100, 40, 109, 49}, Depth + 900, Wall, false},
      {"something that does not touch", {104, 40, 113, 49}, Depth, Wall, false},
      {"what comes in from the side", {100, 40, 159, 49}, Depth, Wall, false},
      {"the next person, 958 mm tall", {100, 40, 104, 109}, Depth, Wall, false},
      {"a part of the wall", {100, 40, 109, 49}, Depth, Depth, false},
  };
  for (const auto& [what, area, depth, wall, isGlued] : cases) {
    TestFrame scene;
    const SceneUser& user = scene.NewUser(Body, Depth);
    const int part = scene.Add(area, depth);
    scene.SetWall(wall);
    LabelGluing(scene.frame, scene.components, scene.users);
    EXPECT_EQ(scene.components.UserOf(part), isGlued ? user.id : 0) << what;
  }
}

TEST(LabelGluingTest, OfTwoUsersTheCloserOneGetsThePart) {
  for (int owner : {1, 2}) {
    TestFrame scene;
    scene.NewUser({40, 30, 69, 109}, 2000);
    scene.NewUser({90, 30, 119, 109}, 2300);
    // The part fills all columns between the two, so it touches both and depth must decide: 2010
    // is 10 mm from the first and 290 from the second, 2290 the other way round.
    const int part = scene.Add({70, 40, 89, 49}, owner == 1 ? 2010 : 2290);
    scene.SetWall(Wall);
    LabelGluing(scene.frame, scene.components, scene.users);
    EXPECT_EQ(scene.components.UserOf(part), owner);
  }
}

// Somebody else's arm passes in front of the neck.
TEST(LabelGluingTest, FindsTheUserBehindSomethingNearer) {
  for (int armDepth : {1500, 1950}) {
    TestFrame scene;
    const SceneUser& user = scene.NewUser({70, 40, 99, 109}, Depth);
    // Covers the rows between head and body, so the two never touch. At 1950 it is only 50 mm
    // nearer than they are, too little to count as hiding the neck.
    scene.AddBackground({50, 34, 119, 39}, armDepth);
    const int head = scene.Add({78, 20, 91, 33}, Depth);
    scene.SetWall(Wall);
    LabelGluing(scene.frame, scene.components, scene.users);
    EXPECT_EQ(scene.components.UserOf(head), armDepth == 1500 ? user.id : 0) << "something at " << armDepth << " mm";
  }
}

}  // namespace
