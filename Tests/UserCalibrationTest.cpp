// How an application has users calibrated, breaks that off, and keeps calibrations for later.

#pragma GCC diagnostic ignored "-Wattribute-warning"  // the framework warns of its pairs of callbacks

#include "SensorUtilities/Files/TestFolder.h"
#include "TestRegistry.h"
#include "TestVisit.h"

namespace {

using namespace Simulation;
using testing::ElementsAre;

// Plays a simulated visitor to a camera and checks how calibrations start, fail, are broken off,
// and are kept in files or numbered slots. Many of the tests begin either in the middle of a
// calibration or with a user who is calibrated and tracked. They then call the skeleton capability
// directly and compare the client's events with the exact sequence expected. Both preparations end
// by clearing the events, so that a list holds only what the test itself caused.
constexpr XnUserID User = TestVisit::User;

// An application that asks for a calibration without waiting for the pose, and does nothing when that has ended.
struct Calibrating : TestVisit {
  // The empty completion handler replaces the default answer, so nothing follows a finished or
  // failed calibration unless a test asks for it.
  Calibrating() {
    client.onNewUser = [this](XnUserID user) { client.Skeleton().RequestCalibration(user, TRUE); };
    client.onComplete = [](XnUserID, XnCalibrationStatus) {};
    Person().Take(Psi(), 2 * Second);
    // Playing has to stop as soon as the calibration runs. Played to the end, the two seconds of
    // the pose could complete it, and there would be nothing left to interrupt.
    EXPECT_TRUE(PlayUntil([&] { return client.Skeleton().IsCalibrating(User); }));
    client.events.clear();
  }

  // The arms are down at once.
  void LeavePose() { scene.people = {Simulation::Person(0, DistanceMm).Wait(frame + Second)}; }
};

TEST(UserCalibrationTest, FailsWhenThePoseIsLeftTooEarly) {
  Calibrating visit;
  visit.LeavePose();
  const int left = visit.frame;
  ASSERT_TRUE(visit.PlayUntil([&] { return !visit.client.events.empty(); }));
  // Step advances the frame number before the condition is looked at, so the difference counts the
  // frames shown since the arms came down: the failure comes with the eleventh.
  EXPECT_EQ(visit.frame - left, 11);
  // Either of the two failure codes will do, but there must be exactly one event.
  EXPECT_THAT(visit.client.events, ElementsAre(testing::MatchesRegex("complete 1 [28]")));
  EXPECT_FALSE(visit.client.Skeleton().IsCalibrated(User));
  EXPECT_EQ(visit.client.Skeleton().StartTracking(User), XN_STATUS_ERROR);
}

TEST(UserCalibrationTest, TellsThatTheHandsAreOutOfThePicture) {
  // At 2000 mm instead of the usual 1750, his raised hands leave the top of the picture although
  // he stands no nearer.
  TestVisit visit(TestVisit::SceneWithVisitor(2000));
  visit.client.onNewUser = [&](XnUserID user) { visit.client.Skeleton().RequestCalibration(user, TRUE); };
  // It starts with a status that is not the expected one, so a callback that is never called fails
  // the test.
  XnCalibrationStatus last = XN_CALIBRATION_STATUS_OK;
  XnCallbackHandle handle = nullptr;
  // The lambda has to convert to a plain function pointer and so cannot capture; the cookie
  // carries the address of the result instead. Each call overwrites it, and the latest status is
  // compared.
  visit.client.Skeleton().RegisterToCalibrationInProgress(
      [](xn::SkeletonCapability&, XnUserID user, XnCalibrationStatus status, void* cookie) {
        if (user == User) *static_cast<XnCalibrationStatus*>(cookie) = status;
      },
      &last, handle);
  visit.Person().Take(Psi(), Second);
  visit.Play();
  EXPECT_EQ(last, XN_CALIBRATION_STATUS_TOP_FOV);
  // The cookie points to a local that is destroyed before the visit, so the registration must not
  // outlive it.
  visit.client.Skeleton().UnregisterFromCalibrationInProgress(handle);
}

// Older applications register for the start and the end of a thing in one call.
TEST(UserCalibrationTest, PairsOfCallbacksHearStartAndEnd) {
  using Events = std::vector<std::string>;
  using Skeleton = xn::SkeletonCapability&;
  using Poses = xn::PoseDetectionCapability&;
  // Being static, it can be used by the lambdas below without a capture, which plain function
  // pointers do not allow.
  static constexpr auto Note = [](void* events, XnUserID user, const std::string& event) {
    if (user == User) static_cast<Events*>(events)->push_back(event);
  };
  // The calibration already runs when the pairs are registered, so the first thing heard is an end
  // without a start.
  Calibrating visit;
  Events heard;
  XnCallbackHandle calibration = nullptr, pose = nullptr;
  visit.client.Skeleton().RegisterCalibrationCallbacks(
      [](Skeleton, XnUserID user, void* events) { Note(events, user, "start"); },
      [](Skeleton, XnUserID user, XnBool success, void* events) { Note(events, user, success ? "done" : "failed"); },
      &heard, calibration);
  visit.client.Poses().RegisterToPoseCallbacks(
      [](Poses, const XnChar* name, XnUserID user, void* events) { Note(events, user, std::string("in ") + name); },
      [](Poses, const XnChar* name, XnUserID user, void* events) { Note(events, user, std::string("out of ") + name); },
      &heard, pose);

  visit.client.Skeleton().AbortCalibration(User);
  // This answer leaves the pose detection on, so that the end of the pose is heard later.
  visit.client.onPose = [&](const std::string&, XnUserID user) {
    visit.client.Skeleton().RequestCalibration(user, TRUE);
  };
  visit.client.Poses().StartPoseDetection("Psi", User);
  // What remains of the two seconds in the pose is played first, which gives detection and
  // calibration their time; only then do the arms come down.
  visit.Person().Take({}, Second);
  visit.Play();
  EXPECT_THAT(heard, ElementsAre("failed", "in Psi", "start", "done", "out of Psi"));
  visit.client.Skeleton().UnregisterCalibrationCallbacks(calibration);
  visit.client.Poses().UnregisterFromPoseCallbacks(pose);
}

struct Interruption {
  const char* name;
  void (*request)(xn::SkeletonCapability);
  // The last number is the status: 10 for a reset, 9 for the other three.
  const char* event;
};
// Neither load leaves him calibrated, yet the mere request ends the calibration with the same
// status as an abort.
constexpr Interruption Interruptions[] = {
    {"Abort", [](xn::SkeletonCapability s) { s.AbortCalibration(User); }, "complete 1 9"},
    {"Reset", [](xn::SkeletonCapability s) { s.Reset(User); }, "complete 1 10"},
    {"LoadSlot", [](xn::SkeletonCapability s) { s.LoadCalibrationData(User, 7); }, "complete 1 9"},
    {"LoadFile", [](xn::SkeletonCapability s) { s.LoadCalibrationDataFromFile(User, "/none"); }, "complete 1 9"}};

class InterruptionTest : public testing::TestWithParam<Interruption> {};

TEST_P(InterruptionTest, EndsTheCalibrationOnceWhateverTheHandlerAnswers) {
  Calibrating visit;
  // When the event arrives, the calibration must already count as ended. The handler then makes
  // all four requests from within; if one of them sent an event again, the handler would be
  // entered again and the list would grow beyond one entry.
  visit.client.onComplete = [&](XnUserID, XnCalibrationStatus) {
    EXPECT_FALSE(visit.client.Skeleton().IsCalibrating(User));
    for (const Interruption& answer : Interruptions)
      answer.request(visit.client.Skeleton());
  };
  GetParam().request(visit.client.Skeleton());
  // He still holds the pose, so a calibration that went on silently would show itself by a second
  // completion.
  visit.Play();
  EXPECT_THAT(visit.client.events, ElementsAre(GetParam().event));
  EXPECT_FALSE(visit.client.Skeleton().IsCalibrated(User));
}

INSTANTIATE_TEST_SUITE_P(, InterruptionTest, testing::ValuesIn(Interruptions),
                         [](const auto& interruption) { return interruption.param.name; });

TEST(UserCalibrationTest, AnAbortAfterThePoseWasLeftAlsoGivesTheReason) {
  Calibrating visit;
  visit.LeavePose();
  // One frame is far short of the eleven after which the calibration fails by itself. The abort
  // therefore reports its own status 9 first and then the failure that was pending.
  visit.Step();
  EXPECT_EQ(visit.client.Skeleton().AbortCalibration(User), XN_STATUS_OK);
  EXPECT_THAT(visit.client.events, ElementsAre("complete 1 9", testing::MatchesRegex("complete 1 [28]")));
  EXPECT_EQ(visit.client.Skeleton().AbortCalibration(User), XN_STATUS_ERROR);
}

TEST(UserCalibrationTest, EndsWhenTheUserIsLost) {
  Calibrating visit;
  // Frame 0 is from before he walked in, so he vanishes from one frame to the next.
  visit.frame = 0;
  visit.Step();
  // The calibration ends before the user does: its handler runs while the application still knows
  // the ID.
  EXPECT_THAT(visit.client.events, ElementsAre("complete 1 1", "lost 1"));
}

TEST(UserCalibrationTest, OnlyAForcedRequestMeasuresAgain) {
  TestVisit visit;
  visit.Calibrate();
  EXPECT_NEAR(visit.client.CalibratedHeight(User), 1750, 50);
  // Somebody 250 mm shorter takes his place. Waiting for as many frames as were already played
  // brings his timeline up to the present, so the pose begins with the next frame.
  visit.scene.people = {Person(0, TestVisit::DistanceMm, 1500).Wait(visit.frame).Take(Psi(), 3 * Second)};

  visit.client.onComplete = [&](XnUserID user, XnCalibrationStatus) {
    EXPECT_FALSE(visit.client.Skeleton().IsTracking(user));
  };
  // He is calibrated already, so the unforced request completes inside the call, with no start
  // event, no frame played and no new measurement.
  visit.client.Skeleton().RequestCalibration(User, FALSE);
  EXPECT_THAT(visit.client.events, ElementsAre("complete 1 0"));
  EXPECT_NEAR(visit.client.CalibratedHeight(User), 1750, 50);

  visit.client.Skeleton().RequestCalibration(User, TRUE);
  visit.Play();
  // The first entry is left over from the unforced request; only the forced one adds a start.
  EXPECT_THAT(visit.client.events, ElementsAre("complete 1 0", "start 1", "complete 1 0"));
  EXPECT_NEAR(visit.client.CalibratedHeight(User), 1500, 50);
}

class CalibrationFileTest : public testing::Test {
protected:
  std::string Read() const { return folder.Read("calibration"); }
  void Write(const std::string& bytes) const { folder.Write("calibration", bytes); }

  // It must stay before the path, whose initialiser uses it, since members are built in the order
  // of their declaration.
  const TestFolder folder;
  const std::string path = folder.Path("calibration");
};

TEST_F(CalibrationFileTest, TracksANewUserWithoutThePose) {
  // A save that only wrote over the beginning would leave all 1,000,000 bytes and fail the size
  // check below.
  Write(std::string(1'000'000, 'x'));
  {
    TestVisit visit;
    visit.Play();
    EXPECT_EQ(visit.client.Skeleton().SaveCalibrationDataToFile(User, path.c_str()), XN_STATUS_ERROR);
    visit.Calibrate();
    ASSERT_EQ(visit.client.Skeleton().SaveCalibrationDataToFile(User, path.c_str()), XN_STATUS_OK);
  }
  EXPECT_THAT(Read(), testing::StartsWith("SCHBOrvane"));
  EXPECT_LT(Read().size(), 200'000u) << "nothing is left of the old file";

  TestVisit visit;
  visit.Play();
  ASSERT_EQ(visit.client.Skeleton().LoadCalibrationDataFromFile(User, path.c_str()), XN_STATUS_OK);
  ASSERT_EQ(visit.client.Skeleton().StartTracking(User), XN_STATUS_OK);
  // These arms are not in the calibration pose, so the tracking rests on the loaded file alone.
  Pose armsOut;
  armsOut.arms.fill({{1, -0.6f, 0}, {1, -0.3f, 0.2f}});
  visit.Person().Take(armsOut, Second);
  visit.Play();
  EXPECT_LT(Median(visit.client.JointErrors(User, visit.Truth())), 95);
}

TEST_F(CalibrationFileTest, ADamagedOneIsRefusedAndTheUserStaysAsHeWas) {
  TestVisit visit;
  visit.Calibrate();
  ASSERT_EQ(visit.client.Skeleton().SaveCalibrationDataToFile(User, path.c_str()), XN_STATUS_OK);
  const std::string good = Read();
  // Writes over a copy, since the good bytes are constant. The length stays the same, so only the
  // contents differ.
  const auto with = [&](std::size_t at, const std::string& bytes) {
    return std::string(good).replace(at, bytes.size(), bytes);
  };
  // The offsets follow the file's layout. The vendor, for example, has the 80 bytes from 4 to 83,
  // so eighty letters fill it up to the node at 84 and leave no terminating zero.
  const std::pair<const char*, std::string> damaged[] = {{"marker", with(0, "X")},
                                                         {"vendor without end", with(4, std::string(80, 'O'))},
                                                         {"node", with(84, "X")},
                                                         {"length", with(172, "\xff\xff\xff\xff")},
                                                         {"end marker", with(179, "X")},
                                                         {"height", with(184, "\xff\xff\xff\xff")},
                                                         {"cut in the header", good.substr(0, 100)},
                                                         {"cut at the end", good.substr(0, good.size() - 1)}};
  for (const auto& [what, bytes] : damaged) {
    Write(bytes);
    EXPECT_EQ(visit.client.Skeleton().LoadCalibrationDataFromFile(User, path.c_str()), XN_STATUS_ERROR) << what;
  }
  EXPECT_NE(visit.client.Skeleton().LoadCalibrationDataFromFile(User, nullptr), XN_STATUS_OK);
  // After all the refusals he must still be tracked with his old calibration.
  visit.Step();
  EXPECT_LT(Median(visit.client.JointErrors(User, visit.Truth())), 95);

  // Another version is accepted, unlike the damage above, and a successful load discards the pose
  // found so far.
  Write(with(164, "\x09"));
  EXPECT_EQ(visit.client.Skeleton().LoadCalibrationDataFromFile(User, path.c_str()), XN_STATUS_OK) << "another version";
  EXPECT_EQ(visit.client.Position(User, XN_SKEL_TORSO).fConfidence, 0) << "he has no pose before the next frame";
}

TEST_F(CalibrationFileTest, TheConfiguredBodyReplacesALoadedOne) {
  {
    TestVisit visit;
    visit.Calibrate();
    ASSERT_EQ(visit.client.Skeleton().SaveCalibrationDataToFile(User, path.c_str()), XN_STATUS_OK);
  }
  const TestRegistry registry;
  registry.Configure("FeatureExtraction.ini",
                     "[FeatureExtractor]\nAutoBodyParameters=0\n[BodyParameters]\nHeight=1900\n");
  TestVisit visit;
  visit.Play();
  ASSERT_EQ(visit.client.Skeleton().LoadCalibrationDataFromFile(User, path.c_str()), XN_STATUS_OK);
  EXPECT_NEAR(visit.client.CalibratedHeight(User), 1750, 50);
  visit.client.Skeleton().RequestCalibration(User, TRUE);
  visit.Calibrate();
  // No tolerance is needed, as the height comes from the settings; a measured one would be near
  // 1750.
  EXPECT_EQ(visit.client.CalibratedHeight(User), 1900);
}

TEST(UserCalibrationTest, ASlotKeepsItUntilItIsCleared) {
  // Too large for a signed 32-bit integer, which ends at 2,147,483,647, but within the unsigned
  // range.
  constexpr XnUInt32 Slot = 4'000'000'000;
  TestVisit visit;
  visit.Calibrate();
  xn::SkeletonCapability skeleton = visit.client.Skeleton();
  ASSERT_EQ(skeleton.SaveCalibrationData(User, Slot), XN_STATUS_OK);
  skeleton.Reset(User);
  // The refused save must leave the slot's contents alone, since they are loaded below.
  EXPECT_EQ(skeleton.SaveCalibrationData(User, Slot), XN_STATUS_ERROR);
  EXPECT_EQ(skeleton.LoadCalibrationData(User, 0), XN_STATUS_ERROR);
  EXPECT_EQ(skeleton.LoadCalibrationData(User, Slot), XN_STATUS_OK);
  EXPECT_TRUE(skeleton.IsCalibrated(User));

  EXPECT_EQ(skeleton.ClearCalibrationData(Slot), XN_STATUS_OK);
  EXPECT_EQ(skeleton.ClearCalibrationData(Slot), XN_STATUS_NO_MATCH);
  EXPECT_FALSE(skeleton.IsCalibrationData(Slot));
}

}  // namespace
