/*
 * Puts two users side by side at one depth and checks which background components FillHoles gives
 * away, and that only those get an area.
 */
#include "SceneAnalysis/Segmentation/HoleFilling.h"

#include <gtest/gtest.h>

#include "SceneAnalysis/Segmentation/TestFrame.h"

namespace {

constexpr int Depth = 2000;  // mm

TEST(HoleFillingTest, FillsWhatAUserEncloses) {
  const struct {
    const char* what;
    Rect2D area;
    int depth;
    // 0 for nobody. The hat touches the first user only along its row 19, so its contacts span no
    // height: 0 * 10 is less than 9 * 7.
    int owner;
  } cases[] = {
      {"a hole", {55, 50, 64, 59}, Depth, 1},
      {"something behind a hole", {55, 50, 64, 59}, Depth + 200, 0},
      {"a hat", {55, 10, 74, 19}, Depth, 0},
      {"a piece between two users", {76, 50, 79, 59}, Depth, 0},
  };
  for (const auto& [what, area, depth, owner] : cases) {
    TestFrame scene;
    scene.NewUser({50, 20, 79, 109}, Depth);
    scene.NewUser({80, 40, 109, 109}, Depth);
    const int hole = scene.AddBackground(area, depth);
    FillHoles(scene.frame, scene.components, scene.users);
    EXPECT_EQ(scene.components.UserOf(hole), owner) << what;
    EXPECT_EQ(scene.components[hole].area > 0, owner != 0) << what;
  }
}

}  // namespace
