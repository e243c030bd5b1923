/*
 * Runs simulated hands through the wave recognizer and checks what it reports. Tests with a
 * parameter hold for both methods, while the stages are checked for the robust method and missed
 * frames for the direct one.
 */
#include "HandAnalysis/Gestures/ZorWaveGestureRecognizer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "HandAnalysis/Gestures/TestHand.h"

namespace {

using enum GestureEventStatus;

// The parameter goes to TestHand as its second argument; true stands for the robust method.
class ZorWaveGestureRecognizerTest : public testing::TestWithParam<bool> {};
INSTANTIATE_TEST_SUITE_P(Method, ZorWaveGestureRecognizerTest, testing::Bool(),
                         [](const auto& method) { return method.param ? "Robust" : "Direct"; });

TEST_P(ZorWaveGestureRecognizerTest, FindsWavesButNoSmallOnes) {
  const struct {
    float width;   // mm
    float period;  // seconds
    bool isWave;
  } cases[] = {{250, 0.8f, true}, {150, 0.6f, true}, {400, 1.0f, true}, {50, 0.8f, false}, {30, 0.4f, false}};
  for (const auto& c : cases) {
    for (unsigned seed = 0; seed < 20; ++seed) {
      ZorWaveGestureRecognizer recognizer;
      TestHand hand(recognizer, GetParam(), seed);
      hand.Rest(1);
      hand.Wave(c.width, c.period, 4);
      hand.Rest(1);
      // Waving goes on for 4 seconds, long enough for more than one recognition, so only whether
      // there was any is compared.
      EXPECT_EQ(hand.Recognized() > 0, c.isWave) << c.width << " mm every " << c.period << " s, seed " << seed;
    }
  }
}

TEST_P(ZorWaveGestureRecognizerTest, OtherMovementsAreNone) {
  // One recognizer and one hand go through all the movements without a reset, so the passages from
  // one to the next must not look like a wave either.
  ZorWaveGestureRecognizer recognizer;
  TestHand hand(recognizer, GetParam());
  hand.Rest(10);
  hand.MoveBy({300, 0, 0}, 0.4f);  // there and back once
  hand.MoveBy({-300, 0, 0}, 0.4f);
  hand.Rest(2);
  for (int i = 0; i < 6; ++i)  // up and down
    hand.MoveBy({0, i % 2 ? -250.0f : 250.0f, 0}, 0.4f);
  hand.Rest(2);
  // The rests make the time between turns differ by far more than the 0.07 s that the direct
  // method allows around the mean.
  for (const float rest : {0.0f, 0.8f, 0.1f, 0.7f, 0.0f, 0.9f, 0.1f}) {  // without rhythm
    hand.MoveBy({hand.Position().X > 200 ? -200.0f : 200.0f, 0, 0}, 0.3f);
    hand.Rest(rest);
  }
  hand.Wander(60);
  EXPECT_EQ(hand.Recognized(), 0);
}

TEST(ZorWaveGestureRecognizerTest, ReportsTheStagesWhereTheHandIs) {
  ZorWaveGestureRecognizer recognizer;
  TestHand hand(recognizer, true);
  hand.Rest(1);
  // Two full periods, enough to pass from the first stage to recognition.
  hand.Wave(250, 0.8f, 1.6f);
  EXPECT_THAT(hand.Stages(), testing::Contains(InProgress));
  EXPECT_EQ(hand.Stages().front(), IntermediateStageCompleted);
  EXPECT_EQ(hand.Stages().back(), Recognized);
  for (const GestureReport& report : hand.Reports())
    EXPECT_LT(Distance3(report.position, hand.Position()), 160);
}

// A frame that was missed leaves a slot that must not count as a place of the hand.
TEST(ZorWaveGestureRecognizerTest, MissedFramesDoNotHideAWave) {
  ZorWaveGestureRecognizer recognizer;
  TestHand hand(recognizer, false);
  hand.Rest(4);
  hand.Wave(250, 0.8f, 0.8f);
  hand.Miss(1);
  hand.Wave(250, 0.8f, 1);
  EXPECT_EQ(hand.Recognized(), 1);
}

}  // namespace
