#include "HandAnalysis/Tracking/HandMask.h"

#include <gtest/gtest.h>

#include "HandAnalysis/TestDepthScene.h"

namespace {

TEST(HandMaskTest, HoldsTheHandAndItsForearm) {
  // A wall just behind the hand, so that all of it counts as near. A pixel covers 10.4 mm.
  TestDepthScene scene(160, 120, 1550);
  const XnPoint3D hand = {0, 0, 1500};
  struct Case {
    XnVector3D direction;
    int x, y;  // pixels from the hand
    bool isMasked;
  };
  const Case cases[] = {
      {{0, 0, -1}, 15, 15, true}, {{0, 0, -1}, 30, 0, false},  {{0, 0, 0}, -30, 0, false}, {{1, 0, 0}, -30, 0, true},
      {{1, 0, 0}, 30, 0, false},  {{1, 0, 0}, -30, 12, false}, {{1, 0, 0}, -42, 0, false}, {{0, 1, 0}, 0, 30, true},
  };
  HandMask mask;
  mask.SetResolution(2);
  for (const Case& c : cases) {
    mask.Clear();
    const Rect2D bounds = mask.Add(scene.Frame(1), hand, c.direction);
    EXPECT_EQ(mask.Contains(80 + c.x, 60 + c.y), c.isMasked) << c.direction << ": " << c.x << ' ' << c.y;
    EXPECT_TRUE(!c.isMasked || bounds.Contains(80 + c.x, 60 + c.y));
  }
  for (int i = 0; i < 70000; ++i) {
    mask.Clear();
    ASSERT_FALSE(mask.Contains(80, 60));
  }
}

}  // namespace
