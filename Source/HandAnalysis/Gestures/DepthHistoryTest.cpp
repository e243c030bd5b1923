/*
 * Takes ten frames with gaps of several sizes between their ids and checks what the ring of eight
 * still gives back.
 */
#include "HandAnalysis/Gestures/DepthHistory.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "HandAnalysis/TestDepthScene.h"

namespace {

TEST(DepthHistoryTest, KnowsTheFrameBeforeWhateverWasMissedBetween) {
  for (const int interval : {1, 5, 8, 16}) {
    TestDepthScene scene;
    DepthHistory frames(scene.Camera().Node(), QQVGA);
    for (int i = 1; i <= 10; ++i) {
      scene.Depth().Fill(static_cast<uint16_t>(1000 + i));
      frames.Take(scene.MetaData(i * interval));
      const int before = std::max(1, i - 1);
      EXPECT_EQ(frames.Previous().frameId, before * interval);
      EXPECT_EQ(frames.Previous().depth(0, 0), 1000 + before) << interval;
    }
    // The ring now holds the third to the tenth frame; the tenth took the place of the second.
    EXPECT_EQ(frames.Find(3 * interval)->depth(0, 0), 1003);
    EXPECT_EQ(frames.Find(2 * interval), nullptr) << "too old";
  }
}

}  // namespace
