/*
 * Checks how joint-limit tables are looked up, read and loaded. The first two tests build a file
 * as a string of bytes and read it through a string stream, so they need no data on disk; the last
 * one asks for a directory that must not exist.
 */
#include "Research/NewFeatureExtraction/BodyParts/JointLimitTable.h"

#include <gmock/gmock.h>

#include <limits>
#include <numbers>
#include <sstream>

namespace {

// Copies the sizes as they lie in memory, which gives the little-endian form of the file on a
// little-endian machine.
std::string TableBytes(int32_t width, int32_t height, const std::string& cells) {
  const int32_t size[] = {width, height};
  return std::string(reinterpret_cast<const char*>(size), sizeof size) + cells;
}

std::optional<JointLimitTable> ReadBytes(const std::string& bytes) {
  std::istringstream stream(bytes);
  return JointLimitTable::Read(stream);
}

// Two bins for each angle: below 0 and above.
const std::string SmallFile =
    TableBytes(2, 2, {0, 0, 2, 0}) + TableBytes(2, 2, {-1, 0, 0, 1}) + TableBytes(2, 2, {0, 2, 0, 0});

TEST(JointLimitTableTest, TheWorstOfTheThreeCellsDecides) {
  constexpr float Pi = std::numbers::pi_v<float>;
  // The limb (1, -1, -1) falls into bins 1, 0, 0, where the table of angles 0 and 1 holds 2.
  // Marked as degenerate it passes in spite of that cell, while (-1, -1, 1) still fails on the
  // table of angles 1 and 2. The limb (1, 1, 1) meets a 1 and passes only when tracked. Both ends
  // of a range belong to it.
  const struct {
    LimbAngles<float> limb;
    bool allowed, whenTracked;
  } cases[] = {
      {{{-1, -1, -1}}, true, true},      {{{1, -1, -1}}, false, false},
      {{{1, -1, -1}, true}, true, true}, {{{-1, -1, 1}, true}, false, false},
      {{{1, 1, 1}}, false, true},        {{{Pi, Pi / 2, -Pi}}, true, true},
      {{{-1, -1.6f, -1}}, false, false}, {{{std::numeric_limits<float>::quiet_NaN(), 1, 1}, true}, false, false}};
  const JointLimitTable table = ReadBytes(SmallFile).value();
  for (const auto& [limb, allowed, whenTracked] : cases) {
    SCOPED_TRACE(testing::PrintToString(limb.angles));
    LimbAngles<int32_t> limbQ12{.degenerate = limb.degenerate};
    std::ranges::transform(limb.angles, limbQ12.angles.begin(), [](float a) { return ToFixedPoint(a, AngleBits); });
    EXPECT_EQ(table.IsAllowed(limb, false), allowed);
    EXPECT_EQ(table.IsAllowed(limb, true), whenTracked);
    EXPECT_EQ(table.IsAllowedFixedPoint(limbQ12, false), allowed);
    EXPECT_EQ(table.IsAllowedFixedPoint(limbQ12, true), whenTracked);
  }
}

TEST(JointLimitTableTest, RefusesDamagedFiles) {
  for (size_t length = 0; length < SmallFile.size(); ++length)
    EXPECT_FALSE(ReadBytes(SmallFile.substr(0, length))) << length;

  const auto table = [](int width, int height) {
    return TableBytes(width, height, std::string(std::abs(width * height), 0));
  };
  // Bytes after the third table are left unread, and 1024 bins are still accepted.
  EXPECT_TRUE(ReadBytes(table(1024, 2) + table(1024, 3) + table(2, 3) + "more"));
  EXPECT_FALSE(ReadBytes(table(1025, 2) + table(1025, 3) + table(2, 3)));
  EXPECT_FALSE(ReadBytes(table(0, 2) + table(0, 3) + table(2, 3)));
  // -4 times -2 is 8, so the cells are there and only the signs are wrong.
  EXPECT_FALSE(ReadBytes(table(-4, -2) + table(-4, -3) + table(-2, -3)));
  EXPECT_FALSE(ReadBytes(table(4, 2) + table(5, 3) + table(2, 3)));
  // Six cells are right for the third table, but its sizes are swapped against the 2 and 3 bins of
  // the tables before.
  EXPECT_FALSE(ReadBytes(table(4, 2) + table(4, 3) + table(3, 2)));
}

TEST(JointLimitTableTest, NamesTheFileThatIsMissing) {
  testing::internal::CaptureStderr();
  EXPECT_FALSE(JointLimits::Load("/nowhere"));
  // The whole output has to match, so loading must stop at the first file.
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              testing::MatchesRegex("Could not find data file /nowhere/s.dat\ncurrent working directory = /[^\n]*\n"));
}

}  // namespace
