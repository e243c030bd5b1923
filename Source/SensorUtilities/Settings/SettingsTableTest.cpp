#include "SensorUtilities/Settings/SettingsTable.h"

#include <gtest/gtest.h>

#include "SensorUtilities/Files/TestFile.h"
#include "SensorUtilities/Frames/Resolution.h"

namespace {

struct TestSettings {
  float slope = 0.3f;
  int32_t rows = 5;
  int32_t resolution = QQVGA;
  bool fast = true;
  std::array<int32_t, 3> cells{1, 2, 3};
  bool operator==(const TestSettings&) const = default;
};

constexpr Setting<TestSettings> TestSettingsTable[] = {
    {"Slope", &TestSettings::slope, 0, 0.6},
    {"Rows", &TestSettings::rows, 1, 100},
    {.key = "Resolution", .member = &TestSettings::resolution, .names = ResolutionNames},
    {"Fast", &TestSettings::fast},
    {"Cells", &TestSettings::cells, 1},
};

TestSettings ReadFrom(const char* text) {
  const TestFile file(text);
  TestSettings settings;
  ReadSettings(file.Path(), "Test", TestSettingsTable, settings);
  return settings;
}

TEST(SettingsTableTest, ReadsEachKind) {
  EXPECT_EQ(ReadFrom("[Test]\nSlope=0.5\nRows=7\nResolution=vga\nFast=0\nCells=4 5 6"),
            (TestSettings{0.5f, 7, VGA, false, {4, 5, 6}}));
}

TEST(SettingsTableTest, MissingAndOutOfRangeKeepTheDefault) {
  EXPECT_EQ(ReadFrom("[Other]\nRows=7"), TestSettings());
  EXPECT_EQ(ReadFrom("[Test]\nSlope=0.61\nRows=0\nResolution=big\nCells=4 0 6"), TestSettings());
  EXPECT_EQ(ReadFrom("[Test]\nSlope=0.6\nRows=100"), (TestSettings{.slope = 0.6f, .rows = 100}));
}

}  // namespace
