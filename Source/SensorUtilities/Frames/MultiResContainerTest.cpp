/*
 * Runs the container on a simulated camera and compares its maps with values worked out by hand.
 * The fixture starts from a flat depth image of 3000, and some tests place single user pixels with
 * Set before Update sends the frame through camera, store and container. Label maps are 160x120,
 * so the coarser level keeps just the pixels with even coordinates. Derived maps also need their
 * resolution chosen and their build call after Update.
 */
#include "SensorUtilities/Frames/MultiResContainer.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <array>

#include "SensorUtilities/Reports/SensorError.h"
#include "Simulation/Scene/MockDepth.h"

namespace {

using testing::Each;

// A camera of 320x240 pixels, labels of 160x120, and the users 1 and 3 tracked.
class MultiResContainerTest : public testing::Test {
protected:
  MultiResContainerTest() {
    Show(m_depth);
    EXPECT_TRUE(m_store.Init(m_camera.Node(), QVGA, 20));
    m_container.Init(m_store, QQVGA);
  }

  void Show(const std::vector<uint16_t>& depth) {
    m_camera.Feed(++m_nFrameId, depth);
    // The constructor shows the first frame before it sets up the store; then feeding the camera
    // is all there is to do.
    if (!m_store.IsReady()) return;
    m_store.Update();
    m_store.EnsureAnalysisLevel(QQVGA);
  }
  // A pixel of the label map, with its depth.
  void Set(int x, int y, int label, int depth) {
    m_labels(x, y) = static_cast<uint16_t>(label);
    // One label covers 2x2 depth pixels; the top-left one is what the 160x120 depth map keeps. For
    // (50, 50) it is index 100 * 320 + 100 = 32100.
    m_depth[2 * y * 320 + 2 * x] = static_cast<uint16_t>(depth);
  }
  void Update() {
    Show(m_depth);
    m_container.Update(m_store, m_labels, m_flags);
  }

  MockDepth m_camera{320, 240};
  SensorDataStore m_store;
  MultiResContainer m_container;
  int m_nFrameId = 0;
  std::vector<uint16_t> m_depth = MockDepth::Flat(320, 240, 3000);
  Array2D<uint16_t> m_labels{120, 160};
  std::array<uint8_t, 100> m_flags{0, 1, 0, 1};
};

}  // namespace

TEST_F(MultiResContainerTest, EachLevelHasTheMapsOfItsResolution) {
  Update();
  for (int l = 0; l < ResolutionCount; ++l) {
    SCOPED_TRACE(l);
    const MultiResLevel& level = m_container[l];
    const int pixels = ResolutionWidths[l] * ResolutionHeights[l];
    EXPECT_EQ(level.depth.Count(), QQQVGA <= l && l <= QVGA ? pixels : 0);
    EXPECT_EQ(level.mask.Count(), QQQVGA <= l && l <= QQVGA ? pixels : 0);
    EXPECT_EQ(level.labels.Count(), QQQVGA <= l && l <= QQVGA ? pixels : 0);
    EXPECT_EQ(level.converter, QQQVGA <= l && l <= QVGA ? &m_store.Converter(l) : nullptr);
  }
}

TEST_F(MultiResContainerTest, RegionsLeaveOutTheTopRow) {
  Update();
  EXPECT_EQ(m_container[QVGA].region, (Rect2D{0, 1, 319, 239}));
  EXPECT_EQ(m_container[QQVGA].region, (Rect2D{0, 1, 159, 119}));

  // Ten empty rows at 320x240 are five at 160x120, so that region starts at row 5. The camera's
  // own level ignores missing depth and still starts at row 1.
  std::fill(m_depth.begin(), m_depth.begin() + 10 * 320, 0);
  Update();
  EXPECT_EQ(m_container[QVGA].region, (Rect2D{0, 1, 319, 239}));
  EXPECT_EQ(m_container[QQVGA].region, (Rect2D{0, 5, 159, 119}));
}

// Label 250 lies beyond the 100 flags and must count as untracked. The pixel at x = 51 is odd and
// vanishes on the coarser level, where x = 25 is sampled from 50.
TEST_F(MultiResContainerTest, MasksHoldTrackedUsersOnly) {
  const struct {
    int x, y, label;
    bool isTracked;
  } pixels[] = {{10, 10, 1, true}, {20, 10, 2, false}, {30, 10, 3, true}, {40, 10, 250, false}, {51, 10, 1, true}};
  for (const auto& pixel : pixels)
    Set(pixel.x, pixel.y, pixel.label, 1500);
  Update();
  for (const auto& [x, y, label, isTracked] : pixels) {
    SCOPED_TRACE(x);
    EXPECT_EQ(m_container[QQVGA].mask(x, y), isTracked ? 255 : 0);
    const bool isSampled = x % 2 == 0;
    EXPECT_EQ(m_container[QQQVGA].mask(x / 2, y / 2), isTracked && isSampled ? 255 : 0);
    EXPECT_EQ(m_container[QQQVGA].labels(x / 2, y / 2), isSampled ? label : 0);
  }
  EXPECT_EQ(std::ranges::count(m_container[QQVGA].mask, 255), 3);
}

TEST_F(MultiResContainerTest, WithoutLabelsNobodyIsTracked) {
  m_labels.Fill(1);
  Update();
  m_container.Update(m_store, {}, {});
  EXPECT_TRUE(m_container[QQVGA].labels.Empty());
  EXPECT_THAT(m_container[QQVGA].mask, Each(0));
  EXPECT_THAT(m_container[QQQVGA].mask, Each(0));
  EXPECT_EQ(m_container[QQQVGA].labels(5, 5), 1);
}

TEST_F(MultiResContainerTest, RefusesLabelsOfAnotherResolution) {
  const Array2D<uint16_t> labels(60, 80);
  EXPECT_THROW(m_container.Update(m_store, labels, m_flags), SensorError);
}

TEST_F(MultiResContainerTest, DilatedMapHoldsTheNearestUserPixelAround) {
  Set(50, 50, 1, 1500);
  Set(52, 50, 3, 1200);
  // User 2 is not tracked, so this nearer pixel must leave no trace.
  Set(80, 50, 2, 900);
  Set(159, 0, 1, 1800);
  m_container.dilatedRes = QQVGA;
  for (const bool useSSE : {false, true}) {
    Update();
    m_container.BuildDilatedMap(useSSE);
    const ConstMap dilated = m_container[QQVGA].dilated;
    for (int y = 0; y < 120; ++y)
      for (int x = 0; x < 160; ++x) {
        int expected = 0;
        if (48 <= x && x <= 52 && 48 <= y && y <= 52) expected = 1500;
        // Columns 50 to 52 lie in both windows; the second, smaller depth wins there.
        if (50 <= x && x <= 54 && 48 <= y && y <= 52) expected = 1200;
        if (157 <= x && y <= 2) expected = 1800;
        ASSERT_EQ(dilated(x, y), expected) << x << ", " << y;
      }
  }
}

TEST_F(MultiResContainerTest, DistancesRunAlongRowsAndColumnsOnly) {
  Set(20, 20, 1, 1500);
  Set(60, 20, 1, 1500);
  m_container.distanceTransformRes = QQQVGA;
  Update();
  m_container.BuildDistanceTransform();
  const MapView<const int32_t> distance = m_container[QQQVGA].distance;
  // The users land on (10, 10) and (30, 10) at 80x60. Pixel (21, 10) is 11 from the first and 9
  // from the second; (12, 12) shares no row or column with either.
  const struct {
    int x, y, distance;
  } cases[] = {{10, 10, 0},  {13, 10, 3}, {7, 10, 3},   {10, 7, 3},  {10, 59, 49},
               {20, 10, 10}, {21, 10, 9}, {79, 10, 49}, {30, 0, 10}, {12, 12, MultiResContainer::NoDistance}};
  for (const auto& [x, y, expected] : cases)
    EXPECT_EQ(distance(x, y), expected) << x << ", " << y;
}

TEST_F(MultiResContainerTest, DerivedMapsAreBuiltOnRequestOnly) {
  Update();
  m_container.BuildDilatedMap(true);
  m_container.BuildDistanceTransform();
  for (int l = 0; l < ResolutionCount; ++l) {
    EXPECT_TRUE(m_container[l].dilated.Empty());
    EXPECT_TRUE(m_container[l].distance.Empty());
  }
}

TEST_F(MultiResContainerTest, FollowsTheCameraIntoAnotherMode) {
  m_camera.SetMode(640, 480);
  // The fixture's Update would feed the 320x240 image again, so its steps are done by hand. The
  // labels stay at 160x120, which the work level still expects.
  Show(MockDepth::Flat(640, 480, 2000));
  m_container.Update(m_store, m_labels, m_flags);
  EXPECT_EQ(m_container.FullLevel(), VGA);
  EXPECT_EQ(m_container[VGA].depth(639, 479), 2000);
  EXPECT_EQ(m_container[QQVGA].depth(159, 119), 2000);
}
