// The poses of the user node: that for calibration, crossed hands, and gestures.

#include <algorithm>
#include <future>
#include <utility>

#include "TestRegistry.h"
#include "TestVisit.h"

namespace {

using namespace Simulation;
using testing::ElementsAre;

// Plays scripted people to a simulated camera and checks what the pose detection of the user node
// reports. The client turns callbacks into strings such as "pose Wave 1", and most tests compare
// that list in order. Detection can be started for a user who is there and for nobody else, so
// tests start it after frames have been played or in the new-user handler. Handlers run inside the
// update that a played frame causes, and several tests make requests from there.
constexpr XnUserID User = TestVisit::User;

TEST(UserPosesTest, NamesAreWholeOrEmpty) {
  TestCamera camera;
  TestUserClient client(camera);
  const auto list = [&](XnUInt32 length, XnUInt32 count) {
    char buffers[8][20];
    char* names[8];
    // Each row of buffers decays to a pointer to its first character, so names ends up with eight
    // writable strings of 20 bytes.
    std::ranges::copy(buffers, names);
    Check(client.Poses().GetAllAvailablePoses(names, length, count), "poses");
    // The count goes in as the room in names and comes back as the number filled, which is why 8
    // offered places yield six names.
    return std::vector<std::string>(names, names + count);
  };
  EXPECT_THAT(list(20, 8), ElementsAre("Psi", "CrossHandsPose", "Wave", "Click", "RaiseHand", "MovingHand"));
  // With 5 bytes a name, "Wave" just fits with its terminator, while "Click" would need 6 and
  // comes back empty rather than cut. Four places give the first four names.
  EXPECT_THAT(list(5, 4), ElementsAre("Psi", "", "Wave", ""));
  // The beginning of a supported name is not enough: "Cross" does not stand for "CrossHandsPose".
  EXPECT_FALSE(client.Poses().IsPoseSupported("Cross"));
  EXPECT_EQ(client.Poses().StartPoseDetection("Cross", User), XN_STATUS_ERROR);
  EXPECT_EQ(client.Poses().StartPoseDetection("Psi", User), XN_STATUS_ERROR) << "nobody is there";
}

TEST(UserPosesTest, TheCalibrationPoseIsReportedOnceAndLeftAfterSixFrames) {
  TestVisit visit;
  // With an empty handler nothing follows the pose, so the events end there instead of going on to
  // the start of a calibration.
  visit.client.onPose = [](const std::string&, XnUserID) {};
  visit.Person().Take(Psi(), Second);
  visit.Play();
  EXPECT_THAT(visit.client.events, ElementsAre("new 1", "pose Psi 1"));

  const int left = visit.frame;
  // The frame count goes on, so the new script has to cover the frames already played, plus a
  // second in which the end of the pose can be noticed.
  visit.scene.people = {Person(0, TestVisit::DistanceMm).Wait(left + Second)};
  ASSERT_TRUE(visit.PlayUntil([&] { return visit.client.events.back() == "out of Psi 1"; }));
  EXPECT_EQ(visit.frame - left, 6);
}

TEST(UserPosesTest, WithoutAutoCalibrateTheCalibrationPoseIsIgnored) {
  // Declared before the visit, so that the setting is in place when the visit is constructed and
  // the registry outlives it.
  TestRegistry registry;
  registry.Configure("FeatureExtraction.ini", "[FeatureExtractor]\nAutoCalibrate=0\n");
  TestVisit visit;
  visit.client.onNewUser = [&](XnUserID user) {
    visit.client.Poses().StartPoseDetection("Psi", user);
    visit.client.Skeleton().RequestCalibration(user, TRUE);
  };
  visit.Person().Take(Psi(), 2 * Second);
  visit.Play();
  EXPECT_THAT(visit.client.events, ElementsAre("new 1"));
}

Pose CrossedHands() {
  Pose crossed;
  // Both arms share their first vector. The second ones differ most in the last component, 0.15
  // against 0.5, so the arms are not mirror images of each other.
  crossed.arms = {Limb{{0.3f, -0.5f, 0.85f}, {-0.95f, 0.3f, 0.15f}}, Limb{{0.3f, -0.5f, 0.85f}, {-0.8f, 0.25f, 0.5f}}};
  return crossed;
}

// Calibrates first, as this pose depends on a tracked skeleton, and stops at the first event.
// Calibrate leaves the event list empty, so that event is the pose. A failed ASSERT returns from
// this helper but not from the test that called it.
void PlayUntilHandsAreCrossed(TestVisit& visit) {
  visit.Calibrate();
  ASSERT_EQ(visit.client.Poses().StartPoseDetection("CrossHandsPose", User), XN_STATUS_OK);
  visit.Person().Take({}, Second).Take(CrossedHands(), 40);
  ASSERT_TRUE(visit.PlayUntil([&] { return !visit.client.events.empty(); }));
}

TEST(UserPosesTest, CrossedHandsAreReportedInEveryFrameAndLeftWhenTrackingStops) {
  TestVisit visit;
  PlayUntilHandsAreCrossed(visit);
  // The crossed hands are the last 40 frames of the script, so being past its length minus 25
  // means that they were held for some 15 frames before the first report.
  EXPECT_GT(visit.frame, visit.Person().Length() - 25);

  // One more frame brings a second report, unlike the calibration pose, which is reported once.
  // After tracking has stopped, the end of the pose comes instead of a third report.
  visit.Step();
  visit.client.Skeleton().StopTracking(User);
  visit.Step();
  EXPECT_THAT(visit.client.events,
              ElementsAre("pose CrossHandsPose 1", "pose CrossHandsPose 1", "out of CrossHandsPose 1"));
  XnUInt64 time;
  XnPoseDetectionStatus status;
  XnPoseDetectionState state;
  visit.client.Poses().GetPoseStatus(User, "CrossHandsPose", time, status, state);
  // Nobody stopped the detection itself; the status tells that it lacks a skeleton to work on.
  EXPECT_EQ(status, XN_POSE_DETECTION_STATUS_NO_TRACKING);
}

// The recording starts over in the handler of the pose that a request for a calibration ends.
TEST(UserPosesTest, AUserCanBeLostWhileHisCalibrationIsRequested) {
  TestVisit visit;
  PlayUntilHandsAreCrossed(visit);
  XnCallbackHandle handle = nullptr;
  // The callback is a plain function pointer and cannot capture, so the visit travels through the
  // cookie.
  visit.client.Poses().RegisterToOutOfPose(
      [](xn::PoseDetectionCapability&, const XnChar*, XnUserID, void* cookie) {
        TestVisit& sameVisit = *static_cast<TestVisit*>(cookie);
        // Going back to frame 0 makes the recording start over, and the step loses the user while
        // RequestCalibration is still running.
        sameVisit.frame = 0;
        sameVisit.Step();
      },
      &visit, handle);
  // The request first ends the pose of crossed hands, which calls the handler above. When it goes
  // on, the user is gone, so it has to fail instead of using what it knew of him.
  EXPECT_EQ(visit.client.Skeleton().RequestCalibration(User, FALSE), XN_STATUS_ERROR);
  EXPECT_THAT(visit.client.events, ElementsAre("pose CrossHandsPose 1", "out of CrossHandsPose 1", "lost 1"));
  visit.client.Poses().UnregisterFromOutOfPose(handle);
}

TEST(UserPosesTest, TheNextUserOfAnIdIsNotWatchedForThePosesOfALostOne) {
  TestVisit visit;
  visit.Play();
  for (const char* pose : {"CrossHandsPose", "Wave"})
    ASSERT_EQ(visit.client.Poses().StartPoseDetection(pose, User), XN_STATUS_OK);
  // The recording starts over: user 1 is lost and the next one gets the same id.
  visit.frame = 0;
  visit.Play();
  ASSERT_THAT(visit.client.events, ElementsAre("new 1", "lost 1", "new 1"));
  // Stopping fails if no detection is on, which shows that nothing was inherited, neither for a
  // pose of the skeleton nor for a gesture.
  for (const char* pose : {"CrossHandsPose", "Wave"})
    EXPECT_EQ(visit.client.Poses().StopSinglePoseDetection(User, pose), XN_STATUS_ERROR) << pose;
}

Scene SceneWithWaver() {
  Scene scene;
  scene.camera = {.height = 1300, .columns = 320, .rows = 240};
  scene.people = {Person(-1800, 1900)};
  // The two seconds after the wave leave time for the pose to end, which takes one second.
  scene.people[0].Wait(Second).WalkTo(0, 1900).Wait(Second).Wave(Right).Take({}, 2 * Second);
  return scene;
}

TEST(UserPosesTest, AGestureIsAPoseUntilASecondAfterIt) {
  TestVisit visit(SceneWithWaver());
  visit.client.onNewUser = [&](XnUserID user) { visit.client.Poses().StartPoseDetection("Wave", user); };
  int lastWave = 0;
  // Overwritten by each report, so it ends up as the frame of the last one.
  visit.client.onPose = [&](const std::string&, XnUserID) { lastWave = visit.frame; };
  ASSERT_TRUE(visit.PlayUntil([&] { return std::ranges::count(visit.client.events, "out of Wave 1") > 0; }));
  EXPECT_EQ(visit.client.events[1], "pose Wave 1");
  EXPECT_NEAR(visit.frame - lastWave, Second, 1);
}

TEST(UserPosesTest, AGestureIsThePoseOfTheUserWhoMakesIt) {
  Scene scene = SceneWithWaver();
  // He comes in a second before the other and so becomes user 1, but does not wave. Detection is
  // on for both, so a wave credited to the wrong one would show up as User.
  scene.people = {Person(-1900, 2500).Wait(Second).WalkTo(-700, 2500).Wait(5 * Second),
                  Person(1900, 1900).Wait(2 * Second).WalkTo(300, 1900).Wait(Second / 2).Wave(Right)};
  TestVisit visit(scene);
  visit.client.onNewUser = [&](XnUserID user) { visit.client.Poses().StartPoseDetection("Wave", user); };
  std::vector<XnUserID> wavers;
  visit.client.onPose = [&](const std::string&, XnUserID user) { wavers.push_back(user); };
  visit.Play();
  // Each is also true of an empty list, hence the check that somebody waved at all.
  EXPECT_THAT(wavers, testing::AllOf(testing::Not(testing::IsEmpty()), testing::Each(testing::Ne(User))));
}

TEST(UserPosesTest, AHandlerMayStopAGesturePoseAndStartItAgainLater) {
  TestVisit visit(SceneWithWaver());
  visit.client.onNewUser = [&](XnUserID user) { visit.client.Poses().StartPoseDetection("Wave", user); };
  // Stops the detection while its own report is being delivered. There is then neither a second
  // report nor an "out of Wave 1".
  visit.client.onPose = [&](const std::string&, XnUserID user) { visit.client.Poses().StopPoseDetection(user); };
  visit.Play();
  EXPECT_THAT(visit.client.events, ElementsAre("new 1", "pose Wave 1"));

  visit.client.Poses().StartPoseDetection("Wave", User);
  visit.Person().Wave(Right);
  visit.Play();
  EXPECT_THAT(visit.client.events, ElementsAre("new 1", "pose Wave 1", "pose Wave 1"));
}

// As one that takes a lock of the application's, while another thread makes its requests under that lock.
TEST(UserPosesTest, AHandlerMayWaitForTheRequestsOfAnotherThread) {
  TestVisit visit(SceneWithWaver());
  xn::PoseDetectionCapability poses = visit.client.Poses();
  xn::SkeletonCapability skeleton = visit.client.Skeleton();
  xn::GestureGenerator gestures;
  Check(visit.camera.context.FindExistingNode(XN_NODE_TYPE_GESTURE, gestures), "gesture node");
  std::vector<std::string> waited;
  std::vector<std::future<void>> requests;
  // Blocks the calling handler until another thread has made its requests. If one of them needed a
  // lock held during the callback, the wait would run out after 10 seconds and name the handler.
  // The futures are kept in a vector because the destructor of one from std::async waits for its
  // thread, which would hang the handler after all.
  const auto waitForRequests = [&](const char* handler) {
    requests.push_back(std::async(std::launch::async, [&] {
      // An id that nobody has here, so these requests leave the detection for the real user alone.
      constexpr XnUserID Another = 7;
      poses.StartPoseDetection("CrossHandsPose", Another);
      poses.StopPoseDetection(Another);
      skeleton.RequestCalibration(Another, TRUE);
      skeleton.IsTracking(Another);
      gestures.AddGesture("Wave", nullptr);
    }));
    EXPECT_EQ(requests.back().wait_for(std::chrono::seconds(10)), std::future_status::ready) << handler;
    waited.push_back(handler);
  };
  bool isAdding = false;
  std::function<void()> onGestureChange = [&] {
    // The flag is cleared before waiting, since the other thread adds a gesture too and a change
    // caused by that must not start another wait.
    if (std::exchange(isAdding, false)) waitForRequests("gesture change");
  };
  XnCallbackHandle handle = nullptr;
  gestures.RegisterToGestureChange(
      [](xn::ProductionNode&, void* cookie) { (*static_cast<std::function<void()>*>(cookie))(); }, &onGestureChange,
      handle);
  visit.client.onNewUser = [&](XnUserID user) {
    waitForRequests("new user");
    // Set after the first wait, so that the change waited in is one that follows from starting
    // "Wave" here.
    isAdding = true;
    poses.StartPoseDetection("Wave", user);
  };
  visit.client.onPose = [&](const std::string&, XnUserID user) {
    // Stopping first keeps the pose from being reported again, so "pose" is noted once.
    poses.StopPoseDetection(user);
    waitForRequests("pose");
  };
  visit.Play();
  EXPECT_THAT(waited, ElementsAre("new user", "gesture change", "pose"));
  gestures.UnregisterFromGestureChange(handle);
}

TEST(UserPosesTest, AnUpdateInsideThePoseOfCrossedHandsLeavesTheSceneAlone) {
  TestVisit visit;
  visit.Calibrate();
  visit.client.Poses().StartPoseDetection("CrossHandsPose", User);
  xn::SceneAnalyzer scene;
  Check(visit.camera.context.FindExistingNode(XN_NODE_TYPE_SCENE, scene), "scene node");
  const auto countUserPixels = [&] {
    const XnLabel* labels = scene.GetLabelMap();
    return std::count(labels, labels + visit.scene.camera.columns * visit.scene.camera.rows, User);
  };
  visit.client.onPose = [&](const std::string&, XnUserID) {
    const auto pixels = countUserPixels();
    Scene emptyRoom;
    emptyRoom.camera = visit.scene.camera;
    // An empty room of the same size: had the nested update gone through, the pixels of the user
    // would have vanished. It has to be refused, and the label map must stay as it was.
    visit.camera.Feed(emptyRoom.Render(visit.frame));
    EXPECT_NE(visit.camera.context.WaitAndUpdateAll(), XN_STATUS_OK);
    EXPECT_EQ(countUserPixels(), pixels);
  };
  visit.Person().Take({}, Second).Take(CrossedHands(), 40);
  EXPECT_TRUE(visit.PlayUntil([&] { return !visit.client.events.empty(); }));
}

}  // namespace
