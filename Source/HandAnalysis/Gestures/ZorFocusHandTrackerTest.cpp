/*
 * Runs the tracker on artificial scenes with a hand on a forearm in front of a wall. Start
 * activates it at a position, and Follow takes it through one frame and gives the resulting state.
 * The tests cover following, giving up what is no moving hand, heads, and waiting for a hand that
 * has vanished.
 */
#include "HandAnalysis/Gestures/ZorFocusHandTracker.h"

#include <gtest/gtest.h>

#include "HandAnalysis/TestDepthScene.h"

namespace {

class ZorFocusHandTrackerTest : public testing::Test {
protected:
  ZorFocusHandTrackerTest() { Raise(0); }

  // A hand on its forearm, that far to the right.
  void Raise(float x) {
    scene.Clear();
    scene.AddLimb({x, -300, 1550}, {x, -60, 1510}, 35);
    scene.AddLimb({x, -20, 1500}, {x, 60, 1490}, 45);
  }
  TrackerState Follow() {
    const ZoDepthMapContainer frame = scene.Frame(++m_nFrameId);
    tracker.ComputePredictionAndBounds(frame);
    tracker.Update(frame);
    return tracker.PreviousState();
  }
  void Start(const XnPoint3D& position) { ASSERT_TRUE(tracker.Activate(scene.Frame(++m_nFrameId), position)); }

  TestDepthScene scene;
  // Everything counts as moved until a test clears it. The tracker keeps a reference, so the image
  // is declared first.
  Array2D<uint16_t> changes{120, 160, 1};
  ZorFocusHandTracker tracker{changes};

private:
  int m_nFrameId = 0;
};

TEST_F(ZorFocusHandTrackerTest, FollowsTheFingertipsOfAMovingHand) {
  Start({0, 0, 1480});
  for (int x = 0; x <= 300; x += 15) {
    Raise(static_cast<float>(x));
    ASSERT_EQ(Follow(), TrackerState::Active) << x;
    EXPECT_NEAR(tracker.Position().X, static_cast<float>(x), 20);
    // The hand's axis reaches from -20 to 60 with its middle at 20; the expected 40 lies higher
    // because upper pixels weigh more.
    EXPECT_NEAR(tracker.Position().Y, 40, 35);
    EXPECT_NEAR(tracker.Position().Z, 1460, 30);
  }
  EXPECT_NEAR(tracker.HandExtents().width, 90, 25);
}

TEST_F(ZorFocusHandTrackerTest, GivesUpWhatIsNoHandInMotion) {
  Start({400, 300, 2500});
  EXPECT_EQ(Follow(), TrackerState::Inactive) << "nothing stands free on a wall";

  changes.Fill(0);
  Start({0, 0, 1480});
  EXPECT_EQ(Follow(), TrackerState::Inactive) << "it does not move";
}

TEST_F(ZorFocusHandTrackerTest, LosesAHandThatIsAHead) {
  const Box3D<float> boxes[] = {{1000, 0, 1000, 1100, 100, 1100}, {-200, -200, 1300, 200, 200, 1700}};
  tracker.SetHeadBoxes(boxes);
  Start({0, 0, 1480});
  EXPECT_EQ(Follow(), TrackerState::Lost) << "nothing is left beside the head";
  // Only the box far to the right is left, so the same tracker finds the hand again.
  tracker.SetHeadBoxes({boxes, 1});
  EXPECT_EQ(Follow(), TrackerState::Active);
}

TEST_F(ZorFocusHandTrackerTest, WaitsATenthOfASecondForALostHand) {
  Start({0, 0, 1480});
  ASSERT_EQ(Follow(), TrackerState::Active);
  scene.Clear();
  // Three empty frames are still within the limit of 0.1 s; the fourth is beyond it.
  for (int i = 0; i < 3; ++i)
    EXPECT_EQ(Follow(), TrackerState::Lost);
  EXPECT_EQ(Follow(), TrackerState::Inactive);
}

}  // namespace
