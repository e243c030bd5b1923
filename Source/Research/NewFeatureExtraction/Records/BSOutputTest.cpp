/*
 * Checks the bytes that BSOutput writes and how it reads runs that do not fit the map. A map is
 * stored as runs, each a count followed by a 16-bit value.
 */
#include "Research/NewFeatureExtraction/Records/BSOutput.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "SceneAnalysis/Records/TestBytes.h"
#include "SensorUtilities/Files/TestFolder.h"

namespace {

using namespace std::string_literals;
using namespace TestBytes;

TEST(BSOutputTest, HasTheFormatThatOthersRead) {
  const TestFolder folder;
  {
    Array2D<uint16_t> labels(2, 3, 7);
    // The last cell of 2 rows by 3 columns, so the runs are five 7s and one 8, written in octal as
    // "\10".
    labels(2, 1) = 8;
    BSOutput output;
    ASSERT_TRUE(output.WriteRecord("./a.oni", "x", false, 3, 2));
    output.WriteFrame(5, labels);
    output.WriteFrame(6, {});
  }
  // A map without cells still gets one run, of length 0.
  EXPECT_EQ(folder.Read("a.oni.x.bs"), RecordingHeader("020511", "./a.oni", 3, 2) + Number(5) +
                                           Block(Number(5) + "\7\0"s + Number(1) + "\10\0"s) + Number(6) +
                                           Block(Number(0) + "\0\0"s));
}

TEST(BSOutputTest, SurvivesRunsOfAnyLength) {
  const TestFolder folder;
  const auto fileWith = [&](const std::string& runs) {
    return folder.Write("maps", RecordingHeader("020511", "", 3, 2) + Number(1) + Block(runs));
  };
  BSOutput maps;
  // A run longer than the 6 cells is cut off at the map's end.
  ASSERT_TRUE(maps.Play(fileWith(Number(4000000000) + "\3\0"s)));
  EXPECT_TRUE(maps.ReadFrame());
  EXPECT_THAT(maps.Map(), testing::Each(3));
  // Two of six cells are too few, and an empty run does not help.
  for (const std::string& runs : {Number(2) + "\3\0"s, Number(2) + "\3\0"s + Number(0) + "\3\0"s}) {
    BSOutput shortMap;
    ASSERT_TRUE(shortMap.Play(fileWith(runs)));
    EXPECT_FALSE(shortMap.ReadFrame());
  }
}

}  // namespace
