/*
 * Checks two recognizers with a simulated hand whose position, forearm and missing frames the
 * tests control. TestHand passes each step to the recognizer and collects the reports, and the
 * tests look mostly at the last one. Both recognizers must stay silent without a forearm.
 */
#include "HandAnalysis/Gestures/ZorRaiseHandGestureRecognizer.h"

#include <gtest/gtest.h>

#include "HandAnalysis/Gestures/TestHand.h"
#include "HandAnalysis/Gestures/ZorMovingHandCandidateGestureRecognizer.h"

namespace {

using enum GestureEventStatus;

TEST(ZorRaiseHandGestureRecognizerTest, RecognisesEveryHandWithAForearmWhileItIsSeen) {
  ZorRaiseHandGestureRecognizer recognizer;
  TestHand hand(recognizer, true);
  hand.Rest(0.1f);
  EXPECT_EQ(hand.Recognized(), 0);
  hand.SetForearm(true);
  hand.Rest(0.1f);
  EXPECT_EQ(hand.Reports().back().status, GestureEventStatus::Recognized);
  EXPECT_LT(Distance3(hand.Reports().back().position, hand.Position()), 10);
  // The trajectory now ends before the current frame, so a forearm alone no longer counts.
  hand.Miss(1);
  hand.Look();
  EXPECT_EQ(hand.Reports().back().status, Nothing);
}

TEST(ZorMovingHandCandidateGestureRecognizerTest, NeedsAForearmEnoughFramesAndARealMovement) {
  const struct {
    bool withForearm;
    float distance;
    int frames;
    GestureEventStatus status;
  } cases[] = {
      {true, 170, 14, Nothing},  // spread: half the distance
      {true, 170, 15, IntermediateStageCompleted},
      {true, 150, 15, Nothing},
      {true, 170, 100, IntermediateStageCompleted},
      {false, 170, 15, Nothing},
  };
  for (const auto& c : cases) {
    ZorMovingHandCandidateGestureRecognizer recognizer;
    TestHand hand(recognizer, true);
    hand.SetNoise(0.1f);
    hand.SetForearm(c.withForearm);
    // Alternating between two places spreads 170 mm to about 85 and 150 mm to about 75, either
    // side of the default limit of 80.
    for (int i = 0; i < c.frames; ++i)
      hand.See({i % 2 ? c.distance : 0, 0, 1800});
    EXPECT_EQ(hand.Reports().back().status, c.status) << c.distance << " mm, " << c.frames << " frames";
  }
}

}  // namespace
