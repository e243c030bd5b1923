/*
 * Runs the choice over a table whose rows sit at and around its limits of 5, 50 and 100 mm.
 */
#include "HandAnalysis/Tracking/MultipleTracking.h"

#include <gtest/gtest.h>

namespace MultipleTracking {
namespace {

TEST(MultipleTrackingTest, ChoosesTheSearchThatLeadsBack) {
  constexpr RoundTrip Lost;
  const struct {
    std::array<RoundTrip, 3> trips;  // back error and move of each scale
    float scale;
    TrackerState state;
  } cases[] = {
      {{{{4, 10}, {20, 10}, {30, 10}}}, 1.0f, TrackerState::Active},
      {{{{20, 10}, {20, 10}, Lost}}, 1.0f, TrackerState::Active},
      {{{{1, 10}, {4.9f, 10}, {5, 10}}}, 0.8f, TrackerState::Active},  // the smallest of several good ones
      {{{{1, 10}, {30, 10}, {4, 10}}}, 0.64f, TrackerState::Active},
      {{{{60, 10}, {50, 200}, Lost}}, 0.8f, TrackerState::Active},
      {{{{60, 10}, {51, 100}, Lost}}, 0.8f, TrackerState::Active},
      {{{{60, 10}, {51, 101}, Lost}}, 0.8f, TrackerState::Lost},
      {{{Lost, Lost, Lost}}, 1.0f, TrackerState::Lost},
  };
  // A back error of 5 no longer counts as good, while 50 is still accepted, even with a move of
  // 200. The number printed on failure is the row, from 0.
  for (const auto& c : cases) {
    const Choice choice = Choose(c.trips);
    EXPECT_EQ(choice.scale, c.scale) << &c - cases;
    EXPECT_EQ(choice.state, c.state) << &c - cases;
  }
}

}  // namespace
}  // namespace MultipleTracking
