/*
 * Checks the detector against hand-drawn pictures, exact threshold steps, a plain flood fill on
 * random scenes, clipped regions and more regions than 16 bits can number. Most cases run through
 * both the scalar and the vector kernels and expect identical labels. The helpers draw maps from
 * text, run the detector and copy its labels out, or compute the expected labels independently.
 * Comparing labels one by one works because both methods number regions in the raster order of
 * their first pixels.
 */
#include "SensorUtilities/Maps/ConnectedComponentDetector.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstdlib>
#include <queue>
#include <random>
#include <string>
#include <vector>

using testing::ElementsAreArray;

namespace {

using Map = Array2D<uint16_t>;

constexpr bool BothPaths[] = {false, true};

// A picture of digits, each a depth of so many metres; a dot has no depth.
Map Picture(const std::vector<std::string>& rows, int unit = 1000) {
  // The first row sets the width, so all rows need the same length. A unit of 1 turns the digits
  // into expected labels instead of depths.
  Map map(static_cast<int>(rows.size()), static_cast<int>(rows[0].size()));
  for (int y = 0; y < map.Rows(); ++y)
    for (int x = 0; x < map.Columns(); ++x)
      map(x, y) = rows[y][x] == '.' ? 0 : (rows[y][x] - '0') * unit;
  return map;
}

// The caller supplies the detector, so that it can read the label count afterwards or reuse the
// buffers for another map.
Map Labels(const Map& values, int threshold, bool useSSE, ConnectedComponentDetector& detector) {
  detector.UseSSE(useSSE);
  xn::SceneMetaData labels;
  detector.RunWithMask(values.Data(), values.Columns(), values.Rows(), labels, threshold);
  Map result(values.Rows(), values.Columns());
  // Copied out because the metadata ends with this function.
  std::copy_n(labels.Data(), result.Count(), result.begin());
  return result;
}

// Labels a map in the simplest way, by visiting one region after the other.
Map FloodFill(const Map& values, const Map* second, int threshold, int secondThreshold, const Rect2D& region) {
  // Doubles as the record of visited pixels: 0 means not reached yet.
  Map labels(values.Rows(), values.Columns());
  int count = 0;
  for (int y = region.minY; y <= region.maxY; ++y)
    for (int x = region.minX; x <= region.maxX; ++x) {
      if (values(x, y) == 0 || labels(x, y) != 0) continue;
      labels(x, y) = ++count;
      std::queue<std::pair<int, int>> open({{x, y}});
      for (; !open.empty(); open.pop()) {
        const auto [fromX, fromY] = open.front();
        for (const auto& [dx, dy] : {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
          const int toX = fromX + dx, toY = fromY + dy;
          if (!region.Contains(toX, toY) || values(toX, toY) == 0 || labels(toX, toY) != 0) continue;
          // A neighbour is refused only if the depth step is too large and the second map, if
          // there is one, does not connect the two either.
          if (std::abs(values(toX, toY) - values(fromX, fromY)) > threshold &&
              !(second && std::abs((*second)(toX, toY) - (*second)(fromX, fromY)) <= secondThreshold))
            continue;
          // Labelled when queued rather than when taken out, so that no pixel enters the queue
          // twice.
          labels(toX, toY) = count;
          open.push({toX, toY});
        }
      }
    }
  return labels;
}

// Slanted discs and frames in front of each other, with holes and noise.
Map RandomScene(int width, int height, std::mt19937& random) {
  // Gives 0 to n - 1, so n must be at least 1.
  const auto upTo = [&](int n) { return static_cast<int>(random() % n); };
  Map map(height, width, upTo(2) ? 4000 : 0);
  // Draws 1 to 12 shapes, later ones over earlier ones.
  for (int shape = upTo(12); shape >= 0; --shape) {
    const int centerX = upTo(width), centerY = upTo(height), radius = 1 + upTo(width / 2 + 1);
    // At 320 columns the radius is at most 161, so depth stays within 3799 + 59 * 161 = 13298 and
    // fits 16 bits even with noise added.
    const int depth = 800 + upTo(3000), slant = upTo(60), hollow = upTo(2) * upTo(radius), kind = upTo(2);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) {
        const int dx = std::abs(x - centerX), dy = std::abs(y - centerY);
        // Kind 1 measures the larger of the two distances, which gives squares; kind 0 gives
        // discs. Half of the shapes or more have a hollow of 0 and are solid.
        const int distance = kind ? std::max(dx, dy) : static_cast<int>(std::hypot(dx, dy));
        if (distance <= radius && distance >= hollow) map(x, y) = depth + slant * dx;
      }
  }
  // A noise of 1 adds nothing. Holes of 1 empty the whole map, while 200 removes about one pixel
  // in 200.
  const int noise = 1 + upTo(2) * upTo(80), holes = 1 + upTo(200);
  for (uint16_t& value : map)
    value = value == 0 || upTo(holes) == 0 ? 0 : value + upTo(noise);
  return map;
}

}  // namespace

// Different digits lie at least 1000 apart against a threshold of 50, so only equal digits can
// join. In shapes such as the U, the arms start as separate runs and are united only when a lower
// row links them; their label must still be the smaller one throughout.
TEST(ConnectedComponentDetectorTest, JoinsWhatMeetsLaterOn) {
  const struct {
    const char* name;
    std::vector<std::string> depth, labels;
  } cases[] = {
      {"U", {"1...1", "1...1", "11111"}, {"1...1", "1...1", "11111"}},
      {"arch with a neighbour", {"11111.2", "1...1.2", "1...1.2"}, {"11111.2", "1...1.2", "1...1.2"}},
      {"legs under a hip, neighbour beside",
       {"1111122", "1...122", "11.1122", "11.1..2"},
       {"1111122", "1...122", "11.1122", "11.1..2"}},
      {"comb", {"1.1.1.1", "1.1.1.1", "1111111"}, {"1.1.1.1", "1.1.1.1", "1111111"}},
      {"spiral", {"11111", "....1", "111.1", "1...1", "11111"}, {"11111", "....1", "111.1", "1...1", "11111"}},
      {"W that meets from the right", {"1.1.1", "1.111", "111.."}, {"1.1.1", "1.111", "111.."}},
      {"corners only", {"1.1", ".1."}, {"1.2", ".3."}},
      {"apart by a column", {"11.11", "11.11"}, {"11.22", "11.22"}},
      {"numbered in raster order", {"..3", "2.3", "2.3"}, {"..1", "2.1", "2.1"}},
      {"nothing", {"...", "..."}, {"...", "..."}},
  };
  for (const auto& [name, depth, labels] : cases)
    for (const bool useSSE : BothPaths) {
      SCOPED_TRACE(std::string(name) + (useSSE ? ", vector" : ", scalar"));
      ConnectedComponentDetector detector;
      const Map expected = Picture(labels, 1);
      EXPECT_THAT(Labels(Picture(depth), 50, useSSE, detector), ElementsAreArray(expected));
      // The background counts as a label, so the empty picture gives 1.
      EXPECT_EQ(detector.LabelCount(), *std::max_element(expected.begin(), expected.end()) + 1);
    }
}

TEST(ConnectedComponentDetectorTest, ThresholdIsTheLargestStepWithinARegion) {
  for (const bool useSSE : BothPaths)
    for (const bool vertical : {false, true}) {
      // Two pixels one above the other, or side by side, so that the links in both directions are
      // tested.
      Map map(vertical ? 2 : 1, vertical ? 1 : 2);
      map[0] = 1000;
      map[1] = 1050;
      ConnectedComponentDetector detector;
      // A step of 50 still connects at threshold 50, but not at 49.
      EXPECT_THAT(Labels(map, 50, useSSE, detector), testing::ElementsAre(1, 1));
      EXPECT_THAT(Labels(map, 49, useSSE, detector), testing::ElementsAre(1, 2));
    }
}

TEST(ConnectedComponentDetectorTest, LabelsAsFloodFillDoes) {
  // A fixed seed repeats the same scenes in each run.
  std::mt19937 random(7);
  ConnectedComponentDetector detector;  // one for all sizes: nothing may be left over from the map before
  for (int round = 0; round < 300; ++round) {
    // Every tenth round uses a full 320 x 240 map, whose rows need no padding as 320 is 5 * 64;
    // the other sizes mostly do.
    const int width = round % 10 == 0 ? 320 : 1 + random() % 150;
    const int height = round % 10 == 0 ? 240 : 1 + random() % 100;
    const Map depth = RandomScene(width, height, random);
    Map shift(height, width);
    // With a shift threshold of 1, depths up to 127 apart can connect, such as 64 and 191 with
    // shifts 1 and 2. That is more than the largest depth threshold, 89, so the second condition
    // matters.
    for (int i = 0; i < shift.Count(); ++i)
      shift[i] = depth[i] / 64;
    const int threshold = random() % 90;
    const Rect2D whole = Rect2D::Whole(width, height);
    // Two random pixels span the box, so it is never empty and lies inside the map.
    Rect2D region;
    region.Add(random() % width, random() % height);
    region.Add(random() % width, random() % height);
    SCOPED_TRACE(testing::Message() << "round " << round << ", " << width << "x" << height << ", " << threshold);

    const Map expected = FloodFill(depth, nullptr, threshold, 0, whole);
    const Map expectedWithShift = FloodFill(depth, &shift, threshold, 1, whole);
    const Map expectedInRegion = FloodFill(depth, nullptr, threshold, 0, region);
    for (const bool useSSE : BothPaths) {
      SCOPED_TRACE(useSSE ? "vector" : "scalar");
      ASSERT_TRUE(std::ranges::equal(Labels(depth, threshold, useSSE, detector), expected));
      ASSERT_EQ(detector.LabelCount(), *std::max_element(expected.begin(), expected.end()) + 1);

      Map labels(height, width);
      detector.RunDepthShift(depth.Data(), shift.Data(), labels.Data(), width, height, threshold, 1);
      ASSERT_TRUE(std::ranges::equal(labels, expectedWithShift));

      xn::SceneMetaData map;
      ASSERT_TRUE(detector.Run(depth.Data(), width, height, region, map, threshold));
      // Only the region is compared, since the labels outside it are unspecified.
      for (int y = region.minY; y <= region.maxY; ++y)
        for (int x = region.minX; x <= region.maxX; ++x)
          ASSERT_EQ(map(x, y), expectedInRegion(x, y));
    }
  }
}

TEST(ConnectedComponentDetectorTest, RegionIsClippedToTheMap) {
  const Map map(4, 8, 1000);
  ConnectedComponentDetector detector;
  xn::SceneMetaData labels;
  // Clipped to columns 0 to 3 and rows 2 to 3, which form one region; with the background that
  // makes two labels.
  EXPECT_TRUE(detector.Run(map.Data(), 8, 4, {-5, 2, 3, 99}, labels, 50));
  EXPECT_EQ(detector.LabelCount(), 2);
  EXPECT_EQ(labels(3, 3), 1);
  // The map's columns end at 7, so nothing is left, and the count of the run before must not
  // survive.
  EXPECT_FALSE(detector.Run(map.Data(), 8, 4, {8, 0, 20, 3}, labels, 50));
  EXPECT_EQ(detector.LabelCount(), 0);
  EXPECT_FALSE(detector.Run(map.Data(), 8, 4, Rect2D(), labels, 50));
}

TEST(ConnectedComponentDetectorTest, RegionsBeyondSixteenBitsBecomeBackground) {
  Map noise(480, 640);
  // Rows have an even length, so adding the row number shifts the pattern by one pixel: a
  // checkerboard in which each pixel is a region of its own.
  for (int i = 0; i < noise.Count(); ++i)
    noise[i] = (i + i / 640) % 2 ? 1000 : 2000;
  ConnectedComponentDetector detector;
  const Map labels = Labels(noise, 50, true, detector);
  EXPECT_EQ(detector.LabelCount(), 65536);
  // Pixel i would get label i + 1, so index 65534 takes the last number and index 65535 is the
  // first to fall back to 0.
  EXPECT_EQ(labels[65534], 65535);
  EXPECT_EQ(labels[65535], 0);
  EXPECT_EQ(labels[noise.Count() - 1], 0);
}
