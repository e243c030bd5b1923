/*
 * Checks the text of log lines and stage timers by capturing what the framework prints to the
 * console. Logged turns the output on for one action and off again, so that other tests stay
 * quiet.
 */
#include "SensorUtilities/Reports/Log.h"

#include <gtest/gtest.h>

namespace {

// What reaches the framework's log when it goes to the console and shows warnings.
std::string Logged(auto&& write) {
  xnLogSetConsoleOutput(TRUE);
  xnLogSetMaskMinSeverity("LogTest", XN_LOG_WARNING);
  testing::internal::CaptureStdout();
  write();
  const std::string text = testing::internal::GetCapturedStdout();
  xnLogSetMaskMinSeverity("LogTest", XN_LOG_SEVERITY_NONE);
  xnLogSetConsoleOutput(FALSE);
  return text;
}

TEST(LogTest, ALineNamesItsMaskAndLevel) {
  // Severity 2 is the warning level, and the "%s" must come out unchanged.
  EXPECT_EQ(Logged([] { LogLine("LogTest", XN_LOG_WARNING) << "100%s at " << 2.5; }), "LogTest (2): 100%s at 2.5\n");
  EXPECT_EQ(Logged([] { LogLine("LogTest", XN_LOG_INFO) << "quiet"; }), "");
}

TEST(LogTest, TimesAreNoWarnings) {
  // Both calls log at the info level, below the warnings that Logged lets through.
  EXPECT_EQ(Logged([] {
              StageTimer timer("LogTest", "Tracker");
              timer.Step(" - Sobel time: ");
              timer.Total(" - Update time: ");
            }),
            "");
}

TEST(LogTest, AStageMayHaveValuesInItsText) {
  const std::string line = Logged([] {
    StageTimer timer("LogTest", "Tracker");
    timer.Step(XN_LOG_WARNING, " - Frame ", 7, ", Update time: ");
  });
  // Only the start is compared, as the time after it varies.
  EXPECT_TRUE(line.starts_with("LogTest (2): Tracker - Frame 7, Update time: ")) << line;
}

TEST(LogTest, AStageAnswersWhatItsStepDoes) {
  int frames = 0;
  const std::string lines = Logged([&] {
    StageTimer timer("LogTest", "Tracker");
    // The line is suppressed but the step still runs, which is why the second one answers 2.
    timer.Run(" - quiet ", [&] { ++frames; });
    EXPECT_EQ(timer.Run(
                  " - Update time: ", [&] { return ++frames; }, XN_LOG_WARNING),
              2);
  });
  EXPECT_TRUE(lines.starts_with("LogTest (2): Tracker - Update time: ")) << lines;
}

}  // namespace
