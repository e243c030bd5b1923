/*
 * Checks how depth frames are taken in: which samples survive a lower resolution, which depths are
 * dropped, and which frame sizes are refused.
 */
#include "HandAnalysis/ZorMultiResDepthMapContainer.h"

#include <gtest/gtest.h>

#include "HandAnalysis/TestDepthScene.h"
#include "SensorUtilities/Reports/SensorError.h"

namespace {

TEST(ZorMultiResDepthMapContainerTest, KeepsTopLeftSamplesAndDropsImpossibleDepths) {
  TestDepthScene scene(640, 480, 2000);
  // A width of 160 keeps every fourth sample of 640. So 8 and 16 become 2 and 4, 12 and 16 become
  // 3 and 4, and 9 is skipped.
  scene.Depth()(8, 16) = 1000;
  scene.Depth()(9, 16) = 60000;
  scene.Depth()(12, 16) = 60000;
  ZorMultiResDepthMapContainer frames(scene.Camera().Node());
  frames.Update(scene.MetaData(1), true);
  EXPECT_EQ(frames.Current().depth(9, 16), 0);
  EXPECT_EQ(frames.Current().shift(9, 16), 0);
  EXPECT_EQ(frames.Current().shift(0, 0), 916);

  const ZoDepthMapContainer level = frames.Level(2);
  EXPECT_EQ(level.Width(), 160);
  EXPECT_EQ(level.depth(2, 4), 1000);
  EXPECT_EQ(level.depth(3, 4), 0);
  EXPECT_EQ(level.converter->Width(), 160);

  frames.SetResolution(2);
  // Going straight to the lower resolution must give the same sample as Level did.
  frames.Update(scene.MetaData(2), false);
  EXPECT_EQ(frames.Current().depth(2, 4), 1000);
  EXPECT_TRUE(frames.Current().shift.Empty());
}

TEST(ZorMultiResDepthMapContainerTest, HasNoDepthBeforeTheFirstFrame) {
  TestDepthScene scene;
  ZorMultiResDepthMapContainer frames(scene.Camera().Node());
  // Metadata without a frame must still give a readable map, filled with zeros.
  frames.Update(xn::DepthMetaData(), true);
  EXPECT_EQ(frames.Current().depth(80, 60), 0);
}

TEST(ZorMultiResDepthMapContainerTest, RefusesOtherSizes) {
  MockDepth camera(1280, 1024);
  EXPECT_THROW(ZorMultiResDepthMapContainer frames(camera.Node()), SensorError);
}

}  // namespace
