/*
 * Checks how coarse labels spread over finer depth maps. The fixture calls UpscaleLabel directly
 * on tiny maps, where the factor is 4 and the corners lie at fine columns and rows 0 and 4. The
 * last test goes the whole way instead: a drawn frame passes through the camera and the frame
 * store, labels are filled in at QQVGA, and the pyramid derives the VGA level from both.
 */
#include "SensorUtilities/Frames/LabelPyramid.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "SensorUtilities/Frames/SensorDataStore.h"
#include "Simulation/Scene/MockDepth.h"

namespace {

// 2 x 2 coarse labels over 8 x 8 fine pixels.
class UpscaleLabelTest : public testing::Test {
protected:
  UpscaleLabelTest() {
    m_coarse.AllocateData(2, 2);
    m_depth.AllocateData(8, 8);
    m_fine.AllocateData(8, 8);
    SetDepth(0);
    // No test uses 99 as a coarse label, so where it is still found nothing was written.
    std::fill_n(m_fine.WritableData(), 64, XnLabel{99});
  }
  void SetLabels(const std::array<int, 4>& labels) { std::copy_n(labels.begin(), 4, m_coarse.WritableData()); }
  void SetDepth(int depth) { std::fill_n(m_depth.WritableData(), 64, static_cast<XnDepthPixel>(depth)); }
  // Sets the depths of the four pixels that the coarse labels were taken from.
  void SetCornerDepths(const std::array<int, 4>& depths) {
    // Corner 3, for example, goes to 1 * 32 + 1 * 4 = 36, which is column 4 of row 4.
    for (int i = 0; i < 4; ++i)
      m_depth.WritableData()[i / 2 * 32 + i % 2 * 4] = static_cast<XnDepthPixel>(depths[i]);
  }

  xn::DepthMetaData m_depth;
  xn::SceneMetaData m_coarse;
  xn::SceneMetaData m_fine;
};

// The pixel looked at lies in the first cell, which has all four labels as its corners. Within one
// label the band excludes its ends: 1000 - 100 = 900 and 1030 + 100 = 1130 fail, 1129 passes. A
// corner at 50 wraps the lower bound round to 65486, beyond the pixel's depth. With mixed labels
// the nearest corner wins, and only a smaller difference replaces an earlier one: 1010 and 990 are
// both 10 away from 1000, so label 2 stays.
TEST_F(UpscaleLabelTest, FollowsTheDepthAtTheCorners) {
  const struct {
    const char* name;
    std::array<int, 4> labels;
    std::array<int, 4> cornerDepths;
    int depth;
    int expected;
  } cases[] = {
      {"within one label", {5, 5, 5, 5}, {1000, 1010, 1020, 1030}, 950, 5},
      {"just inside the band", {5, 5, 5, 5}, {1000, 1010, 1020, 1030}, 1129, 5},
      {"on the band's far end", {5, 5, 5, 5}, {1000, 1010, 1020, 1030}, 1130, 0},
      {"on the band's near end", {5, 5, 5, 5}, {1000, 1010, 1020, 1030}, 900, 0},
      {"no depth", {5, 5, 5, 5}, {1000, 1010, 1020, 1030}, 0, 0},
      {"one corner closer than 100", {5, 5, 5, 5}, {1000, 1010, 1020, 50}, 1000, 0},
      {"near the odd corner", {1, 2, 1, 1}, {1000, 2000, 1000, 1000}, 1990, 2},
      {"near none", {1, 2, 1, 1}, {1000, 2000, 1000, 1000}, 1500, 0},
      {"exactly 100 away", {1, 2, 1, 1}, {1000, 2000, 1000, 1000}, 1100, 0},
      {"the first of two that are equally near", {1, 2, 3, 4}, {1500, 1010, 990, 1500}, 1000, 2},
      {"the last corner", {1, 1, 1, 4}, {1050, 1060, 1070, 1010}, 1000, 4},
      {"near nobody", {0, 2, 0, 0}, {1000, 2000, 1000, 1000}, 1010, 0},
  };
  for (const auto& c : cases) {
    // SetDepth writes all 64 pixels, so the corners have to be set after it.
    SetDepth(c.depth);
    SetLabels(c.labels);
    SetCornerDepths(c.cornerDepths);
    LabelPyramid::UpscaleLabel(m_depth, m_coarse, m_fine);
    EXPECT_EQ(c.expected, m_fine(1, 2)) << c.name;
  }
}

// Beyond the last coarse column and row there are only two corners, or one.
TEST_F(UpscaleLabelTest, ReachesTheBorders) {
  SetLabels({1, 2, 3, 4});
  SetDepth(1020);
  SetCornerDepths({1000, 1010, 1030, 1200});
  LabelPyramid::UpscaleLabel(m_depth, m_coarse, m_fine);
  EXPECT_EQ(2, m_fine(1, 1));
  EXPECT_EQ(2, m_fine(7, 3)) << "right column";
  EXPECT_EQ(3, m_fine(3, 7)) << "bottom row";
  // The last cell has its only corner four times and so counts as being within one label. Its band
  // starts at 1200 - 100 = 1100, which leaves out 1020; with the corner at 1100 it starts at 1000
  // and takes the pixel in.
  EXPECT_EQ(0, m_fine(7, 7)) << "last cell";
  SetCornerDepths({1000, 1010, 1030, 1100});
  LabelPyramid::UpscaleLabel(m_depth, m_coarse, m_fine);
  EXPECT_EQ(4, m_fine(7, 7));
}

TEST_F(UpscaleLabelTest, LeavesLabelsOfAnotherSizeAlone) {
  // The widths now give a factor of 8 / 2 = 4, the heights one of 8 / 4 = 2.
  m_coarse.AllocateData(2, 4);
  testing::internal::CaptureStderr();
  LabelPyramid::UpscaleLabel(m_depth, m_coarse, m_fine);
  EXPECT_EQ("invalid data in upscaleLabel\n", testing::internal::GetCapturedStderr());
  EXPECT_EQ(99, m_fine(0, 0));
}

// A person at 2 m before a wall at 3 m, with an outline that does not fall on the coarse grid.
TEST(LabelPyramidTest, FineLabelsKeepToThePerson) {
  MockDepth camera;
  std::vector<uint16_t> depth = MockDepth::Flat(640, 480, 3000);
  // An upright ellipse, just under 79 pixels to either side and 158 up and down. Its centre, 301
  // and 243, is no multiple of the factor 4.
  const auto isPerson = [](int x, int y) { return (x - 301) * (x - 301) + (y - 243) * (y - 243) / 4 < 79 * 79; };
  for (int i = 0; i < 640 * 480; ++i)
    if (isPerson(i % 640, i / 640)) depth[i] = 2000;
  camera.Feed(1, depth);
  SensorDataStore& store = SensorDataStore::Instance();
  store.AddRef();
  ASSERT_TRUE(store.Init(camera.Node(), QQVGA, 20));
  // The store must hold this frame before a finer level is made, as that follows the store's
  // depth.
  store.Update();

  LabelPyramid pyramid;
  pyramid.SetNativeLevel(QQVGA);
  XnLabel* labels = pyramid.BeginFill().WritableData();
  // A coarse pixel is labelled by the fine pixel at four times its column and row, the same one
  // whose depth the upscaling takes for the corner.
  for (int i = 0; i < 160 * 120; ++i)
    labels[i] = isPerson(i % 160 * 4, i / 160 * 4) ? 3 : 0;
  pyramid.EndFill();

  const xn::SceneMetaData& fine = pyramid.GetLevel(VGA);
  int missed = 0;
  int person = 0;
  for (int i = 0; i < 640 * 480; ++i) {
    const bool isPersonPixel = depth[i] == 2000;
    person += isPersonPixel;
    missed += isPersonPixel && fine[i] != 3;
    // One label on the wall fails the test at once, since the wall is 1000 mm behind the person
    // and the limit is 100. Lost person pixels are merely counted: in a cell whose corners are all
    // background the label stays 0 whatever the depth.
    ASSERT_FALSE(!isPersonPixel && fine[i] != 0) << "behind the person at " << i % 640 << ", " << i / 640;
  }
  EXPECT_LT(missed, person / 100) << "only slivers between four background corners are lost";
  store.Release();
}

}  // namespace
