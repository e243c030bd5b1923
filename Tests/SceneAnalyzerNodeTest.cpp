// The scene analyzer node as a part of the framework: with which cameras it works, and what it answers.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <span>
#include <string>
#include <vector>

#include "TestCamera.h"
#include "TestRegistry.h"

namespace {

using namespace Simulation;

// Runs the scene analyzer as a framework node on simulated cameras and checks its labels, its
// events and its answers. Scene::Render makes a frame; Show gives it to the camera and updates the
// nodes, while Feed leaves the update to the test, which can then look at the state in between.
// Labels copies the map, so that maps of different frames can be compared. The walker starts
// outside the picture, and after about 70 frames he carries label 1.
Scene SomebodyWalksIn() {
  Scene scene;
  scene.people = {Person(-2200, 2600)};
  scene.people[0].Wait(Second).WalkTo(300, 2600).Wait(2 * Second);
  return scene;
}

std::vector<XnLabel> Labels(xn::SceneAnalyzer& analyzer) {
  xn::SceneMetaData labels;
  analyzer.GetMetaData(labels);
  return {labels.Data(), labels.Data() + labels.XRes() * labels.YRes()};
}

// The number identifies the object behind the node and is only compared: a different one means
// that the analysis was made anew.
XnUInt64 AddressOfAnalysis(const xn::SceneAnalyzer& analyzer) {
  XnUInt64 address = 0;
  Check(analyzer.GetIntProperty("SceneAnalyzer", address), "SceneAnalyzer");
  return address;
}

// Each camera but the last lacks one thing. The success with the last one shows that the refusals
// come from what was taken away.
TEST(SceneAnalyzerNodeTest, IsNotCreatedForACameraThatLacksSomething) {
  xn::SceneAnalyzer analyzer;
  {
    TestCamera camera({.columns = 320, .rows = 200});
    const IgnoreLeaks ignoreLeaks;
    EXPECT_NE(analyzer.Create(camera.context), XN_STATUS_OK);
  }
  for (const char* property : {"ConstShift", "S2D"}) {
    TestCamera camera;
    Check(camera.depth.SetStringProperty("RemoveProperty", property), property);
    const IgnoreLeaks ignoreLeaks;
    EXPECT_NE(analyzer.Create(camera.context), XN_STATUS_OK) << property;
  }
  TestCamera camera;
  EXPECT_EQ(analyzer.Create(camera.context), XN_STATUS_OK);
}

struct Mode {
  const char* preference;
  int columns;
  int rows;
  bool mirror;
};

class SceneAnalyzerModesTest : public testing::TestWithParam<Mode> {};

TEST_P(SceneAnalyzerModesTest, LabelsCoverThePerson) {
  TestRegistry registry;
  registry.Configure("FeatureExtraction.ini", "[Generator]\nPreference=" + std::string(GetParam().preference) + "\n");
  Scene scene = SomebodyWalksIn();
  scene.camera.columns = GetParam().columns;
  scene.camera.rows = GetParam().rows;
  scene.camera.mirror = GetParam().mirror;
  TestCamera camera(scene.camera);
  xn::SceneAnalyzer analyzer;
  ASSERT_EQ(analyzer.Create(camera.context), XN_STATUS_OK);
  std::vector<double> overlaps;
  for (int i = 0; i < scene.people[0].Length(); ++i) {
    const Frame& frame = scene.Render(i);
    camera.Show(frame);
    const std::vector<XnLabel> labels = Labels(analyzer);
    ASSERT_EQ(labels.size(), frame.labels.size());
    int both = 0, any = 0;
    for (std::size_t p = 0; p < labels.size(); ++p) {
      // Only label 1 counts as right, but any label counts as somebody, so a second user invented
      // on the same person lowers the result. With 95 pixels in both and 100 in either, the
      // overlap is 0.95, just enough.
      both += labels[p] == 1 && frame.labels[p] == 1;
      any += labels[p] != 0 || frame.labels[p] != 0;
    }
    // Frames in which neither side sees anybody would divide by zero and are left out.
    if (any > 0) overlaps.push_back(static_cast<double>(both) / any);
  }
  // Puts just the middle element in its place, which is all that a median needs. The limit
  // therefore says nothing about the worst frames.
  std::nth_element(overlaps.begin(), overlaps.begin() + overlaps.size() / 2, overlaps.end());
  EXPECT_GE(overlaps[overlaps.size() / 2], 0.95);
}
INSTANTIATE_TEST_SUITE_P(, SceneAnalyzerModesTest,
                         testing::Values(Mode{"Quality", 640, 480, false}, Mode{"Quality", 640, 480, true},
                                         Mode{"Quality", 320, 240, false}, Mode{"Speed", 640, 480, false},
                                         Mode{"Speed", 320, 240, true}));

TEST(SceneAnalyzerNodeTest, ThePreferenceChangesTheLabels) {
  const auto labelsWith = [](const std::string& preference) {
    TestRegistry registry;
    registry.Configure("FeatureExtraction.ini", "[Generator]\nPreference=" + preference + "\n");
    Scene scene = SomebodyWalksIn();
    TestCamera camera(scene.camera);
    xn::SceneAnalyzer analyzer;
    Check(analyzer.Create(camera.context), "scene node");
    camera.Play(scene, 0, 70);
    return Labels(analyzer);
  };
  EXPECT_TRUE(labelsWith("Speed") != labelsWith("Quality"));
}

// Creating a node on the second camera takes the analysis away from the first, whose updates fail
// from then on while the newer node labels its visitor.
TEST(SceneAnalyzerNodeTest, FailsOnceANewerOneHasTakenAnotherCamera) {
  Scene empty, visited = SomebodyWalksIn();
  TestCamera first, second;
  xn::SceneAnalyzer older, newer;
  ASSERT_EQ(older.Create(first.context), XN_STATUS_OK);
  first.Show(empty.Render(0));
  ASSERT_EQ(newer.Create(second.context), XN_STATUS_OK);
  testing::internal::CaptureStderr();
  for (int i = 1; i < 70; ++i) {
    second.Show(visited.Render(i));
    first.Feed(empty.Render(i));
    EXPECT_NE(first.context.WaitAndUpdateAll(), XN_STATUS_OK) << i;
  }
  EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("one camera at a time"));
  EXPECT_EQ(std::ranges::max(Labels(older)), 0);
  EXPECT_EQ(std::ranges::max(Labels(newer)), 1);
}

TEST(SceneAnalyzerNodeTest, ARecordingThatStartsOverShowsTheSameUsersAgain) {
  Scene scene = SomebodyWalksIn();
  TestCamera camera(scene.camera);
  xn::SceneAnalyzer analyzer;
  ASSERT_EQ(analyzer.Create(camera.context), XN_STATUS_OK);
  std::vector<std::vector<XnLabel>> firstTime;
  for (int i = 0; i < 70; ++i) {
    camera.Show(scene.Render(i));
    firstTime.push_back(Labels(analyzer));
  }
  EXPECT_THAT(firstTime.back(), testing::Contains(1));

  const XnUInt64 before = AddressOfAnalysis(analyzer);
  // Frame 0 after frame 69 starts the recording over, and only the depth node is updated. Asking
  // for the property is then enough to make a new analysis; the update that follows has to go on
  // with that one and not make another.
  camera.Feed(scene.Render(0));
  Check(camera.depth.WaitAndUpdateData(), "depth");
  EXPECT_TRUE(analyzer.IsNewDataAvailable());
  const XnUInt64 after = AddressOfAnalysis(analyzer);
  EXPECT_NE(after, before);
  EXPECT_TRUE(analyzer.IsNewDataAvailable());
  Check(analyzer.WaitAndUpdateData(), "scene");
  EXPECT_EQ(AddressOfAnalysis(analyzer), after) << "every question starts the analysis anew";
  // Begins at 1 because frame 0 was already taken in above. The labels have to match those of the
  // first round pixel by pixel.
  for (int i = 1; i < 70; ++i) {
    camera.Show(scene.Render(i));
    ASSERT_EQ(Labels(analyzer), firstTime[i]) << "frame " << i;
  }
}

TEST(SceneAnalyzerNodeTest, AnotherModeGivesLabelsOfThatSize) {
  Scene scene = SomebodyWalksIn();
  TestCamera camera(scene.camera);
  xn::SceneAnalyzer analyzer;
  ASSERT_EQ(analyzer.Create(camera.context), XN_STATUS_OK);
  EXPECT_THAT(Labels(analyzer), testing::AllOf(testing::SizeIs(640 * 480), testing::Each(0)));
  camera.Play(scene, 0, 70);
  ASSERT_THAT(Labels(analyzer), testing::Contains(1));

  ASSERT_EQ(analyzer.SetMapOutputMode({320, 240, 30}), XN_STATUS_OK);
  // The pointer carries no size, so the span gives it that of the new mode. The old user must be
  // gone from the map before a frame of the new size has come.
  EXPECT_THAT(std::span(analyzer.GetLabelMap(), 320 * 240), testing::Each(0));
  for (const XnMapOutputMode& unsupported : {XnMapOutputMode{320, 200, 30}, {800, 600, 30}})
    EXPECT_NE(analyzer.SetMapOutputMode(unsupported), XN_STATUS_OK);
  scene.camera.columns = 320;
  scene.camera.rows = 240;
  // A single frame in the new size already has to show the user; he is not given a second walk
  // into the room.
  camera.Show(scene.Render(70));
  EXPECT_THAT(Labels(analyzer), testing::AllOf(testing::SizeIs(320 * 240), testing::Contains(1)));
}

TEST(SceneAnalyzerNodeTest, IsSilentWhileItDoesNotGenerate) {
  Scene scene;
  TestCamera camera(scene.camera);
  xn::SceneAnalyzer analyzer;
  ASSERT_EQ(analyzer.Create(camera.context), XN_STATUS_OK);
  int events = 0;
  XnCallbackHandle handle = nullptr;
  analyzer.RegisterToNewDataAvailable([](xn::ProductionNode&, void* count) { ++*static_cast<int*>(count); }, &events,
                                      handle);
  camera.Show(scene.Render(0));
  EXPECT_EQ(events, 1);
  ASSERT_EQ(analyzer.StopGenerating(), XN_STATUS_OK);
  EXPECT_TRUE(camera.depth.IsGenerating());
  camera.Feed(scene.Render(1));
  EXPECT_FALSE(analyzer.IsNewDataAvailable());
  EXPECT_EQ(events, 1);
  analyzer.UnregisterFromNewDataAvailable(handle);
}

// Handlers that go while the event is raised: the one that is called, and one whose turn would come.
TEST(SceneAnalyzerNodeTest, HandlersMayUnregisterHandlers) {
  struct Client {
    xn::SceneAnalyzer analyzer;
    XnCallbackHandle handles[3] = {};
    int calls = 0;

    static void XN_CALLBACK_TYPE Stay(xn::ProductionNode&, void* cookie) { ++static_cast<Client*>(cookie)->calls; }
    // Removes itself and the handler whose turn is next, then registers a new one, all while the
    // event is being raised. Stay adds 1 and Go adds 10, so the total tells who was called.
    static void XN_CALLBACK_TYPE Go(xn::ProductionNode&, void* cookie) {
      auto* client = static_cast<Client*>(cookie);
      client->calls += 10;
      client->analyzer.UnregisterFromNewDataAvailable(client->handles[0]);
      client->analyzer.UnregisterFromNewDataAvailable(client->handles[1]);
      client->analyzer.RegisterToNewDataAvailable(Stay, client, client->handles[0]);
    }
  } client;
  Scene scene;
  TestCamera camera(scene.camera);
  ASSERT_EQ(client.analyzer.Create(camera.context), XN_STATUS_OK);
  client.analyzer.RegisterToNewDataAvailable(Client::Go, &client, client.handles[0]);
  client.analyzer.RegisterToNewDataAvailable(Client::Stay, &client, client.handles[1]);
  client.analyzer.RegisterToNewDataAvailable(Client::Stay, &client, client.handles[2]);
  camera.Show(scene.Render(0));
  // Go gives 10 and the last handler 1; neither the removed one nor the new one is called in this
  // round. In the next round the new and the last handler give 1 each, which makes 13.
  EXPECT_EQ(client.calls, 11);
  camera.Show(scene.Render(1));
  EXPECT_EQ(client.calls, 13);
  client.analyzer.UnregisterFromNewDataAvailable(client.handles[0]);
  client.analyzer.UnregisterFromNewDataAvailable(client.handles[2]);
}

TEST(SceneAnalyzerNodeTest, SharesTheViewPointOfItsCamera) {
  TestCamera camera;
  xn::SceneAnalyzer analyzer;
  ASSERT_EQ(analyzer.Create(camera.context), XN_STATUS_OK);
  ASSERT_TRUE(analyzer.IsCapabilitySupported(XN_CAPABILITY_ALTERNATIVE_VIEW_POINT));
  xn::AlternativeViewPointCapability viewPoint = analyzer.GetAlternativeViewPointCap();
  int changes = 0;
  XnCallbackHandle handle = nullptr;
  viewPoint.RegisterToViewPointChange([](xn::ProductionNode&, void* count) { ++*static_cast<int*>(count); }, &changes,
                                      handle);
  EXPECT_TRUE(viewPoint.IsViewPointSupported(camera.depth));
  EXPECT_FALSE(viewPoint.IsViewPointSupported(camera.device));
  EXPECT_NE(viewPoint.SetViewPoint(camera.device), XN_STATUS_OK);
  EXPECT_EQ(viewPoint.SetViewPoint(camera.depth), XN_STATUS_OK);
  EXPECT_TRUE(viewPoint.IsViewPointAs(camera.depth));
  EXPECT_EQ(viewPoint.ResetViewPoint(), XN_STATUS_OK);
  // The two changes are setting the view point to the depth node and resetting it. The refused
  // attempt with the device raises nothing.
  EXPECT_EQ(changes, 2);
  viewPoint.UnregisterFromViewPointChange(handle);
}

}  // namespace
