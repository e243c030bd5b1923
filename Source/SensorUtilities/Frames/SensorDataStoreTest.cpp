/*
 * Drives a store of its own, not the shared instance, with flat frames from a simulated 640 x 480
 * camera, so that one depth value identifies a frame in all its maps. The tests follow the ring
 * through start-up, restarts, mode changes and unusable frames, and check the boxes, the limits of
 * resolution and the conversions. Feeding a frame changes only the camera; the store sees it at
 * the next Init or Update.
 */
#include "SensorUtilities/Frames/SensorDataStore.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "SensorUtilities/Reports/SensorError.h"
#include "Simulation/Scene/MockDepth.h"

namespace {

using testing::Each;
using testing::Eq;

// A view into the map, valid only as long as the map keeps its pixels.
std::span<const uint16_t> Pixels(const xn::DepthMetaData& map) {
  return {map.Data(), map.XRes() * map.YRes()};
}

class SensorDataStoreTest : public testing::Test {
protected:
  void Show(int frameId, int depth) { m_camera.Feed(frameId, MockDepth::Flat(640, 480, depth)); }
  void ShowAndUpdate(int frameId, int depth) {
    Show(frameId, depth);
    m_store.Update();
  }
  // The depths are listed from the current frame backwards.
  void ExpectHistory(int resolution, const std::array<int, 3>& depths) {
    for (int back = 0; back < 3; ++back)
      EXPECT_THAT(Pixels(m_store.GetDepthLevel(resolution, back)), Each(Eq(depths[back]))) << back << " frames back";
  }

  MockDepth m_camera;
  SensorDataStore m_store;
};

TEST_F(SensorDataStoreTest, FirstFrameIsTheWholeHistory) {
  Show(1, 2000);
  ASSERT_TRUE(m_store.Init(m_camera.Node(), QQVGA, 20));
  m_store.Update();
  ExpectHistory(QQVGA, {2000, 2000, 2000});
  EXPECT_THAT(m_store.GetShiftLevel(QQVGA, 0), Each(Eq(916)));
  // Depth is copied into all three entries at the start, but Update fills the shift map of the
  // current entry alone.
  EXPECT_THAT(m_store.GetShiftLevel(QQVGA, 1), Each(Eq(0)));
  EXPECT_THAT(m_store.GetShiftLevel(QQVGA, 2), Each(Eq(0)));
}

TEST_F(SensorDataStoreTest, KeepsThreeFramesAndTakesEachOnce) {
  Show(1, 1000);
  ASSERT_TRUE(m_store.Init(m_camera.Node(), QQVGA, 20));
  for (int frame = 1; frame <= 5; ++frame) {
    ShowAndUpdate(frame, 1000 * frame);
    // Without this measurement the store would go on treating each frame as the whole history, and
    // all three entries would show 5000 at the end.
    m_store.EnsureAnalysisLevel(QQVGA);
    // A second Update with the same frame number must not move the ring on, or the history would
    // hold frames twice.
    m_store.Update();
  }
  ExpectHistory(QQVGA, {5000, 4000, 3000});
  ExpectHistory(0, {5000, 4000, 3000});
  // The last pixel of the 80 x 60 map, one frame back, belongs to frame 4 with its depth of 4000.
  EXPECT_EQ(m_store.Tables().DepthToShift(4000), m_store.GetShiftLevel(1, 1)(79, 59));
  EXPECT_EQ(5, m_store.FrameId());
  EXPECT_EQ(5 * 33333u, m_store.Timestamp());
}

// A sensor that is still starting up delivers black frames: they must not become history.
TEST_F(SensorDataStoreTest, BlackFramesAreNoHistory) {
  Show(1, 0);
  ASSERT_TRUE(m_store.Init(m_camera.Node(), QQVGA, 20));
  for (int frame = 1; frame <= 3; ++frame) {
    ShowAndUpdate(frame, 0);
    m_store.EnsureAnalysisLevel(QQVGA);
    for (int resolution = 0; resolution <= VGA; ++resolution)
      EXPECT_EQ((Rect2D{0, 0, 0, 0}), m_store.GetResolutionEntry(resolution));
  }
  // The first frame with depth replaces all three black entries at once.
  ShowAndUpdate(4, 3000);
  ExpectHistory(QQVGA, {3000, 3000, 3000});
}

TEST_F(SensorDataStoreTest, ServesTheFinestRequest) {
  Show(7, 1000);
  ASSERT_TRUE(m_store.Init(m_camera.Node(), NoResolution, 20));
  EXPECT_EQ(QVGA, m_store.AnalysisResolution()) << "one level below the device's";
  // A coarser request later on leaves the finer resolution in place.
  ASSERT_TRUE(m_store.Init(m_camera.Node(), QQVGA, 20));
  EXPECT_EQ(QVGA, m_store.AnalysisResolution());
  ASSERT_TRUE(m_store.Init(m_camera.Node(), SXGA, 20));
  EXPECT_EQ(VGA, m_store.AnalysisResolution()) << "never finer than the device";
}

TEST_F(SensorDataStoreTest, InitKeepsTheHistoryUnlessTheRecordingStartsAgain) {
  Show(10, 1000);
  ASSERT_TRUE(m_store.Init(m_camera.Node(), QQVGA, 20));
  for (const int frame : {10, 11, 12}) {
    ShowAndUpdate(frame, 100 * frame);
    m_store.EnsureAnalysisLevel(QQVGA);
  }
  // The node still shows frame 12, which is not below the last one taken, so the ring stays as it
  // is.
  ASSERT_TRUE(m_store.Init(m_camera.Node(), QQVGA, 20));
  ExpectHistory(QQVGA, {1200, 1100, 1000});

  // Frame 1 after frame 12 looks like a recording that starts again, and Init drops the old
  // history.
  Show(1, 3000);
  ASSERT_TRUE(m_store.Init(m_camera.Node(), QQVGA, 20));
  m_store.Update();
  ExpectHistory(QQVGA, {3000, 3000, 3000});
}

TEST_F(SensorDataStoreTest, MeasuresWhereThereIsDepth) {
  // The block covers columns 132 to 400 and rows 84 to 360, multiples of 4, so at QQVGA it spans
  // exactly 33 to 100 and 21 to 90.
  std::vector<uint16_t> frame = MockDepth::Flat(640, 480, 0);
  for (int y = 4 * 21; y <= 4 * 90; ++y)
    for (int x = 4 * 33; x <= 4 * 100; ++x)
      frame[y * 640 + x] = 1500;
  m_camera.Feed(1, frame);
  ASSERT_TRUE(m_store.Init(m_camera.Node(), QQVGA, 20));
  m_store.Update();
  m_store.EnsureAnalysisLevel(QQVGA);
  // Two halvings from QQVGA: the lower bounds 33 and 21 go to 17 and 11, then 9 and 6; the upper
  // ones 100 and 90 go to 50 and 45, then 25 and 22.
  EXPECT_EQ((Rect2D{9, 6, 25, 22}), m_store.GetResolutionEntry(0));
  EXPECT_EQ((Rect2D{17, 11, 50, 45}), m_store.GetResolutionEntry(1));
  EXPECT_EQ((Rect2D{33, 21, 100, 90}), m_store.GetResolutionEntry(2));
  // Two doublings from QQVGA: 33 becomes 132 and 100 becomes 400.
  EXPECT_EQ((Rect2D{132, 84, 400, 360}), m_store.GetResolutionEntry(4));
  EXPECT_THROW(m_store.GetResolutionEntry(5), SensorError);
}

// Half of 1024 rows is more than 480.
TEST_F(SensorDataStoreTest, WhereThereIsDepthLiesWithinEveryMap) {
  m_camera.SetMode(1280, 1024);
  m_camera.Feed(1, MockDepth::Flat(1280, 1024, 1000));
  ASSERT_TRUE(m_store.Init(m_camera.Node(), SXGA, 20));
  m_store.Update();
  m_store.EnsureAnalysisLevel(SXGA);
  for (int i = 0; i < ResolutionCount; ++i)
    EXPECT_EQ(Rect2D::Whole(ResolutionWidths[i], ResolutionHeights[i]), m_store.GetResolutionEntry(i)) << i;
}

// The tables end at the device's maximum depth.
TEST_F(SensorDataStoreTest, DepthAboveTheMaximumIsNoDepth) {
  // QQVGA goes through downscaling and VGA through the plain copy; both have to apply the limit.
  for (const int resolution : {QQVGA, VGA}) {
    Show(1, Simulation::Device::MaxDepth + 1);
    SensorDataStore store;
    ASSERT_TRUE(store.Init(m_camera.Node(), resolution, 20));
    store.Update();
    EXPECT_THAT(Pixels(store.GetDepthLevel(resolution)), Each(Eq(0)));
    // For the QQVGA store this map comes from the node on request, by a third path with its own
    // limit.
    EXPECT_THAT(Pixels(store.GetDepthLevel(VGA)), Each(Eq(0)));
  }
}

TEST_F(SensorDataStoreTest, DeviceResolutionIsAlwaysThere) {
  Show(1, 1000);
  ASSERT_TRUE(m_store.Init(m_camera.Node(), QQVGA, 20));
  m_store.Update();
  EXPECT_THAT(Pixels(m_store.GetDepthLevel(VGA)), Each(Eq(1000)));
  ShowAndUpdate(2, 2000);
  // Frame 3 reaches the node before anyone has asked for frame 2 at VGA, so the number found there
  // no longer matches the store's.
  Show(3, 3000);
  EXPECT_THROW(m_store.GetDepthLevel(VGA), SensorError) << "the frame's pixels are gone";
  m_store.Update();
  EXPECT_THAT(Pixels(m_store.GetDepthLevel(VGA)), Each(Eq(3000)));
  // QVGA lies between the analysis and the device resolution, where no map is made.
  EXPECT_THROW(m_store.GetDepthLevel(QVGA), SensorError);
  EXPECT_THROW(m_store.GetShiftLevel(VGA), SensorError);
}

TEST_F(SensorDataStoreTest, FollowsAChangeOfTheCamerasMode) {
  Show(1, 1000);
  ASSERT_TRUE(m_store.Init(m_camera.Node(), VGA, 20));
  m_store.Update();
  // Ends the start-up phase, so the equal history after the mode change can only come from a
  // restart of the rings.
  m_store.EnsureAnalysisLevel(VGA);

  m_camera.SetMode(320, 240);
  m_camera.Feed(2, MockDepth::Flat(320, 240, 2000));
  m_store.Update();
  EXPECT_EQ(QVGA, m_store.AnalysisResolution());
  ExpectHistory(QVGA, {2000, 2000, 2000});
  EXPECT_THROW(m_store.GetDepthLevel(VGA), SensorError);

  m_camera.SetMode(640, 480);
  ShowAndUpdate(3, 3000);
  // The request for VGA has outlived the coarser mode.
  ExpectHistory(VGA, {3000, 3000, 3000});
}

TEST_F(SensorDataStoreTest, KeepsTheLastGoodFrameWhenOneCannotBeUsed) {
  Show(1, 1000);
  ASSERT_TRUE(m_store.Init(m_camera.Node(), QQVGA, 20));
  m_store.Update();

  m_camera.SetMode(320, 200);
  // The width fits QVGA but the height does not, so the size is unknown.
  m_camera.Feed(2, MockDepth::Flat(320, 200, 2000));
  EXPECT_THROW(m_store.Update(), SensorError);
  EXPECT_THROW(m_store.Update(), SensorError) << "for every user of the frame";

  m_camera.SetMode(640, 480);
  const XnCropping cropping{TRUE, 0, 0, 160, 120};
  m_camera.Node().SetGeneralProperty(XN_PROP_CROPPING, sizeof cropping, &cropping);
  // With cropping on, the delivered 160 x 120 differs from the full 640 x 480.
  m_camera.Feed(3, MockDepth::Flat(160, 120, 2000));
  EXPECT_THROW(m_store.Update(), SensorError) << "cropped";

  const XnCropping whole{FALSE, 0, 0, 0, 0};
  m_camera.Node().SetGeneralProperty(XN_PROP_CROPPING, sizeof whole, &whole);
  // Cropping is off again but the data is still that of 160 x 120: 19200 pixels where 307200 are
  // needed.
  EXPECT_THROW(m_store.Update(), SensorError) << "too few pixels";

  // Each refusal came before the ring was touched, so frame 1 is still whole.
  ExpectHistory(QQVGA, {1000, 1000, 1000});
  ShowAndUpdate(4, 4000);
  EXPECT_THAT(Pixels(m_store.GetDepthLevel(QQVGA)), Each(Eq(4000)));
}

TEST_F(SensorDataStoreTest, RefusesACameraWithoutItsTables) {
  Show(1, 1000);
  // The length differs from the MaxDepth + 1 entries that the store asks for, so reading the table
  // fails.
  m_camera.SetTable("D2S", std::vector<uint16_t>(2 * Simulation::Device::MaxDepth));
  testing::internal::CaptureStderr();
  EXPECT_FALSE(m_store.Init(m_camera.Node(), QQVGA, 20));
  EXPECT_EQ("Couldn't get depth2Depth table.\n", testing::internal::GetCapturedStderr());
  // The failed Init must not have remembered the node, or this call would take it for one already
  // served.
  EXPECT_FALSE(m_store.Init(m_camera.Node(), QQVGA, 20)) << "the second time too";
  EXPECT_FALSE(m_store.IsReady());

  m_camera.SetTable("D2S", Simulation::Device::DepthToShift());
  EXPECT_TRUE(m_store.Init(m_camera.Node(), QQVGA, 20));
}

TEST_F(SensorDataStoreTest, LetsGoOfTheCameraWithItsLastUser) {
  Show(1, 1000);
  m_store.AddRef();
  m_store.AddRef();
  ASSERT_TRUE(m_store.Init(m_camera.Node(), QQVGA, 20));
  m_store.Release();
  // One user is left, so the node is still there.
  m_store.Update();
  m_store.Release();
  EXPECT_FALSE(m_store.IsReady());
  EXPECT_THROW(m_store.Update(), SensorError);
  // The device's own resolution is read from the node, which is gone by now.
  EXPECT_THROW(m_store.GetDepthLevel(VGA), SensorError);
}

TEST_F(SensorDataStoreTest, TurnsPixelAndShiftIntoMillimetres) {
  Show(1, 1000);
  ASSERT_TRUE(m_store.Init(m_camera.Node(), QQVGA, 20));
  // Going to shift uses an offset of 801 and coming back 801.5; the half added here makes up for
  // that.
  const float shift = m_store.Tables().DepthToShiftF(2000) + 0.5f;
  const XnPoint3D point = m_store.ProjectiveToRealWorld(VGA, {480, 120, shift});
  // The pixel is 160 columns right of the centre and 120 rows above it, so X and Y stand as 4 to
  // 3, and Y grows upwards.
  EXPECT_NEAR(555.7, point.X, 0.5);
  EXPECT_NEAR(416.8, point.Y, 0.5);
  EXPECT_NEAR(2000, point.Z, 1.5);
}

}  // namespace
