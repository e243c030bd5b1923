/*
 * Tests the frame cycle of the tracker base without real hand detection. ScriptedTracker replaces
 * the search for the hand's center by a position that the test sets, which leaves convergence,
 * loss and recovery, the start conditions and the settings to be tested. Time passes by the choice
 * of the scene's numbered frames.
 */
#include "HandAnalysis/Tracking/ZorHandTrackerBase.h"

#include <gtest/gtest.h>

#include "HandAnalysis/TestDepthScene.h"
#include "SensorUtilities/Files/TestFile.h"

namespace {

// Finds the hand wherever the test puts it.
class ScriptedTracker : public ZorHandTrackerBase {
public:
  std::optional<XnPoint3D> hand;
  float tremble = 0;  // mm to the side in every other step
  int iterations = 0;

  void Follow(const ZoDepthMapContainer& frame) {
    ComputePredictionAndBounds(frame);
    Update(frame);
  }

private:
  // Failing without a hand makes the base lose it. Even steps are shifted by the tremble: with 30
  // and 50 the positions run 30, 80, 30, so no step is short enough to end the search.
  bool ComputeHandCenter(const ZoDepthMapContainer&, XnPoint3D& position) override {
    ++iterations;
    if (!hand) return false;
    position = *hand;
    if (iterations % 2 == 0) position.X += tremble;
    return true;
  }
};

class ZorHandTrackerBaseTest : public testing::Test {
protected:
  TestDepthScene scene;
  ScriptedTracker tracker;
};

TEST_F(ZorHandTrackerBaseTest, ConvergesOntoTheHand) {
  ASSERT_TRUE(tracker.Activate(scene.Frame(1), {0, 0, 1500}));
  // The first step moves 30 mm, more than the 10 at which the search rests; the second moves 0 and
  // ends it.
  tracker.hand = XnPoint3D{30, 0, 1500};
  tracker.Follow(scene.Frame(2));
  EXPECT_EQ(tracker.PreviousState(), TrackerState::Active);
  EXPECT_EQ(tracker.Position().X, 30);
  EXPECT_EQ(tracker.iterations, 2) << "the second did not move it any more";
  EXPECT_TRUE(tracker.HandBounds().Contains(*tracker.hand));
  EXPECT_FALSE(tracker.HandBounds().Contains(30, 0, 1800));
}

TEST_F(ZorHandTrackerBaseTest, LooksForALostHandForASecond) {
  tracker.Activate(scene.Frame(1), {0, 0, 1500});
  tracker.Follow(scene.Frame(2));
  EXPECT_EQ(tracker.PreviousState(), TrackerState::Lost);
  // The time counts from the start in frame 1, so 30 frames later the hand is still lost and not
  // given up.
  tracker.Follow(scene.Frame(31));
  EXPECT_EQ(tracker.PreviousState(), TrackerState::Lost);

  tracker.hand = XnPoint3D{150, 0, 1500};
  tracker.Follow(scene.Frame(31));
  EXPECT_EQ(tracker.PreviousState(), TrackerState::Active) << "found again";
  tracker.hand.reset();
  tracker.Follow(scene.Frame(61));
  EXPECT_EQ(tracker.PreviousState(), TrackerState::Lost);
  EXPECT_EQ(tracker.Position().X, 150) << "where it was last seen";
  tracker.Follow(scene.Frame(62));
  EXPECT_EQ(tracker.PreviousState(), TrackerState::Inactive);
  tracker.hand = XnPoint3D{150, 0, 1500};
  // An inactive tracker ignores even a hand in the right place until Activate is called again.
  tracker.Follow(scene.Frame(63));
  EXPECT_EQ(tracker.PreviousState(), TrackerState::Inactive);
}

TEST_F(ZorHandTrackerBaseTest, LosesAHandThatLeavesThePicture) {
  tracker.hand = XnPoint3D{4000, 0, 1500};
  tracker.Activate(scene.Frame(1), {4000, 0, 1500});
  tracker.Follow(scene.Frame(2));
  EXPECT_EQ(tracker.PreviousState(), TrackerState::Lost);
  // No step ran: the empty region at the start of the frame was enough to lose the hand.
  EXPECT_EQ(tracker.iterations, 0);
}

TEST_F(ZorHandTrackerBaseTest, StartsOnlyInFrontOfTheCamera) {
  const float nan = std::nanf("");
  for (const XnPoint3D position : {XnPoint3D{0, 0, 0}, {0, 0, -1}, {0, 0, nan}, {nan, 0, 1000}})
    EXPECT_FALSE(tracker.Activate(scene.Frame(1), position));
  EXPECT_EQ(tracker.PreviousState(), TrackerState::Inactive);
}

TEST_F(ZorHandTrackerBaseTest, ReadsTheSectionOfItsName) {
  // With the 7 of the other section the search would take two steps, so a count of 1 shows which
  // section was read.
  const TestFile file(
      "[BaseTracker]\nMaxIterations=1\nSearchBoundsSizeRW=-10 20 -30 40 -50 60\n[HandTracker]\nMaxIterations=7\n");
  tracker.ReadConfig(file.Path());
  tracker.hand = XnPoint3D{30, 0, 1500};
  tracker.Activate(scene.Frame(1), {0, 0, 1500});
  tracker.Follow(scene.Frame(2));
  EXPECT_EQ(tracker.iterations, 1);
  // At the start of the frame the box was 30 + 33 mm high above the hand's middle, and 40 + 33 below.
  EXPECT_EQ(tracker.DepthBounds().min, 1500 - 50 - 33 - 1);
  EXPECT_EQ(tracker.DepthBounds().max, 1500 + 60 + 33);
}

TEST_F(ZorHandTrackerBaseTest, TakesNoMoreThanAHundredSteps) {
  // 101 is out of range, so the setting keeps its default of 5.
  for (const auto& [asked, taken] : {std::pair{100, 100}, {101, 5}}) {
    const TestFile file("[BaseTracker]\nMaxIterations=" + std::to_string(asked));
    ScriptedTracker restless;
    restless.ReadConfig(file.Path());
    restless.hand = XnPoint3D{30, 0, 1500};
    restless.tremble = 50;
    restless.Activate(scene.Frame(1), {0, 0, 1500});
    restless.Follow(scene.Frame(2));
    EXPECT_EQ(restless.iterations, taken) << asked;
  }
}

}  // namespace
