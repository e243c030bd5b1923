#include <gmock/gmock.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <functional>
#include <future>
#include <limits>
#include <stdexcept>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "TestCamera.h"
#include "TestUserClient.h"

namespace {

using namespace Simulation;
using testing::ElementsAre;
using testing::IsEmpty;

// An application that follows hands, and what it is told.
class Hands {
public:
  explicit Hands(TestCamera& camera) : Hands(NewNode(camera)) {}
  explicit Hands(const xn::HandsGenerator& hands) : node(hands) {
    node.RegisterHandCallbacks(OnCreated, OnUpdated, OnDestroyed, this, m_hHands);
    node.GetHandTouchingFOVEdgeCap().RegisterToHandTouchingFOVEdge(OnEdge, this, m_hEdge);
  }
  ~Hands() {
    node.UnregisterHandCallbacks(m_hHands);
    node.GetHandTouchingFOVEdgeCap().UnregisterFromHandTouchingFOVEdge(m_hEdge);
  }
  Hands(const Hands&) = delete;
  Hands& operator=(const Hands&) = delete;

  xn::HandsGenerator node;
  std::vector<std::string> events;  // since somebody last emptied them
  XnPoint3D position = {0, 0, 0};
  XnDirection edge = XN_DIRECTION_ILLEGAL;
  std::function<void()> onNextEvent;  // what the application does in it

private:
  static xn::HandsGenerator NewNode(TestCamera& camera) {
    xn::HandsGenerator hands;
    Check(hands.Create(camera.context), "hands");
    return hands;
  }

  void Note(const char* event, XnUserID id) {
    events.push_back(event + std::to_string(id));
    Act();
  }
  void Act() {
    if (onNextEvent) std::exchange(onNextEvent, nullptr)();
  }

  static Hands& Self(void* cookie) { return *static_cast<Hands*>(cookie); }
  static void XN_CALLBACK_TYPE OnCreated(xn::HandsGenerator&, XnUserID id, const XnPoint3D*, XnFloat, void* cookie) {
    Self(cookie).Note("created ", id);
  }
  static void XN_CALLBACK_TYPE OnUpdated(xn::HandsGenerator&, XnUserID id, const XnPoint3D* position, XnFloat,
                                         void* cookie) {
    Self(cookie).Note("updated ", id);
    Self(cookie).position = *position;
  }
  static void XN_CALLBACK_TYPE OnDestroyed(xn::HandsGenerator&, XnUserID id, XnFloat, void* cookie) {
    Self(cookie).Note("destroyed ", id);
  }
  static void XN_CALLBACK_TYPE OnEdge(xn::HandTouchingFOVEdgeCapability&, XnUserID, const XnPoint3D*, XnFloat,
                                      XnDirection direction, void* cookie) {
    Self(cookie).edge = direction;
    Self(cookie).Act();
  }

  XnCallbackHandle m_hHands = nullptr;
  XnCallbackHandle m_hEdge = nullptr;
};

float Distance(const XnPoint3D& a, const XnPoint3D& b) {
  return std::hypot(a.X - b.X, a.Y - b.Y, a.Z - b.Z);
}

Scene SceneWithRaisedHands() {
  Scene scene;
  scene.people = {Person(0, 2700).Take(Psi(), 100)};
  return scene;
}

XnPoint3D RightPalm(const Frame& frame) {
  return frame.people[0].joints[XN_SKEL_RIGHT_HAND];
}

TEST(HandsNodeTest, FollowsARaisedHandUntilItIsGone) {
  Scene scene;
  Person person(0, 2700);
  person.Take(Psi(), 30).Wave(Right);
  scene.people.push_back(person);
  TestCamera camera;
  Hands hands(camera);
  int frame = 25;
  camera.Play(scene, 0, frame);
  EXPECT_THAT(hands.events, IsEmpty());

  ASSERT_EQ(hands.node.StartTracking(RightPalm(scene.Render(frame - 1))), XN_STATUS_OK);
  EXPECT_THAT(hands.events, ElementsAre("created 1")) << "before the call returns";
  for (; frame < person.Length(); ++frame) {
    hands.events.clear();
    const Frame& view = scene.Render(frame);
    camera.Show(view);
    ASSERT_THAT(hands.events, ElementsAre("updated 1")) << frame;
    EXPECT_LT(Distance(hands.position, RightPalm(view)), 110) << frame;
  }

  scene.people.clear();
  hands.events.clear();
  for (int i = 1; i <= 31; ++i) {
    EXPECT_THAT(hands.events, IsEmpty()) << i;
    camera.Show(scene.Render(frame++));
  }
  EXPECT_THAT(hands.events, ElementsAre("destroyed 1"));
}

// An application starts a hand at every gesture. A user node needs the gestures, which then come before the hands have
// seen the frame.
TEST(HandsNodeTest, FollowsAFastHandThatIsStartedAgainBesideAUserNode) {
  Scene scene;
  scene.camera = {.height = 1300, .columns = 320, .rows = 240};
  scene.people = {Person(-1800, 1900).Wait(Second).WalkTo(0, 1900).Wave(Left, 4, 400)};
  TestCamera camera(scene.camera);
  xn::UserGenerator users;
  Check(CreateUserNode(users, camera.context), "users");
  Hands hands(camera);
  xn::GestureGenerator gestures;
  Check(camera.context.FindExistingNode(XN_NODE_TYPE_GESTURE, gestures), "gestures");
  Check(gestures.AddGesture("RaiseHand", nullptr), "RaiseHand");
  int starts = 0;
  auto start = [&](const XnPoint3D& hand) {
    ++starts;
    hands.node.StartTracking(hand);
  };
  XnCallbackHandle handle = nullptr;
  gestures.RegisterGestureCallbacks([](xn::GestureGenerator&, const XnChar*, const XnPoint3D*, const XnPoint3D* hand,
                                       void* cookie) { (*static_cast<decltype(start)*>(cookie))(*hand); },
                                    nullptr, &start, handle);
  camera.Play(scene, 0, scene.people[0].Length());
  gestures.UnregisterGestureCallbacks(handle);
  EXPECT_GT(starts, 2 * Second);
  std::erase_if(hands.events, [](const std::string& event) { return event.starts_with("updated"); });
  EXPECT_THAT(hands.events, ElementsAre("created 1"));
}

TEST(HandsNodeTest, KeepsHandsApartThatPass) {
  // About 300 mm beside each other, one goes up and the other down.
  const auto reach = [](float left, float right) {
    return Pose{{ReachFor({-25, left, 380}, 1750), ReachFor({-25, right, 380}, 1750)}};
  };
  Scene scene;
  Person person(0, 2700);
  person.Take(reach(150, -150), 30).Take(reach(-150, 150), 30).Take(reach(150, -150), 30);
  scene.people.push_back(person);
  TestCamera camera;
  Hands hands(camera);
  int frame = 30;
  camera.Play(scene, 0, frame);
  const std::array<XnPoint3D, 25> joints = scene.Render(frame - 1).people[0].joints;
  hands.node.StartTracking(joints[XN_SKEL_LEFT_HAND]);
  hands.node.StartTracking(joints[XN_SKEL_RIGHT_HAND]);
  for (; frame < person.Length(); ++frame) {
    hands.events.clear();
    const Frame& view = scene.Render(frame);
    camera.Show(view);
    ASSERT_THAT(hands.events, ElementsAre("updated 1", "updated 2")) << frame;
    EXPECT_LT(Distance(hands.position, RightPalm(view)), 110) << frame;
  }
}

TEST(HandsNodeTest, EndsAllHandsWhenTheRecordingStartsOver) {
  Scene scene = SceneWithRaisedHands();
  TestCamera camera;
  Hands hands(camera);
  camera.Play(scene, 0, 40);
  const std::array<XnPoint3D, 25>& joints = scene.Render(39).people[0].joints;
  hands.node.StartTracking(joints[XN_SKEL_RIGHT_HAND]);
  hands.node.StartTracking(joints[XN_SKEL_LEFT_HAND]);
  EXPECT_THAT(hands.events, ElementsAre("created 1", "created 2"));
  hands.events.clear();
  camera.Show(scene.Render(5));
  EXPECT_THAT(hands.events, ElementsAre("destroyed 1", "destroyed 2"));
}

TEST(HandsNodeTest, WorksOnTheFirstFrameOfARecording) {
  Scene scene;
  TestCamera camera;
  Hands hands(camera);
  Check(camera.context.StartGeneratingAll(), "start");
  EXPECT_FALSE(hands.node.IsNewDataAvailable());
  Frame frame = scene.Render(0);
  frame.timestamp = 0;
  camera.Feed(frame);
  Check(camera.depth.WaitAndUpdateData(), "depth");
  EXPECT_TRUE(hands.node.IsNewDataAvailable());
  Check(hands.node.WaitAndUpdateData(), "hands");
  EXPECT_FALSE(hands.node.IsNewDataAvailable());
}

TEST(HandsNodeTest, TellsWhereAHandLeavesThePicture) {
  const struct {
    Camera view;
    float x;  // of the person
    XnSkeletonJoint hand;
    XnDirection edge;
  } cases[] = {
      {{.height = 1300}, 0, XN_SKEL_RIGHT_HAND, XN_DIRECTION_ILLEGAL},
      {{.height = 1300}, 960, XN_SKEL_RIGHT_HAND, XN_DIRECTION_RIGHT},
      {{.height = 1300}, -960, XN_SKEL_LEFT_HAND, XN_DIRECTION_LEFT},
      {{.height = 700}, 0, XN_SKEL_RIGHT_HAND, XN_DIRECTION_UP},
      {{.height = 2850}, 0, XN_SKEL_RIGHT_HAND, XN_DIRECTION_DOWN},
  };
  for (const auto& c : cases) {
    Scene scene;
    scene.camera = c.view;
    scene.people = {Person(c.x, 2700).Take(Psi(), 100)};
    TestCamera camera;
    Hands hands(camera);
    camera.Play(scene, 28, 30);
    hands.node.StartTracking(scene.Render(29).people[0].joints[c.hand]);
    camera.Show(scene.Render(30));
    EXPECT_THAT(hands.events, ElementsAre("created 1", "updated 1")) << c.edge;
    EXPECT_EQ(hands.edge, c.edge);
  }
}

TEST(HandsNodeTest, SmoothingKeepsAHandStillThatMovesALittle) {
  Scene scene;
  scene.people = {Person(0, 2700).Wave(Right, 2, 100)};
  for (const float smoothing : {0.0f, 1.0f}) {
    TestCamera camera;
    Hands hands(camera);
    ASSERT_EQ(hands.node.SetSmoothing(smoothing), XN_STATUS_OK);
    camera.Play(scene, 28, 30);
    hands.node.StartTracking(RightPalm(scene.Render(29)));
    camera.Show(scene.Render(30));
    const XnPoint3D start = hands.position;
    float farthest = 0;
    for (int frame = 31; frame < 50; ++frame) {
      camera.Show(scene.Render(frame));
      farthest = std::max(farthest, Distance(hands.position, start));
    }
    EXPECT_EQ(farthest > 20, smoothing == 0) << farthest << " mm with " << smoothing;
  }
}

// An application updates inside a callback when that runs its event loop.
TEST(HandsNodeTest, RefusesAnUpdateFromInsideItsOwn) {
  Scene scene = SceneWithRaisedHands();
  TestCamera camera;
  Hands hands(camera);
  camera.Play(scene, 28, 30);
  hands.node.StartTracking(RightPalm(scene.Render(29)));
  hands.onNextEvent = [&] {
    camera.Feed(scene.Render(31));
    EXPECT_NE(camera.context.WaitAndUpdateAll(), XN_STATUS_OK);
  };
  camera.Show(scene.Render(30));
  EXPECT_THAT(hands.events, ElementsAre("created 1", "updated 1"));
  camera.Show(scene.Render(32));
  EXPECT_THAT(hands.events, ElementsAre("created 1", "updated 1", "updated 1"));
}

// They share their module's detectors.
TEST(HandsNodeTest, TakesTurnsWithANodeOnAnotherThread) {
  Scene scene = SceneWithRaisedHands(), otherScene;
  TestCamera camera, otherCamera;
  Hands hands(camera), otherHands(otherCamera);
  camera.Play(scene, 28, 30);
  hands.node.StartTracking(RightPalm(scene.Render(29)));
  const Frame& otherFrame = otherScene.Render(0);
  std::future<void> otherUpdate;
  hands.onNextEvent = [&] {
    otherUpdate = std::async(std::launch::async, [&] { otherCamera.Show(otherFrame); });
    EXPECT_EQ(otherUpdate.wait_for(std::chrono::milliseconds(200)), std::future_status::timeout);
  };
  camera.Show(scene.Render(30));
  ASSERT_TRUE(otherUpdate.valid());
  EXPECT_NO_THROW(otherUpdate.get());
}

// An application that heard of a hand's place after its end would show a cursor for good.
TEST(HandsNodeTest, AHandsEndIsToldLastAlsoWhenAnotherThreadStopsIt) {
  Scene scene = SceneWithRaisedHands();
  for (const std::string lastEvent : {"created 1", "updated 1"}) {
    TestCamera camera;
    Hands hands(camera);
    camera.Play(scene, 28, 30);
    const auto stopMeanwhile = [&] {
      std::async(std::launch::async, [&] { hands.node.StopTracking(1); }).wait();
      EXPECT_EQ(hands.events.back(), lastEvent);
    };
    if (lastEvent == "created 1") hands.onNextEvent = stopMeanwhile;
    hands.node.StartTracking(RightPalm(scene.Render(29)));
    if (lastEvent == "updated 1") hands.onNextEvent = stopMeanwhile;
    camera.Show(scene.Render(30));
    EXPECT_THAT(std::vector(hands.events.end() - 2, hands.events.end()), ElementsAre(lastEvent, "destroyed 1"));
  }
}

TEST(HandsNodeTest, WhenAHandlerEndsAHandTheNextOneHearsOnlyOfItsEnd) {
  Scene scene;
  scene.camera.height = 1300;
  scene.people = {Person(960, 2700).Take(Psi(), 100)};  // one hand is at the edge of the picture
  const std::vector<std::string> heardByNext[] = {
      {"destroyed 1"}, {"created 1", "destroyed 1"}, {"created 1", "updated 1", "destroyed 1"}};
  for (const std::vector<std::string>& heard : heardByNext) {
    TestCamera camera;
    Hands hands(camera), next(hands.node);
    camera.Play(scene, 28, 30);
    const auto end = [&] { hands.node.StopTracking(1); };
    if (heard.size() == 1) hands.onNextEvent = end;
    hands.node.StartTracking(RightPalm(scene.Render(29)));
    if (heard.size() == 2) hands.onNextEvent = end;
    if (heard.size() == 3) hands.onNextEvent = [&] { hands.onNextEvent = end; };  // when it touches the edge
    camera.Show(scene.Render(30));
    EXPECT_EQ(next.events, heard);
    EXPECT_EQ(next.edge, XN_DIRECTION_ILLEGAL);
  }
}

TEST(HandsNodeTest, AHandIsFollowedToItsEndThoughHandlersThrow) {
  Scene scene = SceneWithRaisedHands();
  TestCamera camera;
  Hands hands(camera);
  camera.Play(scene, 28, 30);
  hands.onNextEvent = [] { throw std::runtime_error("There is no cursor"); };
  EXPECT_EQ(hands.node.StartTracking(RightPalm(scene.Render(29))), XN_STATUS_ERROR);
  hands.onNextEvent = [&] {
    std::async(std::launch::async, [&] { hands.node.StopTracking(1); }).wait();
    throw "There is no cursor";  // no std::exception: it comes out of the update
  };
  EXPECT_THROW(camera.Show(scene.Render(30)), const char*);
  EXPECT_THAT(hands.events, ElementsAre("created 1", "updated 1", "destroyed 1"));
  EXPECT_NO_THROW(camera.Show(scene.Render(31)));
}

TEST(HandsNodeTest, StopsWithGeneration) {
  Scene scene = SceneWithRaisedHands();
  TestCamera camera;
  Hands hands(camera);
  camera.Play(scene, 0, 30);
  hands.node.StartTracking(RightPalm(scene.Render(29)));
  hands.events.clear();
  EXPECT_EQ(hands.node.StopGenerating(), XN_STATUS_OK);
  EXPECT_THAT(hands.events, ElementsAre("destroyed 1"));
}

TEST(HandsNodeTest, DescribesItself) {
  TestCamera camera;
  Hands hands(camera);
  const XnProductionNodeDescription& description = hands.node.GetInfo().GetDescription();
  EXPECT_STREQ(description.strVendor, "Orvane");
  EXPECT_STREQ(description.strName, "UlvHandTracker");
  EXPECT_EQ(description.Version.nMinor, 4);
  EXPECT_TRUE(hands.node.IsCapabilitySupported("Hands::HandTouchingFOVEdge"));
  EXPECT_FALSE(hands.node.IsCapabilitySupported("Hands::HandTouchingFOVEdges"));
  XnUInt64 value = 0;
  EXPECT_EQ(hands.node.GetIntProperty("ZorHandTrackerManager", value), XN_STATUS_OK);
  EXPECT_NE(value, 0u);
  EXPECT_EQ(hands.node.GetIntProperty("ConstShift", value), XN_STATUS_ERROR);
  EXPECT_EQ(hands.node.GetIntProperty(nullptr, value), XN_STATUS_NULL_INPUT_PTR);
}

TEST(HandsNodeTest, NeedsACameraThatKnowsItsGeometry) {
  const std::pair<const char*, const char*> cases[] = {{"MaxShift", "maxShift"},       {"D2S", "depth2Depth"},
                                                       {"S2D", "shift2Depth"},         {"ZPPS", "PLANE_PIXEL_SIZE"},
                                                       {"ZPD", "ZERO_PLANE_DISTANCE"}, {"ConstShift", "ConstShift"}};
  for (const auto& [property, message] : cases) {
    TestCamera camera;
    Check(camera.depth.SetStringProperty("RemoveProperty", property), property);
    xn::HandsGenerator hands;
    const IgnoreLeaks ignoreLeaks;
    testing::internal::CaptureStderr();
    EXPECT_NE(hands.Create(camera.context), XN_STATUS_OK) << property;
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr(message)) << property;
  }
}

TEST(HandsNodeTest, ForgivesImpossiblePositions) {
  Scene scene;
  TestCamera camera;
  Hands hands(camera);
  const float nan = std::numeric_limits<float>::quiet_NaN();
  const XnPoint3D positions[] = {{0, 0, 0}, {0, 0, -500}, {nan, nan, nan}, {0, 0, 1e30f}, {1e30f, 0, 1000}};
  EXPECT_EQ(hands.node.StartTracking({0, 0, 1000}), XN_STATUS_OK) << "before the first frame";
  for (int frame = 0; frame < 5; ++frame) {
    camera.Show(scene.Render(frame));
    EXPECT_EQ(hands.node.StartTracking(positions[frame]), XN_STATUS_OK);
  }
  EXPECT_EQ(hands.node.StopTracking(77), XN_STATUS_OK);
}

// The camera raises the event of new data on any thread, and nobody can unregister from it meanwhile.
TEST(HandsNodeTest, MayGoWhileAHandlerOfNewDataAsksAnotherNode) {
  TestCamera camera;
  xn::GestureGenerator gestures;
  Check(gestures.Create(camera.context), "gestures");
  xn::HandsGenerator hands;
  Check(hands.Create(camera.context), "hands");
  std::future<void> end, request;
  std::function<void()> onNewData = [&] {
    end = std::async(std::launch::async, [&] { hands.Release(); });
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    request = std::async(std::launch::async, [&] { gestures.AddGesture("Wave", nullptr); });
    EXPECT_EQ(request.wait_for(std::chrono::seconds(5)), std::future_status::ready);
  };
  XnCallbackHandle handle = nullptr;
  camera.depth.RegisterToNewDataAvailable(
      [](xn::ProductionNode&, void* cookie) { (*static_cast<std::function<void()>*>(cookie))(); }, &onNewData, handle);
  camera.Feed(Scene().Render(0));
  end.wait();
  camera.depth.UnregisterFromNewDataAvailable(handle);
}

}  // namespace
