/*
 * Checks the synthetic depth camera through the framework's own interface, as a module or an
 * application would use it. Most tests render a scene, hand the frames over through TestCamera and
 * compare the map that Pixels() reads back with the rendered depth. Others let the node play its
 * built-in scene, count its events or send frames through a recording. Size and mirroring of the
 * scene and of the node have to agree, or the frames don't fit.
 */
#include <XnPropNames.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>

#include "TestCamera.h"

namespace {

using namespace Simulation;

// Copies the map with the size its own metadata gives, so the result can be compared as a whole
// and does not change with the next update.
std::vector<uint16_t> Pixels(const xn::DepthGenerator& depth) {
  xn::DepthMetaData frame;
  depth.GetMetaData(frame);
  return {frame.Data(), frame.Data() + frame.XRes() * frame.YRes()};
}

// Serves all five kinds of event in RaisesItsEvents, because the cookie says which counter to
// raise.
void XN_CALLBACK_TYPE Count(xn::ProductionNode&, void* counter) {
  ++*static_cast<int*>(counter);
}

TEST(SyntheticCameraTest, OffersWhatModulesAskOfACamera) {
  TestCamera camera;
  for (const auto& [name, expected] : {std::pair{"ConstShift", 200u}, {"MaxShift", 2047u}, {"ZPD", 120u}}) {
    XnUInt64 value = 0;
    EXPECT_EQ(camera.depth.GetIntProperty(name, value), XN_STATUS_OK);
    EXPECT_EQ(value, expected) << name;
  }
  for (const auto& [name, expected] : {std::pair{"ZPPS", 0.1042}, {"LDDIS", 7.5}}) {
    XnDouble value = 0;
    EXPECT_EQ(camera.depth.GetRealProperty(name, value), XN_STATUS_OK);
    EXPECT_EQ(value, expected) << name;
  }
  // One entry for each shift from 0 to 2047 and one for each millimetre from 0 to 10000. The
  // properties take sizes in bytes, and entries have two, hence 4096 and 20002.
  std::vector<uint16_t> toDepth(2048), toShift(10001);
  EXPECT_EQ(camera.depth.GetGeneralProperty("S2D", 4096, toDepth.data()), XN_STATUS_OK);
  EXPECT_EQ(camera.depth.GetGeneralProperty("D2S", 20002, toShift.data()), XN_STATUS_OK);
  EXPECT_EQ(toShift[4000], 1003);
  EXPECT_EQ(toDepth[744], 1000);
  EXPECT_EQ(camera.depth.GetDeviceMaxDepth(), 10000);

  // Pixel (480, 120) lies a quarter of the 640 x 480 picture to the right of the centre and a
  // quarter above it. At 2000 mm that is 500 times the ratio of the view's width, or height, to
  // its distance: about 1.111 gives 555.7 and 0.834 gives 416.8. Y points up, although rows count
  // downwards. The conversion works in place.
  XnPoint3D point = {480, 120, 2000};
  camera.depth.ConvertProjectiveToRealWorld(1, &point, &point);
  EXPECT_NEAR(point.X, 555.7, 0.1);
  EXPECT_NEAR(point.Y, 416.8, 0.1);

  const xn::NodeInfo info = camera.depth.GetInfo();
  EXPECT_STREQ(info.GetDescription().strVendor, "Orvane");
  xn::NodeInfoList& needed = info.GetNeededNodes();
  // The list must have an entry before the first one is dereferenced below. That entry has to lead
  // to the very device the camera was built on.
  ASSERT_NE(needed.Begin(), needed.End());
  xn::ProductionNode device;
  ASSERT_EQ((*needed.Begin()).GetInstance(device), XN_STATUS_OK);
  EXPECT_STREQ(device.GetName(), camera.device.GetName());
  char path[64] = "";
  EXPECT_EQ(device.GetStringProperty("USBPath", path, sizeof path), XN_STATUS_OK);
  EXPECT_STREQ(path, "synthetic-camera");
  // The text needs 17 bytes with its terminator, so a buffer of 5 must be refused with the status
  // for an overflow.
  EXPECT_EQ(device.GetStringProperty("USBPath", path, 5), XN_STATUS_OUTPUT_BUFFER_OVERFLOW);
}

TEST(SyntheticCameraTest, PropertiesCanBeTakenAway) {
  TestCamera camera;
  XnUInt64 value = 0;
  // The name of the property to drop is written as the value of another one. After that the node
  // answers as a camera without it would.
  EXPECT_EQ(camera.depth.SetStringProperty("RemoveProperty", "ConstShift"), XN_STATUS_OK);
  EXPECT_NE(camera.depth.GetIntProperty("ConstShift", value), XN_STATUS_OK);
}

TEST(SyntheticCameraTest, PlaysItsOwnSceneThirtyTimesASecond) {
  xn::Context context = MakeContext();
  xn::DepthGenerator depth;
  ASSERT_EQ(depth.Create(context), XN_STATUS_OK);
  ASSERT_EQ(depth.SetMapOutputMode({320, 240, 30}), XN_STATUS_OK);
  Scene scene = BuiltInScene();
  // The expected frames must be rendered in the mode set on the node above, or the maps would
  // differ in size.
  scene.camera.columns = 320;
  scene.camera.rows = 240;
  const auto start = std::chrono::steady_clock::now();
  ASSERT_EQ(context.StartGeneratingAll(), XN_STATUS_OK);
  XnUInt32 last = 0;
  while (last < 30) {
    ASSERT_EQ(context.WaitAndUpdateAll(), XN_STATUS_OK);
    // Numbers have to rise but may skip, so a slow machine that misses frames doesn't fail. Number
    // 1 belongs to the scene's frame 0, hence the subtraction below.
    ASSERT_GT(depth.GetFrameID(), last);
    last = depth.GetFrameID();
    const Frame& expected = scene.Render(static_cast<int>(last) - 1);
    EXPECT_EQ(depth.GetTimestamp(), expected.timestamp);
    EXPECT_EQ(Pixels(depth), expected.depth);
  }
  const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;
  // The first frame may come at once, which leaves 29 intervals of a thirtieth of a second up to
  // number 30, about 0.967 s.
  EXPECT_GT(seconds.count(), 0.96);
}

TEST(SyntheticCameraTest, DeliversExactlyTheFramesItIsGiven) {
  for (const Camera& view :
       {Camera{}, {.columns = 320, .rows = 240}, {.columns = 320, .rows = 200}, {.mirror = true}}) {
    Scene scene;
    scene.camera = view;
    scene.people = {Person(-300, 2500)};
    TestCamera camera(view);
    EXPECT_EQ(camera.depth.GetMirrorCap().IsMirrored(), view.mirror);
    // The jump from 6 to 20 leaves a gap, and neither it nor the step back may make the node drop
    // or renumber a frame.
    for (int number : {5, 6, 20, 2, 3}) {  // the fourth goes back in time
      const Frame& frame = scene.Render(number);
      camera.Show(frame);
      EXPECT_TRUE(camera.depth.IsDataNew());
      EXPECT_EQ(camera.depth.GetFrameID(), frame.id);
      EXPECT_EQ(camera.depth.GetTimestamp(), frame.timestamp);
      EXPECT_EQ(Pixels(camera.depth), frame.depth);
    }
    // Updates without waiting. As no frame was handed over since the last Show(), the old data
    // must no longer count as new.
    EXPECT_EQ(camera.context.WaitNoneUpdateAll(), XN_STATUS_OK);
    EXPECT_FALSE(camera.depth.IsDataNew());
  }
}

TEST(SyntheticCameraTest, RefusesFramesAndModesThatDoNotFit) {
  TestCamera camera;
  const std::vector<uint16_t> small(320 * 240);
  // The node expects 640 x 480 pixels, 614400 bytes, and gets 153600.
  EXPECT_NE(camera.depth.SetGeneralProperty(XN_PROP_NEWDATA, 320 * 240 * 2, small.data()), XN_STATUS_OK);
  EXPECT_NE(camera.depth.SetMapOutputMode({800, 600, 30}), XN_STATUS_OK);
  // A refused mode must leave the old one in force.
  XnMapOutputMode mode;
  EXPECT_EQ(camera.depth.GetMapOutputMode(mode), XN_STATUS_OK);
  EXPECT_EQ(mode.nXRes, 640u);
}

TEST(SyntheticCameraTest, ShowsNothingBetweenAChangeOfModeAndTheNextFrame) {
  Scene scene;
  scene.camera = {.columns = 320, .rows = 240};
  TestCamera camera(scene.camera);
  camera.Show(scene.Render(0));
  ASSERT_EQ(camera.depth.SetMapOutputMode({640, 480, 30}), XN_STATUS_OK);
  // The map already has the new size here, while the last frame had the old one, so its pixels
  // must not show up in it.
  EXPECT_THAT(Pixels(camera.depth), testing::Each(0));
}

TEST(SyntheticCameraTest, RaisesItsEvents) {
  TestCamera camera;
  int generating = 0, modes = 0, mirrors = 0, data = 0, viewPoints = 0;
  XnCallbackHandle handles[5] = {};
  xn::MirrorCapability mirror = camera.depth.GetMirrorCap();
  xn::AlternativeViewPointCapability viewPoint = camera.depth.GetAlternativeViewPointCap();
  camera.depth.RegisterToGenerationRunningChange(Count, &generating, handles[0]);
  camera.depth.RegisterToMapOutputModeChange(Count, &modes, handles[1]);
  mirror.RegisterToMirrorChange(Count, &mirrors, handles[2]);
  camera.depth.RegisterToNewDataAvailable(Count, &data, handles[3]);
  viewPoint.RegisterToViewPointChange(Count, &viewPoints, handles[4]);

  Scene scene;
  camera.Show(scene.Render(0));
  camera.depth.StopGenerating();
  camera.depth.StartGenerating();
  camera.depth.SetMapOutputMode({320, 240, 30});
  mirror.SetMirror(TRUE);
  EXPECT_TRUE(viewPoint.IsViewPointSupported(camera.depth));
  EXPECT_FALSE(viewPoint.IsViewPointSupported(camera.device));
  EXPECT_NE(viewPoint.SetViewPoint(camera.device), XN_STATUS_OK);
  EXPECT_EQ(viewPoint.SetViewPoint(camera.depth), XN_STATUS_OK);
  EXPECT_TRUE(viewPoint.IsViewPointAs(camera.depth));
  // Stopping and starting make two changes of generation; the start inside Show() adds none, as
  // the camera was already running. The refused view point raises no event, and neither a new mode
  // nor mirroring counts as new data.
  EXPECT_EQ((std::vector{generating, modes, mirrors, data, viewPoints}), (std::vector{2, 1, 1, 1, 1}));

  camera.depth.UnregisterFromGenerationRunningChange(handles[0]);
  camera.depth.UnregisterFromMapOutputModeChange(handles[1]);
  mirror.UnregisterFromMirrorChange(handles[2]);
  camera.depth.UnregisterFromNewDataAvailable(handles[3]);
  viewPoint.UnregisterFromViewPointChange(handles[4]);
  // The node is still in the mode set above, so a frame of the former size would be refused and
  // Show() would throw.
  scene.camera.columns = 320;
  scene.camera.rows = 240;
  camera.Show(scene.Render(1));
  // Still the one from before the callbacks were removed.
  EXPECT_EQ(data, 1);
}

// Into a fresh context, where the framework makes stand-ins for the nodes, and into a camera that is there already.
TEST(SyntheticCameraTest, ItsRecordingsPlayTheSameFramesAgain) {
  const std::string file = std::filesystem::temp_directory_path() / "SyntheticCameraTest.oni";
  Scene scene = BuiltInScene();
  scene.camera = {.columns = 320, .rows = 240, .mirror = true};
  {
    // The block ends the recording camera's part, and the recorder is released before the file is
    // opened for playback.
    TestCamera camera(scene.camera);
    xn::Recorder recorder;
    ASSERT_EQ(recorder.Create(camera.context), XN_STATUS_OK);
    ASSERT_EQ(recorder.SetDestination(XN_RECORD_MEDIUM_FILE, file.c_str()), XN_STATUS_OK);
    ASSERT_EQ(recorder.AddNodeToRecording(camera.device, XN_CODEC_UNCOMPRESSED), XN_STATUS_OK);
    ASSERT_EQ(recorder.AddNodeToRecording(camera.depth, XN_CODEC_UNCOMPRESSED), XN_STATUS_OK);
    camera.Play(scene, 100, 110);
    recorder.Release();
  }
  for (bool intoCamera : {false, true}) {
    SCOPED_TRACE(intoCamera ? "into a camera" : "into stand-ins");
    xn::Context context = MakeContext();
    xn::DepthGenerator depth;
    // A depth node that exists before the file is opened is the one the recording should play
    // into. In the other round there is none, and it can be looked up only after opening.
    if (intoCamera) Check(depth.Create(context), "depth");
    xn::Player player;
    ASSERT_EQ(context.OpenFileRecording(file.c_str(), player), XN_STATUS_OK);
    // The loop below ends when an update fails at the end of the file, which a repeating player
    // would never report.
    player.SetRepeat(FALSE);
    player.SetPlaybackSpeed(XN_PLAYBACK_SPEED_FASTEST);
    if (!intoCamera) Check(context.FindExistingNode(XN_NODE_TYPE_DEPTH, depth), "stand-in");
    XnUInt64 shift = 0;
    EXPECT_EQ(depth.GetIntProperty("ConstShift", shift), XN_STATUS_OK);
    EXPECT_EQ(shift, 200u);
    EXPECT_TRUE(depth.GetMirrorCap().IsMirrored());
    int frames = 0;
    while (context.WaitAndUpdateAll() == XN_STATUS_OK) {
      // Frames 100 to 109 were recorded, so the frame played first is compared with number 100 and
      // the count ends at 10.
      ASSERT_EQ(Pixels(depth), scene.Render(100 + frames).depth) << frames;
      ++frames;
    }
    EXPECT_EQ(frames, 10);
  }
  std::filesystem::remove(file);
}

}  // namespace
