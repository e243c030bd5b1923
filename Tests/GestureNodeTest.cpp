// What an application gets from the gesture generator: people who make gestures, and some who only move.

#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "TestCamera.h"
#include "TestRegistry.h"

namespace {

using namespace Simulation;
using testing::ElementsAre;
using testing::IsEmpty;

// Somebody who walks in and stands before the camera, which is as high as a raised hand.
Scene SceneWithVisitor() {
  Scene scene;
  scene.camera.height = 1300;
  scene.people = {Person(-1800, 1900)};
  // Every test that uses this scene appends its own movements after this standstill, so the walk
  // in always comes first and Length() at that point marks where they start.
  scene.people[0].Wait(Second).WalkTo(0, 1900).Wait(Second);
  return scene;
}

// An application that wants to know of some gestures.
class Gestures {
public:
  // The node gets the object's address as its cookie for both registrations. The callbacks find
  // their way back through it, so the object must stay where it is, and copying is deleted below.
  explicit Gestures(TestCamera& camera) {
    Check(node.Create(camera.context), "gestures");
    node.RegisterGestureCallbacks(OnRecognized, OnProgress, this, m_hGestures);
    node.RegisterToGestureIntermediateStageCompleted(OnStage, this, m_hStages);
  }
  // The body runs before the members are destroyed, so the node is still there to unregister from,
  // and no callback can reach a half-destroyed object.
  ~Gestures() {
    node.UnregisterGestureCallbacks(m_hGestures);
    node.UnregisterFromGestureIntermediateStageCompleted(m_hStages);
  }
  Gestures(const Gestures&) = delete;
  Gestures& operator=(const Gestures&) = delete;

  xn::GestureGenerator node;
  // Reading a count with [] inserts a zero entry. Checks with IsEmpty() or empty() therefore have
  // to come before the first such read, or they see a map with an entry although nothing was
  // recognised.
  std::map<std::string, int> recognized, progress, stages;  // how often
  XnPoint3D position = {0, 0, 0};                           // of the last recognised gesture
  XnPoint3D endPosition = {0, 0, 0};                        // of the hand that made it
  // The empty lambda lets OnRecognized call this without a test, as an empty std::function would
  // throw. It runs for every recognised gesture, after count and positions have been stored, so a
  // handler already sees them.
  std::function<void()> onRecognized = [] {};

private:
  static Gestures& Self(void* cookie) { return *static_cast<Gestures*>(cookie); }
  static void XN_CALLBACK_TYPE OnRecognized(xn::GestureGenerator&, const XnChar* gesture, const XnPoint3D* position,
                                            const XnPoint3D* endPosition, void* cookie) {
    ++Self(cookie).recognized[gesture];
    Self(cookie).position = *position;
    Self(cookie).endPosition = *endPosition;
    Self(cookie).onRecognized();
  }
  static void XN_CALLBACK_TYPE OnProgress(xn::GestureGenerator&, const XnChar* gesture, const XnPoint3D*, XnFloat share,
                                          void* cookie) {
    // Progress is expected to be told at one point only, half way.
    EXPECT_EQ(share, 0.5f);
    ++Self(cookie).progress[gesture];
  }
  static void XN_CALLBACK_TYPE OnStage(xn::GestureGenerator&, const XnChar* gesture, const XnPoint3D*, void* cookie) {
    ++Self(cookie).stages[gesture];
  }

  XnCallbackHandle m_hGestures = nullptr;
  XnCallbackHandle m_hStages = nullptr;
};

enum class List { Available, Active };

// The capacity goes in as the room in the list and comes back as the number of names written, so
// the end of the returned range is right for both. It must not exceed the 10 buffers, each of
// which holds a name of up to 19 characters and its terminator. The strings are copied out before
// the buffers go.
std::vector<std::string> NamesOf(const xn::GestureGenerator& node, List list, XnUInt16 capacity = 10) {
  std::array<std::array<XnChar, 20>, 10> buffers;
  std::array<XnChar*, 10> names;
  std::ranges::transform(buffers, names.begin(), [](auto& buffer) { return buffer.data(); });
  Check(list == List::Active ? node.GetAllActiveGestures(names.data(), 20, capacity)
                             : node.EnumerateAllGestures(names.data(), 20, capacity),
        "names");
  return {names.begin(), names.begin() + capacity};
}

TEST(GestureNodeTest, ListsItsGestures) {
  TestCamera camera;
  Gestures gestures(camera);
  EXPECT_THAT(NamesOf(gestures.node, List::Available), ElementsAre("Wave", "Click", "RaiseHand", "MovingHand"));
  EXPECT_THAT(NamesOf(gestures.node, List::Available, 1), ElementsAre("Wave"));
  EXPECT_THAT(NamesOf(gestures.node, List::Active), IsEmpty());
  EXPECT_TRUE(gestures.node.IsGestureAvailable("Click"));
  // Names are compared with their case, so "click" is unknown here and is refused by AddGesture
  // below.
  EXPECT_FALSE(gestures.node.IsGestureAvailable("click"));

  EXPECT_NE(gestures.node.AddGesture("click", nullptr), XN_STATUS_OK);
  // The second "RaiseHand" succeeds but changes nothing: the active list keeps one entry per name,
  // in the order in which they were first added.
  for (const char* gesture : {"RaiseHand", "Click", "RaiseHand"})
    EXPECT_EQ(gestures.node.AddGesture(gesture, nullptr), XN_STATUS_OK);
  EXPECT_THAT(NamesOf(gestures.node, List::Active), ElementsAre("RaiseHand", "Click"));
  EXPECT_THAT(NamesOf(gestures.node, List::Active, 1), ElementsAre("RaiseHand"));
  EXPECT_EQ(gestures.node.RemoveGesture("RaiseHand"), XN_STATUS_OK);
  EXPECT_EQ(gestures.node.RemoveGesture("Wave"), XN_STATUS_OK) << "it was not there";
  EXPECT_THAT(NamesOf(gestures.node, List::Active), ElementsAre("Click"));

  // The only active gesture is "Click" by now. It needs 6 characters with its terminator, so 4 are
  // too few, and the call has to fail rather than write past the end or cut the name.
  std::array<XnChar, 4> tooShort;
  XnChar* name = tooShort.data();
  XnUInt16 count = 1;
  EXPECT_NE(gestures.node.GetAllActiveGestures(&name, tooShort.size(), count), XN_STATUS_OK);
}

TEST(GestureNodeTest, IsNotCreatedForACameraThatLacksSomething) {
  // Each round takes one property from a fresh camera before the node is created, so a failure can
  // be put down to that property alone.
  for (const char* property : {"MaxShift", "D2S", "S2D", "ZPPS", "ZPD", "ConstShift"}) {
    TestCamera camera;
    Check(camera.depth.SetStringProperty("RemoveProperty", property), property);
    xn::GestureGenerator node;
    const IgnoreLeaks ignoreLeaks;
    EXPECT_NE(node.Create(camera.context), XN_STATUS_OK) << property;
  }
}

// Both ways of recognising gestures are there for an application to choose from.
class GestureMethodTest : public testing::TestWithParam<bool> {
protected:
  GestureMethodTest() {
    // This runs before the test body creates its camera and node, so the setting is there when
    // they are made. A bool becomes "0" or "1" in std::to_string, which gives UseRobust=0 or
    // UseRobust=1.
    registry.Configure("Velk.ini", "[FocusRecognizer]\nUseRobust=" + std::to_string(GetParam()) + "\n");
  }

  TestRegistry registry;
};

TEST_P(GestureMethodTest, RecognisesClicksAndWaves) {
  Scene scene = SceneWithVisitor();
  Person& person = scene.people[0];
  // Length() counts the frames scripted so far. The marks split the script into the walk [0,
  // start), the three pushes [start, pushed) and the wave after them, and each part is shown and
  // judged on its own.
  const int start = person.Length();
  for (int i = 0; i < 3; ++i)
    person.Push(Right).Wait(Second / 2);
  const int pushed = person.Length();
  person.Take(Pose(), Second).Wave(Right).Wait(Second);

  TestCamera camera(scene.camera);
  Gestures gestures(camera);
  for (const char* gesture : {"Click", "Wave", "RaiseHand", "MovingHand"})
    Check(gestures.node.AddGesture(gesture, nullptr), gesture);
  camera.Play(scene, 0, start);
  // Walking in must not count as any of the four gestures. This has to be asked before the loop
  // below reads the map with [] and thereby fills it.
  EXPECT_THAT(gestures.recognized, IsEmpty());

  // The frames are shown one at a time, so that a click can be compared with the palm of the very
  // frame in which its count rose.
  for (int i = start; i < pushed; ++i) {
    const int clicks = gestures.recognized["Click"];
    // Without this, a position left over from an earlier frame could pass the check below. It
    // holds what the last gesture recognised in this frame told, which need not be the click.
    gestures.position = {0, 0, 0};
    const Frame& frame = scene.Render(i);
    camera.Show(frame);
    if (gestures.recognized["Click"] == clicks) continue;
    const XnPoint3D& palm = frame.people[0].joints[XN_SKEL_RIGHT_HAND];
    // Only the place in the picture plane is compared, to 75 mm. How deep the hand was at the push
    // is left out.
    EXPECT_LT(std::hypot(gestures.position.X - palm.X, gestures.position.Y - palm.Y), 75);
  }
  EXPECT_EQ(gestures.recognized["Click"], 3);
  EXPECT_EQ(gestures.recognized["Wave"], 0);
  EXPECT_GT(gestures.recognized["RaiseHand"], Second) << "in every frame";
  // This gesture tells of its stages, but is never recognised as complete.
  EXPECT_GT(gestures.stages["MovingHand"], 0);
  EXPECT_EQ(gestures.recognized["MovingHand"], 0);

  camera.Play(scene, pushed, person.Length());
  // The count still stands at 3, so neither lowering the arm nor waving was taken for a push.
  EXPECT_EQ(gestures.recognized["Click"], 3);
  EXPECT_GE(gestures.recognized["Wave"], 1);
  EXPECT_GT(gestures.stages["Wave"], 0);
  // Both sides are bools: progress must be told if UseRobust is 1, and must not be told if it is
  // 0.
  EXPECT_EQ(gestures.progress["Wave"] > 0, GetParam()) << "only the robust way tells of turns";
}

TEST_P(GestureMethodTest, IgnoresSmallMovements) {
  Scene scene = SceneWithVisitor();
  // The movements are of the same kind as in the test above, but with small extents given, so they
  // have to stay below what either method takes for a gesture.
  scene.people[0].Push(Left, 120).Wait(Second).Push(Left, 120).Take(Pose(), Second).Wave(Left, 6, 50).Wait(Second);
  TestCamera camera(scene.camera);
  Gestures gestures(camera);
  for (const char* gesture : {"Click", "Wave"})
    Check(gestures.node.AddGesture(gesture, nullptr), gesture);
  camera.Play(scene, 0, scene.people[0].Length());
  EXPECT_THAT(gestures.recognized, IsEmpty());
}

// Each TEST_P runs once in either suite, and the value given here is what GetParam() returns.
INSTANTIATE_TEST_SUITE_P(Direct, GestureMethodTest, testing::Values(false));
INSTANTIATE_TEST_SUITE_P(Robust, GestureMethodTest, testing::Values(true));

TEST(GestureNodeTest, TellsWhereAWaveWasMadeAndWhereTheHandIsNow) {
  Scene scene = SceneWithVisitor();
  scene.people[0].Wave(Right);
  TestCamera camera(scene.camera);
  Gestures gestures(camera);
  Check(gestures.node.AddGesture("Wave", nullptr), "Wave");
  // This frame lies just after the last movement, when the waving hand is back in the middle. The
  // point is copied, so it does not depend on what later calls of Render do to their frame.
  const XnPoint3D middle = scene.Render(scene.people[0].Length()).people[0].joints[XN_SKEL_RIGHT_HAND];
  XnPoint3D palm = {0, 0, 0};
  // The loop ends with the first frame in which the wave is recognised, so palm holds the hand's
  // place at just that moment.
  for (int i = 0; i < scene.people[0].Length() && gestures.recognized.empty(); ++i) {
    const Frame& frame = scene.Render(i);
    camera.Show(frame);
    palm = frame.people[0].joints[XN_SKEL_RIGHT_HAND];
  }
  ASSERT_EQ(gestures.recognized["Wave"], 1);
  // The two points differ: endPosition goes with the hand as it is now, while position is the
  // middle about which it waved. Both are compared in X, the direction of the wave.
  EXPECT_NEAR(gestures.endPosition.X, palm.X, 30);
  EXPECT_NEAR(gestures.position.X, middle.X, 30);
}

TEST(GestureNodeTest, RecognisesGesturesWhenTheApplicationMissesFrames) {
  Scene scene = SceneWithVisitor();
  Person& person = scene.people[0];
  person.Push(Right).Wait(Second / 2).Take(Pose(), Second).Wave(Right).Wait(Second);
  for (const int interval : {2, 3, 5}) {
    TestCamera camera(scene.camera);
    Gestures gestures(camera);
    for (const char* gesture : {"Click", "Wave", "RaiseHand"})
      Check(gestures.node.AddGesture(gesture, nullptr), gesture);
    // With an interval of 3 the node sees frames 1, 4, 7 and so on. Camera and node are new for
    // each interval, so the counts start from zero.
    for (int i = 1; i < person.Length(); i += interval)
      camera.Show(scene.Render(i));
    EXPECT_GT(gestures.recognized["RaiseHand"], 0) << interval;
    if (interval == 5) continue;  // too few to see how a hand moves
    EXPECT_EQ(gestures.recognized["Click"], 1) << interval;
    EXPECT_GE(gestures.recognized["Wave"], 1) << interval;
  }
}

TEST(GestureNodeTest, FindsWhatThePersonOfTheBuiltInSceneDoes) {
  Scene scene = BuiltInScene();
  TestCamera camera(scene.camera);
  Gestures gestures(camera);
  for (const char* gesture : {"Click", "Wave"})
    Check(gestures.node.AddGesture(gesture, nullptr), gesture);
  camera.Play(scene, 0, scene.people[0].Length());
  EXPECT_GE(gestures.recognized["Wave"], 1);
  EXPECT_EQ(gestures.recognized["Click"], 2);
}

// The hand that pushes is at (270, 200), from 1200 to 1550 mm away.
TEST(GestureNodeTest, OnlyReportsGesturesInTheirArea) {
  struct Case {
    const char* where;
    XnBoundingBox3D area;
    bool isReported;
  };
  // The first corner has the lowest values and the second the highest. "On the other side" ends at
  // X = 0, short of the hand's 270, and "behind the hand" begins at Z = 2000, beyond the 1550
  // where the push ends.
  const Case cases[] = {
      {"around the hand", {{0, 0, 1000}, {500, 500, 2000}}, true},
      {"all that is near", {{-1000, -1000, 0}, {1000, 1000, 1800}}, true},
      {"near and to the right", {{100, 0, 0}, {1000, 1000, 1800}}, true},
      {"without end", {{-INFINITY, -INFINITY, -INFINITY}, {INFINITY, INFINITY, INFINITY}}, true},
      {"on the other side", {{-500, 0, 1000}, {0, 500, 2000}}, false},
      {"behind the hand", {{-500, 0, 2000}, {500, 500, 100000}}, false},
  };
  Scene scene = SceneWithVisitor();
  scene.people[0].Push(Right).Wait(Second / 2);
  for (const Case& c : cases) {
    TestCamera camera(scene.camera);
    Gestures gestures(camera);
    // AddGesture takes a pointer to an area that is not const, so it gets a copy of the case's
    // own.
    XnBoundingBox3D area = c.area;
    Check(gestures.node.AddGesture("Click", &area), "Click");
    camera.Play(scene, 0, scene.people[0].Length());
    // The bool stands for the count: exactly 1 click inside the area and 0 outside, so a push
    // reported twice fails too.
    EXPECT_EQ(gestures.recognized["Click"], c.isReported) << c.where;
  }
}

TEST(GestureNodeTest, MayBeStoppedAndChangedByItsCallbacks) {
  Scene scene = SceneWithVisitor();
  scene.people[0].Push(Right).Wait(Second / 2).Push(Right).Wait(Second / 2);
  TestCamera camera(scene.camera);
  Gestures gestures(camera);
  Check(gestures.node.AddGesture("RaiseHand", nullptr), "RaiseHand");
  // All of this happens while the node is still telling of a gesture. Neither the stop nor the
  // change to its list of gestures may upset the update that is under way.
  gestures.onRecognized = [&] {
    gestures.node.StopGenerating();
    gestures.node.RemoveGesture("RaiseHand");
    gestures.node.AddGesture("Click", nullptr);
  };
  int frame = 0;
  // When the loop ends, frame is the first one not shown yet, and the rest is played from there.
  while (gestures.recognized.empty() && frame < scene.people[0].Length())
    camera.Show(scene.Render(frame++));
  EXPECT_EQ(gestures.recognized["RaiseHand"], 1);
  EXPECT_FALSE(gestures.node.IsGenerating());

  // The handler would otherwise run again at the first click and stop the node a second time.
  gestures.onRecognized = [] {};
  camera.Play(scene, frame, scene.people[0].Length());
  EXPECT_EQ(gestures.recognized["RaiseHand"], 1);
  // The hand was first seen raised during a push, since walking in raises none. That push must
  // still count as a click, although "Click" was added only in the middle of it.
  EXPECT_EQ(gestures.recognized["Click"], 2);
}

TEST(GestureNodeTest, ForgetsWhatHandsDidBeforeAPause) {
  Scene scene = SceneWithVisitor();
  Person& person = scene.people[0];
  person.Push(Right);
  const int pause = person.Length();
  person.Take(Pose(), Second);
  const int end = person.Length();
  person.Wait(Second);
  TestCamera camera(scene.camera);
  Gestures gestures(camera);
  // An active gesture keeps the node watching the hands during the push, so that there is
  // something to forget.
  Check(gestures.node.AddGesture("Wave", nullptr), "Wave");
  for (int i = 0; i < person.Length(); ++i) {
    // From here until end no gesture is active. When "Click" is added, the hand has long been at
    // rest, and a click now could only come from the push before the pause.
    if (i == pause) gestures.node.RemoveGesture("Wave");
    if (i == end) gestures.node.AddGesture("Click", nullptr);
    camera.Show(scene.Render(i));
  }
  EXPECT_THAT(gestures.recognized, IsEmpty());
}

TEST(GestureNodeTest, StartsOverWithItsRecording) {
  Scene scene = SceneWithVisitor();
  scene.people[0].Push(Right).Wait(Second / 2);
  TestCamera camera(scene.camera);
  Gestures gestures(camera);
  Check(gestures.node.AddGesture("Click", nullptr), "Click");
  for (int round = 1; round <= 2; ++round) {
    // The second round goes back to frame 0 with the same camera and node. Nothing left from the
    // first round may hide the click or add another.
    camera.Play(scene, 0, scene.people[0].Length());
    EXPECT_EQ(gestures.recognized["Click"], round);
  }
}

}  // namespace
