// The user node with the learned search switched on: skeletons without a pose.

#include <cstdlib>
#include <filesystem>

#include "SensorUtilities/Geometry/Vector3.h"
#include "TestRegistry.h"
#include "TestVisit.h"

namespace {

using namespace Simulation;
using testing::ElementsAre;

// Plays scripted visits to a simulated camera and checks how a user is calibrated, tracked by the
// learned search and then taken over by the model. A test makes a TestVisit, appends movements to
// the script of visit.Person(), plays frames, and compares events, tracker type and joints with
// what the simulation knows. The fixture points an environment variable at the registry with the
// learned data; a test with settings of its own calls Configure before it makes the visit. Playing
// resumes where it last stopped, so movements are appended before the frames that need them.
constexpr XnUserID User = TestVisit::User;
constexpr float DistanceMm = 3400;
constexpr XnUInt64 ByModel = 0, ByLearnedSearch = 1, NotTracked = 254;

Scene SceneWithWalker() {
  Scene scene = TestVisit::SceneWithVisitor();
  scene.sensor.noise = 0.5f;
  scene.people = {Person(-2300, DistanceMm).Wait(Second).WalkTo(0, DistanceMm)};
  return scene;
}

// The property takes question and answer in one variable: the user's id goes in, and one of the
// tracker types above comes back.
XnUInt64 TrackerType(TestVisit& visit) {
  XnUInt64 value = User;
  visit.client.node.GetIntProperty("SkeletonTrackerType", value);
  return value;
}

bool PlayUntilTracked(TestVisit& visit) {
  return visit.PlayUntil([&] { return visit.client.Skeleton().IsTracking(User); });
}

// The condition stays false, so the script is played to its end while each frame adds the errors
// of its joints. The median lets a few badly placed joints pass, but not a skeleton that is wrong
// for more than half of the samples.
float MedianErrorToTheEnd(TestVisit& visit) {
  std::vector<float> errors;
  visit.PlayUntil([&] {
    std::ranges::copy(visit.client.JointErrors(User, visit.Truth()), std::back_inserter(errors));
    return false;
  });
  return Median(errors);
}

void MoveArms(Person& person) {
  Pose stretched;
  stretched.arms = {Limb{{1, 0, 0}, {1, 0, 0}}, Limb{{0.7f, -0.7f, 0.2f}, {0.5f, 0.2f, 0.8f}}};
  person.Take(stretched, Second).Take(Psi(), Second);
}

class LearnedUserNodeTest : public testing::Test {
protected:
  // Runs after the member initialisers, so the ordinary value has been kept before it is
  // overwritten here.
  LearnedUserNodeTest() { setenv(Variable, ULV_LEARNED_REGISTRY, 1); }
  // The test's own registry goes first. Whatever its end does to the variable, the ordinary value
  // is written last.
  ~LearnedUserNodeTest() override {
    m_registry.reset();
    setenv(Variable, m_strOrdinaryRegistry.c_str(), 1);
  }

  // Settings of the test's own, which follow the names of the data files.
  TestRegistry& Configure(const std::string& settings) {
    TestRegistry& registry = m_registry.emplace();
    for (const auto& file : std::filesystem::directory_iterator(ULV_LEARNED_CONFIG_DIR))
      if (file.path().filename().string().starts_with("Lbs")) registry.Link(file.path());
    // Plain keys in the settings fall into [LBS]; a setting of another section has to open that
    // section itself, as some tests do with [FeatureExtractor].
    registry.Configure("FeatureExtraction.ini", "[LBS]\nParameterFilename=LbsParameters\n" + settings);
    return registry;
  }

private:
  static constexpr const char* Variable = "OPEN_NI_INSTALL_PATH";

  std::string m_strOrdinaryRegistry = std::getenv(Variable);
  std::optional<TestRegistry> m_registry;
};

TEST_F(LearnedUserNodeTest, TracksSomebodyWhoWalksInAndHandsHimOverToTheModel) {
  TestVisit visit(SceneWithWalker());
  ASSERT_FALSE(visit.client.Skeleton().NeedPoseForCalibration());
  visit.Person().Wait(Second);
  ASSERT_TRUE(visit.PlayUntil([&] { return !visit.client.events.empty(); }));
  const int firstSeen = visit.frame;
  EXPECT_TRUE(visit.client.Skeleton().IsCalibrating(User));
  EXPECT_EQ(TrackerType(visit), NotTracked);

  ASSERT_TRUE(PlayUntilTracked(visit));
  EXPECT_LE(visit.frame - firstSeen, 80);
  EXPECT_TRUE(visit.client.Skeleton().IsCalibrated(User));
  EXPECT_FALSE(visit.client.Skeleton().IsCalibrating(User));
  EXPECT_EQ(TrackerType(visit), ByLearnedSearch);
  visit.Play();
  EXPECT_LT(Median(visit.client.JointErrors(User, visit.Truth())), 60);

  visit.Person().Take(Psi(), 15 * Second);
  std::vector<float> handErrors, centerErrors;
  // Measures the learned search alone: the type is asked first in each frame, so playing ends
  // before a frame of the model can add its errors. The long Psi leaves time for the handover.
  ASSERT_TRUE(visit.PlayUntil([&] {
    if (TrackerType(visit) == ByModel) return true;
    XnPoint3D center;
    Check(visit.client.node.GetCoM(User, center), "center");
    centerErrors.push_back(Distance3(center, visit.client.Position(User, XN_SKEL_TORSO).position));
    for (const XnSkeletonJoint hand : {XN_SKEL_LEFT_HAND, XN_SKEL_RIGHT_HAND})
      handErrors.push_back(Distance3(visit.client.Position(User, hand).position, visit.Truth().joints[hand]));
    return false;
  }));
  EXPECT_LT(Median(handErrors), 60);
  EXPECT_LT(std::ranges::max(centerErrors), 1) << "the torso's";
  EXPECT_NEAR(visit.client.CalibratedHeight(User), visit.Person().Height(), 50);
  MoveArms(visit.Person());
  EXPECT_LT(MedianErrorToTheEnd(visit), 80);
  EXPECT_THAT(visit.client.events, ElementsAre("new 1", "start 1", "complete 1 0"));

  // The model stays with him; a forced calibration starts from the beginning.
  visit.client.Skeleton().StopTracking(User);
  visit.client.Skeleton().StartTracking(User);
  EXPECT_EQ(TrackerType(visit), ByModel);
  // TRUE forces a calibration on a user who already has one, and the state changes at once, before
  // another frame is played.
  visit.client.Skeleton().RequestCalibration(User, TRUE);
  EXPECT_TRUE(visit.client.Skeleton().IsCalibrating(User));
  EXPECT_EQ(TrackerType(visit), NotTracked);
}

// The handler asks for tracking and not for a calibration, and "start 1" is absent from the events
// although "complete 1 0" comes.
TEST_F(LearnedUserNodeTest, StartingToTrackIsEnough) {
  TestVisit visit(SceneWithWalker());
  visit.client.onNewUser = [&](XnUserID user) { EXPECT_EQ(visit.client.Skeleton().StartTracking(user), XN_STATUS_OK); };
  visit.client.onComplete = [&](XnUserID user, XnCalibrationStatus) {
    EXPECT_TRUE(visit.client.Skeleton().IsCalibrated(user));
  };
  visit.Person().Wait(Second);
  ASSERT_TRUE(PlayUntilTracked(visit));
  EXPECT_THAT(visit.client.events, ElementsAre("new 1", "complete 1 0"));
  visit.Play();
  EXPECT_LT(Median(visit.client.JointErrors(User, visit.Truth())), 80);
}

// Reset is called while the event is still being raised; what the node does after the handler
// returns must not bring the calibration back. Contains leaves room for further events in the same
// visit.
TEST_F(LearnedUserNodeTest, AResetInsideTheEventOfACalibrationHolds) {
  TestVisit visit(SceneWithWalker());
  visit.client.onComplete = [&](XnUserID user, XnCalibrationStatus) { visit.client.Skeleton().Reset(user); };
  visit.Person().Wait(Second);
  visit.Play();
  EXPECT_THAT(visit.client.events, testing::Contains("complete 1 0"));
  EXPECT_FALSE(visit.client.Skeleton().IsCalibrated(User));
}

TEST_F(LearnedUserNodeTest, AUserWhoIsOutOfSightHasNoConfidentJoints) {
  TestVisit visit(SceneWithWalker());
  visit.Play();
  ASSERT_EQ(TrackerType(visit), ByLearnedSearch);
  EXPECT_EQ(visit.client.Position(User, XN_SKEL_TORSO).fConfidence, 1);
  visit.Person().WalkTo(2600, DistanceMm).Wait(10);
  visit.Play();
  EXPECT_EQ(visit.client.Position(User, XN_SKEL_TORSO).fConfidence, 0);
  visit.Person().WalkTo(0, DistanceMm).Wait(Second);
  visit.Play();
  EXPECT_LT(Median(visit.client.JointErrors(User, visit.Truth())), 80);
}

TEST_F(LearnedUserNodeTest, ABoardThatIsCarriedInIsNoPersonHoweverOftenTheApplicationAsks) {
  Configure("DatabaseFilename=LbsDatabase.lbd\nFramesToDecideIfHuman=40\n");
  Scene scene = SceneWithWalker();
  scene.people = {Person(0, -1000).Wait(Second)};
  TestVisit visit(scene);
  visit.Play();
  // The counter begins at 1 for the calibration that is already under way. The first completion
  // finds 1 and asks again, the second finds 2 and does not, hence two pairs of events.
  visit.client.onComplete = [&, requests = 1](XnUserID user, XnCalibrationStatus) mutable {
    if (requests++ < 2) visit.client.Skeleton().RequestCalibration(user, TRUE);
  };
  // From -2200 to below 1000 in steps of 25 mm makes 128 frames, enough for two decisions of 40
  // frames each.
  for (float x = -2200; x < 1000; x += 25) {
    visit.scene.boxes = {{x, DistanceMm, 500, 1700, 20}};
    visit.Step();
  }
  EXPECT_THAT(visit.client.events, ElementsAre("new 1", "start 1", "complete 1 11", "start 1", "complete 1 11"));
  EXPECT_FALSE(visit.client.Skeleton().IsCalibrated(User));
}

TEST_F(LearnedUserNodeTest, ACalibrationCanBeAbortedButNeitherSavedNorLoaded) {
  TestVisit visit(SceneWithWalker());
  xn::SkeletonCapability skeleton = visit.client.Skeleton();
  visit.client.onComplete = [](XnUserID, XnCalibrationStatus) {};
  ASSERT_TRUE(visit.PlayUntil([&] { return skeleton.IsCalibrating(User); }));
  EXPECT_EQ(skeleton.AbortCalibration(User), XN_STATUS_OK);
  EXPECT_FALSE(skeleton.IsCalibrating(User));
  skeleton.RequestCalibration(User, FALSE);
  // Nothing was saved in this slot, yet the call succeeds. It also ends the running calibration
  // without a result, which shows as the second "complete 1 9".
  EXPECT_EQ(skeleton.LoadCalibrationData(User, 3), XN_STATUS_OK);
  EXPECT_FALSE(skeleton.IsCalibrated(User));
  EXPECT_THAT(visit.client.events, ElementsAre("new 1", "start 1", "complete 1 9", "start 1", "complete 1 9"));

  skeleton.RequestCalibration(User, FALSE);
  ASSERT_TRUE(visit.PlayUntil([&] { return skeleton.IsCalibrated(User); }));
  EXPECT_EQ(skeleton.SaveCalibrationDataToFile(User, "/dev/null"), XN_STATUS_NOT_IMPLEMENTED);
  EXPECT_EQ(skeleton.LoadCalibrationDataFromFile(User, "/dev/null"), XN_STATUS_NOT_IMPLEMENTED);
  // Saving to a slot reports success although the slot stays empty, unlike the file functions,
  // which answer that they are not implemented.
  EXPECT_EQ(skeleton.SaveCalibrationData(User, 3), XN_STATUS_OK);
  EXPECT_FALSE(skeleton.IsCalibrationData(3));
  EXPECT_EQ(skeleton.ClearCalibrationData(3), XN_STATUS_OK);
}

TEST_F(LearnedUserNodeTest, WithABrokenDatabaseTheNodeAsksForThePose) {
  Configure("DatabaseFilename=Broken.lbd\n").Configure("Broken.lbd", "not a database");
  TestVisit visit;
  ASSERT_TRUE(visit.client.Skeleton().NeedPoseForCalibration());
  visit.Person().Take(Psi(), 2 * Second);
  visit.Play();
  EXPECT_THAT(visit.client.events, ElementsAre("new 1", "pose Psi 1", "start 1", "complete 1 0"));
}

// With these two switches the default model is fitted without a head, and no pose is chosen.
TEST_F(LearnedUserNodeTest, ASkeletonThatWasPutBackToRestIsNotConfident) {
  Configure(
      "DatabaseFilename=LbsDatabase.lbd\nPreferLBSOutput=1\n[FeatureExtractor]\nComputePoseBeforeCalibration=1\n");
  TestVisit visit(SceneWithWalker());
  visit.Person().Take(Psi(), 15 * Second);
  ASSERT_TRUE(PlayUntilTracked(visit));
  // Describes what must not occur in any frame up to the end of the script: a confident torso
  // nearer than 1700 mm, half the distance at which the person walks and stands.
  EXPECT_FALSE(visit.PlayUntil([&] {
    const XnSkeletonJointPosition torso = visit.client.Position(User, XN_SKEL_TORSO);
    return torso.fConfidence > 0 && torso.position.Z < DistanceMm / 2;
  }));
}

TEST_F(LearnedUserNodeTest, FixedLengthsAreThoseOfTheFinishedCalibration) {
  Configure("DatabaseFilename=LbsDatabase.lbd\n[FeatureExtractor]\nUseFixedLengthSkeleton=1\n");
  TestVisit visit(SceneWithWalker());
  visit.Person().Take(Psi(), 15 * Second);
  ASSERT_TRUE(visit.PlayUntil([&] { return TrackerType(visit) == ByModel; }));
  // Receives the raw bytes of the property, so the order and size of the fields must match what
  // the node writes: one integer and four floats, 20 bytes.
  struct {
    int32_t version;
    float height, heightStd, heightStdTolerance, shoulderWidth;
  } calibration{};
  Check(visit.client.node.GetGeneralProperty("CalibrationData_1", sizeof calibration, &calibration), "calibration");
  const auto position = [&](XnSkeletonJoint joint) { return visit.client.Position(User, joint).position; };
  EXPECT_NEAR(Distance3(position(XN_SKEL_LEFT_SHOULDER), position(XN_SKEL_RIGHT_SHOULDER)), calibration.shoulderWidth,
              0.5f);
}

struct SearchSetup {
  const char* name;
  const char* settings;
  XnUInt64 lastTrackerType;
};

// Uses WithParamInterface because the base fixture already derives from testing::Test, which
// TestWithParam would bring in a second time.
class LearnedUserNodeSetupTest : public LearnedUserNodeTest, public testing::WithParamInterface<SearchSetup> {};

TEST_P(LearnedUserNodeSetupTest, FollowsMovingArms) {
  Configure(std::string("DatabaseFilename=LbsDatabase.lbd\n") + GetParam().settings);
  TestVisit visit(SceneWithWalker());
  visit.Person().Take(Psi(), 15 * Second);
  visit.Play();
  MoveArms(visit.Person());
  EXPECT_LT(MedianErrorToTheEnd(visit), 95);
  EXPECT_EQ(TrackerType(visit), GetParam().lastTrackerType);
  EXPECT_THAT(visit.client.events, ElementsAre("new 1", "start 1", "complete 1 0"));
}

// The last type is the learned search where it runs in every frame or its output is preferred,
// otherwise the model. The lambda makes the names part of the test names, so they must be unique
// and consist of letters, digits or underscores.
INSTANTIATE_TEST_SUITE_P(
    , LearnedUserNodeSetupTest,
    testing::Values(SearchSetup{"Finer", "Resolution=3\n", ByModel},
                    SearchSetup{"NoValidation", "UseValidation=0\n", ByModel},
                    SearchSetup{"TorsoEveryFrame", "BuildTorsoModelEveryFrame=1\n", ByModel},
                    SearchSetup{"SearchEveryFrame", "RunLBSEveryFrame=1\n", ByLearnedSearch},
                    SearchSetup{"SearchPreferred", "PreferLBSOutput=1\n", ByLearnedSearch},
                    SearchSetup{"SearchOnly", "RunLBSEveryFrame=1\nPreferLBSOutput=1\n", ByLearnedSearch},
                    SearchSetup{"DefaultTorso", "[FeatureExtractor]\nComputePoseBeforeCalibration=1\n", ByModel}),
    [](const auto& setup) { return setup.param.name; });

}  // namespace
