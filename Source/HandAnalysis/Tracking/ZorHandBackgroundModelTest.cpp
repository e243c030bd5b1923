/*
 * Shows a primed model further frames and checks its ratings, its learning and its change of
 * resolution. Start sizes the maps and primes the model with a bare wall; a test then alters the
 * shift map, from which Frame makes the next frame.
 */
#include "HandAnalysis/Tracking/ZorHandBackgroundModel.h"

#include <gtest/gtest.h>

namespace {

// A model that has seen a wall at this shift, and the frames that it is shown.
class ZorHandBackgroundModelTest : public testing::Test {
protected:
  static constexpr int Wall = 900;

  void Start(int resolution) {
    rows = ResolutionHeights[resolution];
    columns = ResolutionWidths[resolution];
    shift.Assign(rows, columns, Wall);
    noHand.Assign(rows, columns, 0);
    model.SetResolution(resolution);
    model.Prime(Frame());
  }
  // Sets the shifts alone, as the model reads nothing else of a frame.
  ZoDepthMapContainer Frame() {
    ZoDepthMapContainer frame;
    frame.shift = shift;
    return frame;
  }
  void Learn(int frames) {
    for (int i = 0; i < frames; ++i)
      model.Update(Frame(), noHand, 1);
  }
  int Foreground(int x, int y) {
    model.ComputeForegroundProbabilityMap(Frame(), {x - 10, y - 10, x + 10, y + 10}, probability);
    return probability(x, y);
  }

  int rows, columns;
  Array2D<uint16_t> shift, noHand, probability;
  ZorHandBackgroundModel model;
};

TEST_F(ZorHandBackgroundModelTest, RatesPixelsByTheirDistanceToTheBackground) {
  Start(2);
  // No depth and a shift behind the wall are background; in front of it, 2 steps are still
  // background, 3 undecided and 4 foreground.
  const std::pair<int, int> cases[] = {{0, 0},          {Wall + 100, 0},  {Wall, 0},         {Wall - 2, 0},
                                       {Wall - 3, 500}, {Wall - 4, 1000}, {Wall - 100, 1000}};
  for (const auto& [value, expected] : cases) {
    shift(80, 60) = static_cast<uint16_t>(value);
    EXPECT_EQ(Foreground(80, 60), expected) << value;
  }
}

TEST_F(ZorHandBackgroundModelTest, RemovesSpecksAtHigherResolutions) {
  // The smallest block that survives is as wide as the filter's window: 1, 3 and 5 for the radii
  // 0, 1 and 2. A size of 0 draws nothing.
  for (const auto& [resolution, smallest] : {std::pair{2, 1}, {3, 3}, {4, 5}}) {
    for (const int size : {smallest - 1, smallest}) {
      Start(resolution);
      shift.Fill({70, 50, 69 + size, 49 + size}, Wall - 50);
      EXPECT_EQ(Foreground(70, 50), size < smallest ? 0 : 1000) << columns << ' ' << size;
    }
  }
}

// Hands that are looked at one after the other share one map.
TEST_F(ZorHandBackgroundModelTest, LeavesOtherRegionsOfTheMapAlone) {
  for (const int resolution : {2, 3, 4}) {
    Start(resolution);
    shift.Fill(Wall - 50);
    EXPECT_EQ(Foreground(40, 40), 1000);
    shift.Fill(Wall);
    EXPECT_EQ(Foreground(100, 40), 0);
    // The second region covers columns 90 to 110, so the result at column 40 has to survive,
    // although the whole frame shows the wall by now.
    EXPECT_EQ(probability(40, 40), 1000) << columns;
  }
}

TEST_F(ZorHandBackgroundModelTest, LearnsWhatIsNoHand) {
  Start(2);
  shift.Fill(Wall - 100);
  Array2D<uint16_t> hand = noHand;
  hand(80, 60) = 1;
  for (int i = 0; i < 4; ++i)
    model.Update(Frame(), hand, 1);
  EXPECT_EQ(model.StableShift(80, 60), Wall);
  EXPECT_EQ(model.StableShift(81, 60), Wall - 100);
  EXPECT_FALSE(model.IsSettled(81, 60));
  Learn(20);
  EXPECT_TRUE(model.IsSettled(81, 60));
}

TEST_F(ZorHandBackgroundModelTest, ForgetsABackgroundThatIsNotSeenAnyMore) {
  Start(2);
  shift.Fill(0);
  Learn(10);
  // Ten frames without depth change nothing; the eleventh drops the background.
  EXPECT_EQ(model.StableShift(80, 60), Wall);
  Learn(1);
  EXPECT_EQ(model.StableShift(80, 60), 0);
  // More frames than the 16-bit count of missing ones can hold.
  Learn(70000);
  shift(80, 60) = 500;
  EXPECT_EQ(Foreground(80, 60), 1000) << "the background is too far to be seen";
}

TEST_F(ZorHandBackgroundModelTest, IsUndecidedWhereItWasToldToForget) {
  Start(2);
  for (int y = 0; y < rows; ++y)
    for (int x = 0; x < columns; ++x)
      model.Forget(x, y);
  EXPECT_EQ(Foreground(80, 60), 500);
}

TEST_F(ZorHandBackgroundModelTest, KeepsWhatItKnowsAtAnotherResolution) {
  Start(4);
  shift(320, 240) = 700;
  model.Prime(Frame());
  model.SetResolution(3);
  EXPECT_EQ(model.StableShift(160, 120), 700);
  EXPECT_EQ(model.StableShift(161, 120), Wall);
  model.SetResolution(4);
  // Pixel (160, 120) grows back to columns 320 and 321 of rows 240 and 241, so this one now has
  // its neighbour's shift instead of the wall's.
  EXPECT_EQ(model.StableShift(321, 241), 700);
  EXPECT_EQ(model.StableShift(322, 241), Wall);
}

}  // namespace
