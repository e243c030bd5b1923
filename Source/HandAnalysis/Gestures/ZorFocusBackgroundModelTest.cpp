/*
 * Checks the background model against an artificial scene that first stands still for 50 frames.
 * Each test then alters the scene, shows it frame by frame and reads back the change image or the
 * foreground. The occupancy mask and the tracked rectangles are filled in by hand, without any
 * tracker.
 */
#include "HandAnalysis/Gestures/ZorFocusBackgroundModel.h"

#include <gtest/gtest.h>

#include "HandAnalysis/TestDepthScene.h"

namespace {

class ZorFocusBackgroundModelTest : public testing::Test {
protected:
  ZorFocusBackgroundModelTest() : frames(scene.Camera().Node(), 2), model(frames), occupancy(120, 160) {
    for (int i = 0; i < 50; ++i)
      Show();
  }

  // The shift map has to be brought up to date between taking the frame and updating the model.
  void Show() {
    frames.Take(scene.MetaData(++m_nFrameId));
    frames.UpdateShiftMap();
    model.UpdateFrame(frames, occupancy, tracked);
  }
  int ChangeAt(int x, int y) const { return model.GetDiffFgImage()(x, y); }

  TestDepthScene scene;
  DepthHistory frames;
  ZorFocusBackgroundModel model;
  Array2D<uint16_t> occupancy;
  std::vector<Rect2D> tracked;

private:
  int m_nFrameId = 0;
};

TEST_F(ZorFocusBackgroundModelTest, MarksWhatHasChangedForHalfASecond) {
  EXPECT_EQ(ChangeAt(80, 60), 0) << "the wall";
  scene.AddBall({0, 0, 1500}, 100);
  scene.AddBall({500, 0, 1500}, 100);
  const int held = 80 + 44;  // the right ball's column
  for (int y = 0; y < 120; ++y)
    std::fill(occupancy.Row(y) + 100, occupancy.Row(y) + 160, uint16_t{1});
  // 35 frames outlast both spans: 15 at column 80, outside the mask, and 30 at column 124, inside
  // it.
  for (int still = 0; still < 35; ++still) {
    Show();
    EXPECT_EQ(ChangeAt(80, 60), still < 15 ? still + 1 : 0);
    EXPECT_EQ(ChangeAt(held, 60), still < 30 ? still + 1 : 0) << "twice as long where a hand is followed";
    EXPECT_EQ(ChangeAt(80, 20), 0);
  }
  scene.Clear();
  Show();
  EXPECT_EQ(ChangeAt(80, 60), 0) << "only foreground counts";
}

// What appears where nothing was seen before, and goes on from the wall, is learnt as a part of it.
TEST_F(ZorFocusBackgroundModelTest, DoesNotLearnFollowedHands) {
  scene.Depth().Fill({20, 40, 60, 80}, 0);
  scene.Depth().Fill({100, 40, 140, 80}, 0);
  for (int i = 0; i < 20; ++i)
    Show();
  scene.Depth().Fill({20, 40, 60, 60}, 2500);
  scene.Depth().Fill({100, 40, 140, 60}, 2500);
  // The second rectangle begins at column 130, yet the check at column 120 must find foreground:
  // touching a patch also spares its pixels outside the rectangle.
  tracked = {{70, 0, 75, 5}, {130, 50, 150, 55}};
  Show();
  Show();
  EXPECT_EQ(model.Foreground()(40, 50), 0);
  EXPECT_NE(model.Foreground()(120, 50), 0) << "a hand is followed there";
}

}  // namespace
