/*
 * Runs the slots on scenes of raised hands that drift to the right by 10 mm a frame. Show puts a
 * new frame into the history, which AssignTrackers and Update then work on; HandAt gives the place
 * of a hand in that newest frame. The cases cover tracing back, duplicates, loss and a full list.
 */
#include "HandAnalysis/Gestures/FocusSlots.h"

#include <gtest/gtest.h>

#include "HandAnalysis/TestDepthScene.h"

namespace {

class FocusSlotsTest : public testing::Test {
protected:
  FocusSlotsTest() : frames(scene.Camera().Node(), 2), changes(120, 160, 1), slots(2, changes, true, "") {}

  // Raised hands at these places, each a bit farther to the right in every frame.
  void Show(std::initializer_list<float> places) {
    scene.Clear();
    ++frameId;
    for (const float place : places) {
      const float x = place + Step * static_cast<float>(frameId);
      scene.AddLimb({x, -300, 1550}, {x, -60, 1510}, 35);
      scene.AddLimb({x, -20, 1500}, {x, 60, 1490}, 45);
    }
    frames.Take(scene.MetaData(frameId));
    frames.UpdateShiftMap();
  }
  XnPoint3D HandAt(float place) const { return {place + Step * static_cast<float>(frameId), 20, 1460}; }
  void Update() { slots.UpdateTrackers(frames.Current(), {}); }
  int Busy() {
    return static_cast<int>(std::ranges::count_if(slots, [](const FocusSlot& slot) { return !slot.IsFree(); }));
  }

  static constexpr float Step = 10;  // mm a frame
  TestDepthScene scene;
  DepthHistory frames;
  Array2D<uint16_t> changes;
  FocusSlots slots;
  int frameId = 0;
};

TEST_F(FocusSlotsTest, TracesAHandBackThroughTheLastFrames) {
  for (int i = 0; i < 20; ++i)
    Show({-200});
  ASSERT_TRUE(slots.AssignTrackers(frames, HandAt(-200), true));
  const FocusSlot& slot = *slots.begin();
  EXPECT_TRUE(slot.withForearm);
  EXPECT_EQ(slot.trajectory.LastFrame(), 20);
  EXPECT_EQ(slot.tracker.Position().X, HandAt(-200).X);
  // The history holds the last 8 of the 20 frames, so the trace ends at 13 and the entry for 12
  // stays empty.
  for (uint32_t f = 13; f <= 20; ++f) {
    const TrajectoryPoint& point = slot.trajectory[ZoTrajectory::SlotOf(f)];
    ASSERT_EQ(point.frameId, f);
    EXPECT_NEAR(point.position.X, -200 + Step * static_cast<float>(f), 15);
  }
  // 10 mm a frame at 30 frames a second make 300 mm/s.
  EXPECT_NEAR(slot.trajectory[16].velocity.X, Step * 30, 150);
  EXPECT_TRUE(slot.trajectory[12].IsEmpty());
}

TEST_F(FocusSlotsTest, KeepsTheOlderOfTwoTrackersOnAHand) {
  Show({-200, 200});
  slots.AssignTrackers(frames, HandAt(-200), false);
  slots.AssignTrackers(frames, HandAt(200), false);
  Update();
  EXPECT_EQ(Busy(), 2);
  Show({-200, 200});
  Update();
  // Puts a third tracker on the hand that slot 1 already follows. AssignTrackers does not look for
  // duplicates, so it stays busy until the next update.
  slots.AssignTrackers(frames, HandAt(200), false);
  EXPECT_EQ(Busy(), 3);
  Show({-200, 200});
  Update();
  EXPECT_EQ(Busy(), 2);
  EXPECT_EQ(slots.begin()[1].trajectory.StartFrame(), 1);
  EXPECT_TRUE(slots.begin()[2].IsFree());
  // Slot 2 was freed before its own turn in the update, so it adds no rectangle.
  EXPECT_EQ(slots.SlotRects().size(), 2);

  const Rect2D& occupied = slots.begin()->tracker.PixelBounds();
  EXPECT_EQ(slots.OccupancyMask()(occupied.minX, occupied.maxY), 1);
  EXPECT_EQ(slots.OccupancyMask()(0, 0), 0);
  // The tracked depth is near 1460 mm, so 90 more is within the limit of 100 and 150 more is
  // beyond it.
  EXPECT_EQ(slots.FindCoveringSlot(occupied, HandAt(0).Z + 90), &*slots.begin());
  EXPECT_EQ(slots.FindCoveringSlot(occupied, HandAt(0).Z + 150), nullptr);
}

TEST_F(FocusSlotsTest, MarksALostHandBeforeItGoes) {
  Show({0});
  slots.AssignTrackers(frames, HandAt(0), false);
  for (int i = 0; i < 5; ++i) {
    Show({});
    Update();
  }
  EXPECT_EQ(Busy(), 0);
  EXPECT_TRUE(slots.begin()->trajectory.IsLost());
}

TEST_F(FocusSlotsTest, DropsHandsWithoutAFreeSlot) {
  Show({0});
  // All fifty can sit on the same hand, as duplicates are freed only in UpdateTrackers, which is
  // not called here.
  for (int i = 0; i < FocusSlots::Count; ++i)
    EXPECT_TRUE(slots.AssignTrackers(frames, HandAt(0), false));
  EXPECT_FALSE(slots.AssignTrackers(frames, HandAt(0), false));
  slots.Reset();
  EXPECT_EQ(Busy(), 0);
  EXPECT_TRUE(slots.AssignTrackers(frames, HandAt(0), false));
}

}  // namespace
