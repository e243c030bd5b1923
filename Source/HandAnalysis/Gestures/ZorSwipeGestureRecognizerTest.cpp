/*
 * Plays simulated hand tracks to swipe recognizers for +x and for -x and counts what they
 * recognize. The tracks of the table start and end at rest and run with 20 seeds each, so that no
 * result hangs on a single simulated course. Tracks that are too short, go mainly along y or z, or
 * lack the rest before them must give nothing.
 */
#include "HandAnalysis/Gestures/ZorSwipeGestureRecognizer.h"

#include <gtest/gtest.h>

#include "HandAnalysis/Gestures/TestHand.h"

namespace {

TEST(ZorSwipeGestureRecognizerTest, FindsSwipesInItsDirection) {
  const struct {
    const char* name;
    XnVector3D offset;
    float seconds;
    // How often the recognizers for +x and for -x must find the track; a swipe to one side stays
    // unseen by the other.
    int plus, minus;
  } cases[] = {
      {"right", {400, 0, 0}, 0.5f, 1, 0},
      {"left", {-400, 0, 0}, 0.5f, 0, 1},
      {"slanting", {350, 120, 60}, 0.5f, 1, 0},
      {"too short", {150, 0, 0}, 0.3f, 0, 0},
      {"up", {0, 400, 0}, 0.5f, 0, 0},
      {"forward", {0, 0, -400}, 0.5f, 0, 0},
      {"rightwards away", {250, 0, 350}, 0.5f, 0, 0},
  };
  for (const auto& c : cases) {
    for (const auto& [direction, count] : {std::pair{1.0f, c.plus}, {-1.0f, c.minus}}) {
      for (unsigned seed = 0; seed < 20; ++seed) {
        ZorSwipeGestureRecognizer recognizer({direction, 0, 0});
        TestHand hand(recognizer, false, seed);
        hand.Rest(1);
        hand.MoveBy(c.offset, c.seconds);
        hand.Rest(1);
        EXPECT_EQ(hand.Recognized(), count) << c.name << " for " << direction << ", seed " << seed;
      }
    }
  }
}

TEST(ZorSwipeGestureRecognizerTest, ALongSteadyMovementIsNone) {
  ZorSwipeGestureRecognizer recognizer({1, 0, 0});
  TestHand hand(recognizer, false);
  // The hand covers 990 mm, far more than the 200 mm of movementLength, but did not rest before,
  // so length alone must not be enough.
  for (int i = 0; i < 100; ++i)
    hand.See({static_cast<float>(i) * 10, 0, 1800});
  hand.Rest(1);
  EXPECT_EQ(hand.Recognized(), 0);
}

TEST(ZorSwipeGestureRecognizerTest, TypeFollowsTheDirection) {
  EXPECT_EQ(ZorSwipeGestureRecognizer({1, 0, 0}).GetGestureType(), GestureType::SwipePlusX);
  EXPECT_EQ(ZorSwipeGestureRecognizer({-1, 0, 0}).GetGestureType(), GestureType::SwipeMinusX);
  EXPECT_EQ(ZorSwipeGestureRecognizer({0, 1, 0}).GetGestureType(), GestureType::Unknown);
}

}  // namespace
