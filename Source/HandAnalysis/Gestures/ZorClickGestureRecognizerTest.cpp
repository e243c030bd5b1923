/*
 * Moves a simulated hand in front of the click recognizer and counts the clicks it reports. Tests
 * with a parameter run once with each method; the others fix the method, since the stages and the
 * handling of a lost hand belong to the robust one, and the settings and the flat outline to the
 * direct one. The noise comes from seeded generators, so a failing seed can be run again.
 */
#include "HandAnalysis/Gestures/ZorClickGestureRecognizer.h"

#include <gtest/gtest.h>

#include "HandAnalysis/Gestures/TestHand.h"
#include "SensorUtilities/Files/TestFile.h"

namespace {

using enum GestureEventStatus;

struct Push {
  float length;   // mm
  float seconds;  // for the push, and as many for the return
  float rest;     // seconds between them
};

// Pushes towards the sensor and comes back, at rest before and after.
void Click(TestHand& hand, const Push& push) {
  // Worked out once, before moving, so that the return ends where the push began. A negative
  // length moves the hand away from the sensor.
  const XnVector3D offset = Normalize3(-hand.Position()) * push.length;
  hand.Rest(1);
  hand.MoveBy(offset, push.seconds);
  hand.Rest(push.rest);
  hand.MoveBy(-offset, push.seconds);
  hand.Rest(1);
}

class ZorClickGestureRecognizerTest : public testing::TestWithParam<bool> {};
INSTANTIATE_TEST_SUITE_P(Method, ZorClickGestureRecognizerTest, testing::Bool(),
                         [](const auto& method) { return method.param ? "Robust" : "Direct"; });

TEST_P(ZorClickGestureRecognizerTest, FindsClicksButNoShortPushes) {
  // The lengths lie on both sides of the direct method's default of 160 mm. Even with a rest of 0
  // the hand is slow at the turn, because MoveTo brakes before it.
  const struct {
    Push push;
    int clicks;
  } cases[] = {
      {{250, 0.4f, 0.2f}, 1}, {{220, 0.6f, 0}, 1},    {{350, 0.5f, 0.3f}, 1},
      {{130, 0.4f, 0.2f}, 0}, {{130, 0.6f, 0.1f}, 0}, {{60, 0.2f, 0.1f}, 0},
  };
  for (const auto& c : cases) {
    for (unsigned seed = 0; seed < 20; ++seed) {
      ZorClickGestureRecognizer recognizer;
      TestHand hand(recognizer, GetParam(), seed);
      Click(hand, c.push);
      EXPECT_EQ(hand.Recognized(), c.clicks) << c.push.length << " mm in " << c.push.seconds << " s, seed " << seed;
    }
  }
}

// One hand and one recognizer throughout, so a click must neither hide the next one nor be found
// twice.
TEST_P(ZorClickGestureRecognizerTest, FindsClicksOneAfterTheOther) {
  ZorClickGestureRecognizer recognizer;
  TestHand hand(recognizer, GetParam());
  for (int i = 0; i < 5; ++i)
    Click(hand, {250, 0.5f, 0.2f});
  EXPECT_EQ(hand.Recognized(), 5);
}

// As after pointing at things: for seconds, or on the way to a quick push that comes back slowly.
TEST(ZorClickGestureRecognizerTest, FindsClicksOfAHandThatCreepsForwards) {
  struct Case {
    float creepSeconds, pushSeconds, returnSeconds;
  };
  // The first hand creeps at 20 mm/s on average. The second goes from 200 to 1000 mm/s and returns
  // at about 210, so the push is much shorter in time than the return.
  for (const Case& c : {Case{5, 0.4f, 0.4f}, {0.5f, 0.25f, 1.2f}})
    for (unsigned seed = 0; seed < 10; ++seed) {
      ZorClickGestureRecognizer recognizer;
      TestHand hand(recognizer, true, seed);
      const XnVector3D forwards = Normalize3(-hand.Position());
      hand.Rest(1);
      hand.MoveBy(forwards * 100, c.creepSeconds);
      hand.MoveBy(forwards * 250, c.pushSeconds);
      hand.Rest(0.2f);
      hand.MoveBy(-forwards * 250, c.returnSeconds);
      hand.Rest(1);
      EXPECT_EQ(hand.Recognized(), 1) << c.creepSeconds << " s, seed " << seed;
    }
}

// Too slanting for the stages before, but clicks.
TEST(ZorClickGestureRecognizerTest, ReportsEachOfSeveralSlantingClicks) {
  ZorClickGestureRecognizer recognizer;
  TestHand hand(recognizer, true);
  hand.Rest(1);
  for (int i = 0; i < 5; ++i) {
    hand.MoveBy({100, 0, -250}, 0.4f);
    hand.Rest(0.2f);
    hand.MoveBy({-100, 0, 250}, 0.4f);
    hand.Rest(1);
  }
  EXPECT_EQ(hand.Recognized(), 5);
}

TEST_P(ZorClickGestureRecognizerTest, OtherMovementsAreNone) {
  ZorClickGestureRecognizer recognizer;
  TestHand hand(recognizer, GetParam());
  hand.Rest(10);
  hand.MoveBy({0, 0, -300}, 0.5f);  // a push alone
  hand.Rest(4);
  hand.MoveBy({0, 0, 300}, 0.5f);  // long after
  hand.Wave(300, 0.8f, 5);
  hand.MoveBy({0, 250, 0}, 0.4f);
  hand.MoveBy({0, -250, 0}, 0.4f);
  // The first offset is 350 mm long, so its length does not rule it out in the direct method, but
  // it points some 59 degrees away from the z axis.
  for (const XnVector3D offset : {XnVector3D{300, 0, -180}, {0, -350, -180}}) {  // deep enough, but past the sensor
    hand.Rest(1);
    hand.MoveBy(offset, 0.5f);
    hand.Rest(0.2f);
    hand.MoveBy(-offset, 0.5f);
    hand.Rest(1);
  }
  hand.Wander(60);
  EXPECT_EQ(hand.Recognized(), 0);
}

TEST(ZorClickGestureRecognizerTest, ReportsTheStagesWhereTheHandIs) {
  ZorClickGestureRecognizer recognizer;
  TestHand hand(recognizer, true);
  Click(hand, {250, 0.5f, 0.2f});
  // The push is noticed, gets deep, goes on and ends, then the return is noticed before the click
  // is complete. Stages() leaves out Nothing and repeats.
  EXPECT_EQ(hand.Stages(),
            (std::vector{IntermediateStageCompleted, ReadyForNextIntermediateStage, IntermediateStageCompleted,
                         InProgress, IntermediateStageCompleted, GestureEventStatus::Recognized}));
  // A push of 250 mm takes Z from 1800 to about 1552, and 1535 to 1815 covers that path with its
  // noise.
  for (const GestureReport& report : hand.Reports())
    EXPECT_NEAR(report.position.Z, 1675, 140);
}

TEST(ZorClickGestureRecognizerTest, LooksAtTheLastPointsOfALostHand) {
  ZorClickGestureRecognizer recognizer;
  TestHand hand(recognizer, true);
  const TrajectoryAnalysis& analysis = hand.Trajectory().Analysis();
  hand.Rest(0.4f);  // 12 frames, of which the last two have not been fitted
  EXPECT_LT(analysis.Motion().Spans().back().t1, analysis.LastTimestamp());
  hand.Trajectory().SetLost();
  // Runs the recognizer without a new point, so only its handling of the lost hand can extend the
  // last span.
  hand.Look();
  EXPECT_EQ(analysis.Motion().Spans().back().t1, analysis.LastTimestamp());
}

TEST(ZorClickGestureRecognizerTest, ReadsItsSettings) {
  const TestFile file("[FocusRecognizer]\nMovementLength=300\nGesturePointingLocation=0 0 5000\n");
  ZorClickGestureRecognizer recognizer;
  recognizer.ReadConfig(file.Path());
  TestHand hand(recognizer, false);
  Click(hand, {400, 0.5f, 0.2f});  // not towards the new location
  EXPECT_EQ(hand.Recognized(), 0);
  Click(hand, {-250, 0.5f, 0.2f});  // too short now
  EXPECT_EQ(hand.Recognized(), 0);
  Click(hand, {-400, 0.5f, 0.2f});
  EXPECT_EQ(hand.Recognized(), 1);
}

// In the direct method a hand whose outline is flat does not point forward.
TEST(ZorClickGestureRecognizerTest, FlatHandsDoNotClick) {
  ZorClickGestureRecognizer recognizer;
  TestHand hand(recognizer, false);
  // A ratio of 0.67, below the 0.85 required. The push itself is one that counts in the tests
  // above.
  hand.SetSize({150, 100});
  Click(hand, {250, 0.5f, 0.2f});
  EXPECT_EQ(hand.Recognized(), 0);
}

}  // namespace
