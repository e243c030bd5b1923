// What handlers may do while they are told of hands, and in which order they hear of them.

#include <gmock/gmock.h>

#include <chrono>
#include <functional>
#include <future>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "TestHandsClient.h"

namespace {

using namespace Simulation;
using testing::ElementsAre;

// An application updates inside a callback when that runs its event loop.
TEST(HandsNodeEventsTest, RefusesAnUpdateFromInsideItsOwn) {
  Scene scene = SceneWithRaisedHands();
  TestCamera camera;
  TestHandsClient hands(camera);
  camera.Play(scene, 28, 30);
  hands.node.StartTracking(RightPalm(scene.Render(29)));
  // The hand was created before this is set, so it runs inside the update of frame 30.
  hands.onNextEvent = [&] {
    // Feeding gives the inner update new data to work on, so it is refused for where it is called
    // from and not for want of a frame. Frame 31 is never told of: the next event belongs to frame
    // 32.
    camera.Feed(scene.Render(31));
    EXPECT_NE(camera.context.WaitAndUpdateAll(), XN_STATUS_OK);
  };
  camera.Show(scene.Render(30));
  EXPECT_THAT(hands.events, ElementsAre("created 1", "updated 1"));
  camera.Show(scene.Render(32));
  EXPECT_THAT(hands.events, ElementsAre("created 1", "updated 1", "updated 1"));
}

// They share their module's detectors.
TEST(HandsNodeEventsTest, TakesTurnsWithANodeOnAnotherThread) {
  Scene scene = SceneWithRaisedHands(), otherScene;
  TestCamera camera, otherCamera;
  TestHandsClient hands(camera), otherHands(otherCamera);
  camera.Play(scene, 28, 30);
  hands.node.StartTracking(RightPalm(scene.Render(29)));
  // Rendering is done beforehand, so the other thread has nothing to do but update.
  const Frame& otherFrame = otherScene.Render(0);
  std::future<void> otherUpdate;
  hands.onNextEvent = [&] {
    otherUpdate = std::async(std::launch::async, [&] { otherCamera.Show(otherFrame); });
    // The timeout is what is wanted: the other node has to wait while this handler runs. It gets
    // its turn once the update below has returned.
    EXPECT_EQ(otherUpdate.wait_for(std::chrono::milliseconds(200)), std::future_status::timeout);
  };
  camera.Show(scene.Render(30));
  // This shows that the handler ran at all. The get() below then waits for the other update and
  // would rethrow what it threw.
  ASSERT_TRUE(otherUpdate.valid());
  EXPECT_NO_THROW(otherUpdate.get());
}

// An application that heard of a hand's place after its end would show a cursor for good.
TEST(HandsNodeEventsTest, AHandsEndIsToldLastAlsoWhenAnotherThreadStopsIt) {
  Scene scene = SceneWithRaisedHands();
  for (const std::string lastEvent : {"created 1", "updated 1"}) {
    TestCamera camera;
    TestHandsClient hands(camera);
    camera.Play(scene, 28, 30);
    const auto stopMeanwhile = [&] {
      // The wait is for StopTracking, which must return although the handler is still running; if
      // it waited for the handler, both would hang. The end is not told yet, as the next line
      // checks.
      std::async(std::launch::async, [&] { hands.node.StopTracking(1); }).wait();
      EXPECT_EQ(hands.events.back(), lastEvent);
    };
    // Which event the handler meets depends on when it is set: before StartTracking it is the
    // creation, after it the first update.
    if (lastEvent == "created 1") hands.onNextEvent = stopMeanwhile;
    hands.node.StartTracking(RightPalm(scene.Render(29)));
    if (lastEvent == "updated 1") hands.onNextEvent = stopMeanwhile;
    camera.Show(scene.Render(30));
    EXPECT_THAT(std::vector(hands.events.end() - 2, hands.events.end()), ElementsAre(lastEvent, "destroyed 1"));
  }
}

TEST(HandsNodeEventsTest, WhenAHandlerEndsAHandTheNextOneHearsOnlyOfItsEnd) {
  Scene scene;
  scene.camera.height = 1300;
  scene.people = {Person(960, 2700).Take(Psi(), 100)};  // one hand is at the edge of the picture
  // The length of each list also picks the case: 1 ends the hand when it is created, 2 at its
  // first update, 3 when it touches the edge.
  const std::vector<std::string> heardByNext[] = {
      {"destroyed 1"}, {"created 1", "destroyed 1"}, {"created 1", "updated 1", "destroyed 1"}};
  for (const std::vector<std::string>& heard : heardByNext) {
    TestCamera camera;
    // The second client registers on the same node after the first, and so hears of each event
    // after it.
    TestHandsClient hands(camera), next(hands.node);
    camera.Play(scene, 28, 30);
    const auto end = [&] { hands.node.StopTracking(1); };
    if (heard.size() == 1) hands.onNextEvent = end;
    hands.node.StartTracking(RightPalm(scene.Render(29)));
    if (heard.size() == 2) hands.onNextEvent = end;
    if (heard.size() == 3) hands.onNextEvent = [&] { hands.onNextEvent = end; };  // when it touches the edge
    camera.Show(scene.Render(30));
    EXPECT_EQ(next.events, heard);
    // In the last case the first client ends the hand while it hears of the edge, so the second
    // must not hear of the edge any more.
    EXPECT_EQ(next.edge, XN_DIRECTION_ILLEGAL);
  }
}

TEST(HandsNodeEventsTest, AHandIsFollowedToItsEndThoughHandlersThrow) {
  Scene scene = SceneWithRaisedHands();
  TestCamera camera;
  TestHandsClient hands(camera);
  camera.Play(scene, 28, 30);
  hands.onNextEvent = [] { throw std::runtime_error("There is no cursor"); };
  // A std::exception from a handler becomes an error status here, but the hand lives on, as the
  // update below shows.
  EXPECT_EQ(hands.node.StartTracking(RightPalm(scene.Render(29))), XN_STATUS_ERROR);
  hands.onNextEvent = [&] {
    std::async(std::launch::async, [&] { hands.node.StopTracking(1); }).wait();
    throw "There is no cursor";  // no std::exception: it comes out of the update
  };
  EXPECT_THROW(camera.Show(scene.Render(30)), const char*);
  // The end still arrives, although the handler threw after another thread had asked for it.
  EXPECT_THAT(hands.events, ElementsAre("created 1", "updated 1", "destroyed 1"));
  // The update that was left by an exception must not block the next one.
  EXPECT_NO_THROW(camera.Show(scene.Render(31)));
}

// The camera raises the event of new data on any thread, and nobody can unregister from it meanwhile.
TEST(HandsNodeEventsTest, MayGoWhileAHandlerOfNewDataAsksAnotherNode) {
  TestCamera camera;
  xn::GestureGenerator gestures;
  Check(gestures.Create(camera.context), "gestures");
  xn::HandsGenerator hands;
  Check(hands.Create(camera.context), "hands");
  std::future<void> end, request;
  std::function<void()> onNewData = [&] {
    // The release cannot finish while this handler runs. The pause gives it time to start waiting,
    // and the request must then get through: a hands node that held a lock shared with the gesture
    // node while it waits would block it for the whole 5 seconds.
    end = std::async(std::launch::async, [&] { hands.Release(); });
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    request = std::async(std::launch::async, [&] { gestures.AddGesture("Wave", nullptr); });
    EXPECT_EQ(request.wait_for(std::chrono::seconds(5)), std::future_status::ready);
  };
  XnCallbackHandle handle = nullptr;
  camera.depth.RegisterToNewDataAvailable(
      [](xn::ProductionNode&, void* cookie) { (*static_cast<std::function<void()>*>(cookie))(); }, &onNewData, handle);
  camera.Feed(Scene().Render(0));
  // The hands node must be gone before the test takes its own handler off and its locals are
  // destroyed.
  end.wait();
  camera.depth.UnregisterFromNewDataAvailable(handle);
}

}  // namespace
