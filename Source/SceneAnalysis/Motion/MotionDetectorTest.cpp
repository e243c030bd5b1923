/*
 * Feeds the detector drawn depth maps, a flat rectangle in front of a wall, and checks when its
 * suspect is confirmed. Show hands over one frame and expects exactly one suspect; Move shifts the
 * rectangle and calls Show for each frame. The tests try the distance moved, the height and a
 * jump.
 */
#include "SceneAnalysis/Motion/MotionDetector.h"

#include <gtest/gtest.h>

#include "Simulation/Scene/MockDepth.h"

namespace {

constexpr int Width = 160, Height = 120;
constexpr int Wall = 4000, Depth = 2000;      // mm; a pixel is 13.9 mm wide at that depth
constexpr Rect2D Person = {20, 20, 49, 109};  // 417 x 1250 mm

class MotionDetectorTest : public testing::Test {
protected:
  void Show(const Rect2D& figure) {
    m_depth.Fill(Wall);
    m_depth.Fill(figure, Depth);
    m_detector.Update({m_depth, m_noShadow, m_noShadow, false, RoomProjection(m_converter)});
    ASSERT_EQ(m_detector.Suspects().size(), 1u);
  }
  void Move(Rect2D& figure, int columnsPerFrame, int frames) {
    while (frames-- > 0) {
      figure.minX += columnsPerFrame;
      figure.maxX += columnsPerFrame;
      Show(figure);
    }
  }
  bool IsConfirmed() const { return m_detector.Suspects().front().confirmed; }

  MotionDetector m_detector;

private:
  WorldPointConverter m_converter{Width, Height, Simulation::Device::ZeroPlanePixelSize,
                                  Simulation::Device::ZeroPlaneDistance, Simulation::Device::MaxDepth};
  Array2D<uint16_t> m_depth{Height, Width}, m_noShadow{Height, Width};
};

TEST_F(MotionDetectorTest, ConfirmsWhoeverHasMovedTwentyCentimetres) {
  Rect2D person = Person;
  Show(person);
  Move(person, 0, 150);  // longer than a suspect's memory
  // 14 columns of 13.9 mm make 195 mm, just short of MinMovement; the next step makes it 16
  // columns, or 222 mm.
  Move(person, 2, 7);
  EXPECT_FALSE(IsConfirmed());
  Move(person, 2, 1);
  EXPECT_TRUE(IsConfirmed());
  EXPECT_EQ(m_detector.Suspects().front().Now().depthBox, (Box3D<int>{36, 20, Depth - 100, 65, 109, Depth}));
  // After this the history holds nothing but the new place, so the confirmation has to last
  // without it.
  Move(person, 0, 150);
  EXPECT_TRUE(IsConfirmed());
}

TEST_F(MotionDetectorTest, WhatIsLowIsNobody) {
  Rect2D figure = {20, 50, 49, 106};  // 778 mm
  Show(figure);
  Move(figure, 2, 40);
  EXPECT_FALSE(IsConfirmed());
  // The walk is still in the history, so the height alone decides now.
  figure.minY = 48;  // 806 mm
  Move(figure, 0, 1);
  EXPECT_TRUE(IsConfirmed());
  figure.minY = 50;
  Move(figure, 0, 1);
  EXPECT_FALSE(IsConfirmed());
}

TEST_F(MotionDetectorTest, WhatJumpsIsSomethingElse) {
  Rect2D person = Person;
  Show(person);
  Move(person, 2, 8);
  // This is more than MaxStep, so the confirmed suspect is erased and a new, unconfirmed one
  // starts in the same frame.
  Move(person, 8, 1);  // 111 mm
  EXPECT_FALSE(IsConfirmed());
}

}  // namespace
