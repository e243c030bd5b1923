#include "SensorUtilities/Reports/Stopwatch.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

TEST(StopwatchTest, LapsAreSecondsAndAddUpToTheTotal) {
  const std::chrono::milliseconds pause(3);
  Stopwatch stopwatch;
  std::this_thread::sleep_for(pause);
  const double first = stopwatch.Elapsed(true);
  std::this_thread::sleep_for(pause);
  const double second = stopwatch.Elapsed();
  EXPECT_GE(first, 0.003);
  EXPECT_GE(second, 0.003);
  EXPECT_GE(stopwatch.ElapsedSinceStart(), first + second);
}

}  // namespace
