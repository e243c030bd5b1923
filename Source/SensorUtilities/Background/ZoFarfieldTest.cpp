/*
 * Shows a drawn scene of 160 by 120 pixels to the background model, frame by frame, and checks
 * what the model learns, forgets and reports. Once a plain wall is the background, rectangles of
 * another depth are drawn and stay in the scene while further frames are shown. Many checks sit on
 * both sides of the frame in which the outcome changes, so the frame counts are part of what is
 * tested.
 */
#include "SensorUtilities/Background/ZoFarfield.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "SensorUtilities/Background/TestFarfieldScene.h"

namespace {

using testing::Each;
using testing::Eq;

constexpr int Wall = 4000;                // mm
constexpr Rect2D Middle{76, 56, 83, 63};  // too small to look like camera motion

class ZoFarfieldTest : public testing::Test {
protected:
  ZoFarfieldTest() {
    m_model.Allocate(QQVGA, true, ZoFarfield::DefaultMargin, m_scene.Converter(), m_scene.ShiftToDepth());
  }

  void Show(int frames = 1) {
    while (frames-- > 0)
      m_model.Run(m_scene.Next());
  }
  // Ten frames are more than the three that a still scene takes to be learnt.
  void LearnWall() {
    m_scene.Fill(Wall);
    Show(10);
  }
  int BackgroundInTheMiddle() const { return m_model.Background()(80, 60); }

  TestFarfieldScene m_scene{QQVGA};
  ZoFarfield m_model;
};

TEST_F(ZoFarfieldTest, KnowsAStillRoomFromTheThirdFrame) {
  m_scene.Fill(Wall);
  Show();
  EXPECT_TRUE(m_model.BackgroundReset());
  // The model compares three frames, so after two of them every pixel still waits for its first
  // background.
  Show();
  EXPECT_THAT(m_model.Background(), Each(Eq(ZoFarfield::Relearning)));
  Show();
  EXPECT_FALSE(m_model.BackgroundReset());
  EXPECT_THAT(m_model.Background(), Each(Eq(m_scene.ToShift(Wall))));
  EXPECT_THAT(m_model.Foreground(), Each(Eq(0)));
}

TEST_F(ZoFarfieldTest, BackgroundMovesAwayToWhatIsStableAndNeverNearer) {
  LearnWall();
  const int wall = BackgroundInTheMiddle();
  m_scene.Draw(Middle, 3000);
  Show(5);
  EXPECT_EQ(BackgroundInTheMiddle(), wall);
  m_scene.Draw(Middle, 5000);
  // The oldest of the three compared frames still shows 3000, so the farther shift is not stable
  // until one more frame has passed.
  Show(2);
  EXPECT_EQ(BackgroundInTheMiddle(), wall);
  Show();
  EXPECT_EQ(BackgroundInTheMiddle(), m_scene.ToShift(5000));
}

TEST_F(ZoFarfieldTest, BackgroundIsForgottenAfterElevenFramesWithoutDepth) {
  LearnWall();
  m_scene.Draw(Middle, 0);
  // The ages reach 10 here, the last value that keeps the background. The next frame makes it 11.
  Show(10);
  EXPECT_EQ(BackgroundInTheMiddle(), m_scene.ToShift(Wall));
  Show();
  EXPECT_EQ(BackgroundInTheMiddle(), ZoFarfield::NoBackground);
}

TEST_F(ZoFarfieldTest, ForegroundIsMoreThanTheMarginNearerThanTheBackground) {
  LearnWall();
  const int wall = m_scene.ToShift(Wall);
  const int barely = m_scene.ShiftToDepth()[wall - 4];
  // The depth must convert back to the same shift, or the loop would test another distance than it
  // means to.
  ASSERT_EQ(m_scene.ToShift(barely), wall - 4);
  // With the margin of 3, wall - 3 only reaches the wall's shift and is no foreground, while wall
  // - 4 stays one below it and is. Adding 0 turns the 16-bit depth into an int, so that both pairs
  // have one type.
  for (const auto& [depth, expected] :
       {std::pair(m_scene.ShiftToDepth()[wall - 3] + 0, 0), std::pair(barely, barely)}) {
    m_scene.Draw(Middle, depth);
    Show();
    EXPECT_EQ(m_model.Foreground()(80, 60), expected) << depth;
  }
}

// A part of the room whose background was lost is learnt again because it goes on smoothly beyond its edge.
TEST_F(ZoFarfieldTest, ForegroundThatContinuesTheRoomIsLearnt) {
  LearnWall();
  m_scene.Draw(Middle, 0);
  // After eleven frames the background in the middle is 0, and the comparison with stable shifts
  // never fills in a 0. Only learning the foreground itself can bring the wall back.
  Show(15);
  m_scene.Draw(Middle, Wall);
  Show(2);
  EXPECT_EQ(BackgroundInTheMiddle(), m_scene.ToShift(Wall));
  EXPECT_THAT(m_model.Background(), Each(Eq(m_scene.ToShift(Wall))));
}

// In front of a known background nothing is learnt, however still it is.
TEST_F(ZoFarfieldTest, ObjectInFrontOfTheRoomStaysForeground) {
  LearnWall();
  m_scene.Draw(Middle, 2500);
  Show(100);
  EXPECT_EQ(m_model.Foreground()(80, 60), 2500);
  EXPECT_EQ(BackgroundInTheMiddle(), m_scene.ToShift(Wall));
}

TEST_F(ZoFarfieldTest, LargeObjectThatPopsUpAndStaysIsTakenForAPartOfTheRoom) {
  LearnWall();
  // 80 by 80 pixels are a third of the picture.
  m_scene.Draw({40, 20, 119, 99}, 2500);
  Show();
  EXPECT_TRUE(m_model.MotionSuspected());
  Show();
  // Over two frames the jump is still faster than people are.
  EXPECT_TRUE(m_model.MotionDetected());
  Show(20);
  // The background came nearer, which the step that moves it away to stable shifts cannot do: the
  // scene was learnt anew.
  EXPECT_EQ(BackgroundInTheMiddle(), m_scene.ToShift(2500));
  EXPECT_FALSE(m_model.MotionDetected());
}

// 0.2 m2 at once raise an alarm, but are no camera motion over two frames.
TEST_F(ZoFarfieldTest, WhatRaisedAFalseAlarmIsLearnt) {
  LearnWall();
  m_scene.Draw({67, 47, 92, 72}, 2500);
  Show();
  EXPECT_TRUE(m_model.MotionSuspected());
  EXPECT_EQ(BackgroundInTheMiddle(), m_scene.ToShift(Wall));
  Show();
  EXPECT_FALSE(m_model.MotionSuspected());
  EXPECT_FALSE(m_model.MotionDetected());
  // Here, too, the background came nearer, although the wall behind the object was known. The
  // smaller object of the test above that never raised an alarm stays foreground.
  EXPECT_EQ(BackgroundInTheMiddle(), m_scene.ToShift(2500));
}

TEST_F(ZoFarfieldTest, LearnsAnewAfterTheCameraMoved) {
  LearnWall();
  // The near strip grows by 25 columns a frame, from 51 to 151 of the 160, while it comes 250 mm
  // nearer each time.
  for (int depth = 3500; depth >= 2500; depth -= 250) {
    m_scene.Draw({0, 0, (4000 - depth) / 10, 119}, depth);
    Show();
  }
  EXPECT_TRUE(m_model.MotionDetected());
  int frames = 0;
  for (; m_model.MotionDetected() && frames < 30; ++frames)
    Show();
  EXPECT_LT(frames, 30);
  EXPECT_EQ(m_model.FramesSinceReset(), 0);
  EXPECT_TRUE(m_model.BackgroundReset());
  // One frame is enough here: the strip has stood still at 2500 since the last step of the
  // approach, so the three compared frames already agree.
  Show();
  EXPECT_EQ(m_model.Background()(10, 60), m_scene.ToShift(2500));
  EXPECT_THAT(m_model.Foreground(), Each(Eq(0)));
}

class BlockedViewTest : public ZoFarfieldTest {
protected:
  // The lowest part of the picture, in percent, is all that has depth.
  void ShowOnly(int percent) {
    m_scene.Fill(Wall);
    // For 65 percent, rows 0 to 41 lose their depth and the lower 78 of the 120 keep it.
    m_scene.Draw({0, 0, 159, 119 - 120 * percent / 100}, 0);
    Show();
  }
};

TEST_F(BlockedViewTest, IsBlockedWithoutDepthAndClearsWhenMostOfItIsBack) {
  LearnWall();
  m_scene.Fill(0);
  Show();
  EXPECT_TRUE(m_model.Occluded());
  ShowOnly(65);
  EXPECT_TRUE(m_model.Occluded()) << "the part with depth is too small";
  ShowOnly(80);
  EXPECT_FALSE(m_model.Occluded());
  // The limits for blocking and clearing differ: 65 percent was too little to end the blocked
  // state, yet 55 percent does not start it again.
  ShowOnly(55);
  EXPECT_FALSE(m_model.Occluded());
}

TEST_F(BlockedViewTest, BackgroundOutlivesABlockedView) {
  LearnWall();
  m_scene.Fill(0);
  // Thirty frames without depth are far more than the eleven that normally clear a background.
  Show(30);
  m_scene.Fill(Wall);
  m_scene.Draw(Middle, 2500);
  Show();
  EXPECT_FALSE(m_model.Occluded());
  EXPECT_FALSE(m_model.MotionDuringOcclusion());
  // Had the model learnt anew, the still object would have become background within these ten
  // frames.
  for (int frame = 0; frame < 10; ++frame) {
    EXPECT_EQ(m_model.Foreground()(80, 60), 2500);
    EXPECT_FALSE(m_model.MotionSuspected());
    Show();
  }
}

TEST_F(ZoFarfieldTest, FramesOfAnUnknownSizeAreLeftOut) {
  LearnWall();
  Array2D<uint16_t> odd(100, 160);
  FarfieldFrame frame;
  frame.depth = frame.previousDepth = frame.shift[0] = frame.shift[1] = frame.shift[2] = odd;
  m_model.Run(frame);
  EXPECT_THAT(m_model.Background(), Each(Eq(m_scene.ToShift(Wall))));
}

}  // namespace
