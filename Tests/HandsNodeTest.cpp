/*
 * Follows the hands of simulated people and compares what the hands node tells with where the
 * palms really are. A test builds a Scene, shows its frames through a TestCamera and starts a hand
 * at a joint taken from the last frame shown, since the node looks for the hand in what it has
 * already seen. TestHandsClient collects the events as text, together with the latest position and
 * edge, and tests clear the list to judge one step at a time. The remaining tests deal with
 * creating the node, its properties and impossible input.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>
#include <utility>

#include "TestHandsClient.h"
#include "TestUserClient.h"

namespace {

using namespace Simulation;
using testing::ElementsAre;
using testing::IsEmpty;

float Distance(const XnPoint3D& a, const XnPoint3D& b) {
  return std::hypot(a.X - b.X, a.Y - b.Y, a.Z - b.Z);
}

TEST(HandsNodeTest, FollowsARaisedHandUntilItIsGone) {
  Scene scene;
  Person person(0, 2700);
  person.Take(Psi(), 30).Wave(Right);
  scene.people.push_back(person);
  TestCamera camera;
  TestHandsClient hands(camera);
  // Play shows frames 0 to 24, so the hand is started at its place in frame 24, while the arm is
  // still on its way to the pose that takes 30 frames.
  int frame = 25;
  camera.Play(scene, 0, frame);
  EXPECT_THAT(hands.events, IsEmpty());

  ASSERT_EQ(hands.node.StartTracking(RightPalm(scene.Render(frame - 1))), XN_STATUS_OK);
  EXPECT_THAT(hands.events, ElementsAre("created 1")) << "before the call returns";
  for (; frame < person.Length(); ++frame) {
    // With the list emptied for each frame, exactly one update per frame is asked for, and no end
    // or second creation can slip by.
    hands.events.clear();
    const Frame& view = scene.Render(frame);
    camera.Show(view);
    ASSERT_THAT(hands.events, ElementsAre("updated 1")) << frame;
    EXPECT_LT(Distance(hands.position, RightPalm(view)), 110) << frame;
  }

  scene.people.clear();
  hands.events.clear();
  // The check comes before the frame. In round 31 nothing may have been told after 30 frames
  // without the hand, and the 31st must then bring its end.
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
  TestHandsClient hands(camera);
  xn::GestureGenerator gestures;
  // This node is not created here: the user node has brought it into the context, so that one must
  // be created first.
  Check(camera.context.FindExistingNode(XN_NODE_TYPE_GESTURE, gestures), "gestures");
  Check(gestures.AddGesture("RaiseHand", nullptr), "RaiseHand");
  int starts = 0;
  auto start = [&](const XnPoint3D& hand) {
    ++starts;
    hands.node.StartTracking(hand);
  };
  XnCallbackHandle handle = nullptr;
  // A lambda without captures can serve as a plain callback, so start comes in through the cookie.
  // It is passed by address and has to outlive the registration, which ends right after the
  // playing.
  gestures.RegisterGestureCallbacks([](xn::GestureGenerator&, const XnChar*, const XnPoint3D*, const XnPoint3D* hand,
                                       void* cookie) { (*static_cast<decltype(start)*>(cookie))(*hand); },
                                    nullptr, &start, handle);
  camera.Play(scene, 0, scene.people[0].Length());
  gestures.UnregisterGestureCallbacks(handle);
  // This makes sure that the hand was started again and again, or the single creation below would
  // prove little.
  EXPECT_GT(starts, 2 * Second);
  std::erase_if(hands.events, [](const std::string& event) { return event.starts_with("updated"); });
  EXPECT_THAT(hands.events, ElementsAre("created 1"));
}

TEST(HandsNodeTest, KeepsHandsApartThatPass) {
  // About 300 mm beside each other, one goes up and the other down.
  const auto reach = [](float left, float right) {
    // The arguments are the heights of the two hands; their sideways and forward reach stays the
    // same, so they pass each other closely.
    return Pose{{ReachFor({-25, left, 380}, 1750), ReachFor({-25, right, 380}, 1750)}};
  };
  Scene scene;
  Person person(0, 2700);
  person.Take(reach(150, -150), 30).Take(reach(-150, 150), 30).Take(reach(150, -150), 30);
  scene.people.push_back(person);
  TestCamera camera;
  TestHandsClient hands(camera);
  int frame = 30;
  camera.Play(scene, 0, frame);
  // The joints are copied, because Render is called again while the test goes on.
  const std::array<XnPoint3D, 25> joints = scene.Render(frame - 1).people[0].joints;
  hands.node.StartTracking(joints[XN_SKEL_LEFT_HAND]);
  hands.node.StartTracking(joints[XN_SKEL_RIGHT_HAND]);
  for (; frame < person.Length(); ++frame) {
    hands.events.clear();
    const Frame& view = scene.Render(frame);
    camera.Show(view);
    ASSERT_THAT(hands.events, ElementsAre("updated 1", "updated 2")) << frame;
    // Updates come in the order of the ids, so position is that of hand 2 at the end of a frame.
    // This is the right hand, as it was started second.
    EXPECT_LT(Distance(hands.position, RightPalm(view)), 110) << frame;
  }
}

TEST(HandsNodeTest, EndsAllHandsWhenTheRecordingStartsOver) {
  Scene scene = SceneWithRaisedHands();
  TestCamera camera;
  TestHandsClient hands(camera);
  camera.Play(scene, 0, 40);
  const std::array<XnPoint3D, 25>& joints = scene.Render(39).people[0].joints;
  hands.node.StartTracking(joints[XN_SKEL_RIGHT_HAND]);
  hands.node.StartTracking(joints[XN_SKEL_LEFT_HAND]);
  EXPECT_THAT(hands.events, ElementsAre("created 1", "created 2"));
  hands.events.clear();
  // Going from frame 39 back to frame 5 means that the recording has started over. Both hands end
  // at once, without an update and without the wait for a lost hand.
  camera.Show(scene.Render(5));
  EXPECT_THAT(hands.events, ElementsAre("destroyed 1", "destroyed 2"));
}

TEST(HandsNodeTest, WorksOnTheFirstFrameOfARecording) {
  Scene scene;
  TestCamera camera;
  TestHandsClient hands(camera);
  Check(camera.context.StartGeneratingAll(), "start");
  EXPECT_FALSE(hands.node.IsNewDataAvailable());
  // The frame is copied so that its time can be set to 0, which must count as a real frame and not
  // as none.
  Frame frame = scene.Render(0);
  frame.timestamp = 0;
  camera.Feed(frame);
  // Only the camera is updated here. The hands node therefore has new data until it is updated
  // itself.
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
    TestHandsClient hands(camera);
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
    TestHandsClient hands(camera);
    ASSERT_EQ(hands.node.SetSmoothing(smoothing), XN_STATUS_OK);
    camera.Play(scene, 28, 30);
    hands.node.StartTracking(RightPalm(scene.Render(29)));
    camera.Show(scene.Render(30));
    // The way is measured from the place told for frame 30, over the 19 frames from 31 to 49.
    const XnPoint3D start = hands.position;
    float farthest = 0;
    for (int frame = 31; frame < 50; ++frame) {
      camera.Show(scene.Render(frame));
      farthest = std::max(farthest, Distance(hands.position, start));
    }
    // One line asks for both: without smoothing the hand must get more than 20 mm away, and with
    // full smoothing it must not.
    EXPECT_EQ(farthest > 20, smoothing == 0) << farthest << " mm with " << smoothing;
  }
}

TEST(HandsNodeTest, StopsWithGeneration) {
  Scene scene = SceneWithRaisedHands();
  TestCamera camera;
  TestHandsClient hands(camera);
  camera.Play(scene, 0, 30);
  hands.node.StartTracking(RightPalm(scene.Render(29)));
  hands.events.clear();
  // The end of the hand is told within this call, with no further frame.
  EXPECT_EQ(hands.node.StopGenerating(), XN_STATUS_OK);
  EXPECT_THAT(hands.events, ElementsAre("destroyed 1"));
}

TEST(HandsNodeTest, DescribesItself) {
  TestCamera camera;
  TestHandsClient hands(camera);
  const XnProductionNodeDescription& description = hands.node.GetInfo().GetDescription();
  EXPECT_STREQ(description.strVendor, "Orvane");
  EXPECT_STREQ(description.strName, "UlvHandTracker");
  EXPECT_EQ(description.Version.nMinor, 4);
  EXPECT_TRUE(hands.node.IsCapabilitySupported("Hands::HandTouchingFOVEdge"));
  // One letter more makes it another name, so names must match as a whole.
  EXPECT_FALSE(hands.node.IsCapabilitySupported("Hands::HandTouchingFOVEdges"));
  XnUInt64 value = 0;
  EXPECT_EQ(hands.node.GetIntProperty("ZorHandTrackerManager", value), XN_STATUS_OK);
  EXPECT_NE(value, 0u);
  // The camera has this property, but the hands node does not pass the question on to it.
  EXPECT_EQ(hands.node.GetIntProperty("ConstShift", value), XN_STATUS_ERROR);
  EXPECT_EQ(hands.node.GetIntProperty(nullptr, value), XN_STATUS_NULL_INPUT_PTR);
}

TEST(HandsNodeTest, NeedsACameraThatKnowsItsGeometry) {
  // Each property is paired with the text that must appear in the error output when it is missing,
  // so the message names the right cause.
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
  TestHandsClient hands(camera);
  const float nan = std::numeric_limits<float>::quiet_NaN();
  // One of these is tried after each of the five frames. NaN makes every ordered comparison false,
  // and 1e30 is far beyond what fits an integer pixel or depth. The call still reports success.
  const XnPoint3D positions[] = {{0, 0, 0}, {0, 0, -500}, {nan, nan, nan}, {0, 0, 1e30f}, {1e30f, 0, 1000}};
  EXPECT_EQ(hands.node.StartTracking({0, 0, 1000}), XN_STATUS_OK) << "before the first frame";
  for (int frame = 0; frame < 5; ++frame) {
    camera.Show(scene.Render(frame));
    EXPECT_EQ(hands.node.StartTracking(positions[frame]), XN_STATUS_OK);
  }
  // No hand has this id, and stopping it is no error.
  EXPECT_EQ(hands.node.StopTracking(77), XN_STATUS_OK);
}

}  // namespace
