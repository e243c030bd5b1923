// What an application gets from the user node: skeletons, joints and properties.

#include <XnPropNames.h>

#include <cmath>

#include "SensorUtilities/Geometry/Matrix3x3.h"
#include "TestRegistry.h"
#include "TestVisit.h"

namespace {

using namespace Simulation;
using testing::ElementsAre;
using testing::IsEmpty;

// Plays visits to a simulated camera and compares what the user node reports with the truth that
// the simulation knows: joint positions, orientations, centres of mass and properties. Most tests
// let the client calibrate the visitor, change something in the scene or the settings, play on and
// look again. Settings are written before the visit is made, because its node is created along
// with it. Where each frame counts, the condition given to PlayUntil serves as a hook that records
// something and returns false.
constexpr XnUserID User = TestVisit::User;

struct CameraAndSettings {
  const char* name;
  // The rows follow from it as three quarters: 640 gives 480, and 320 gives 240.
  int columns;
  bool mirror;
  // The whole text of FeatureExtraction.ini for this case.
  const char* settings;
};

class UserNodeSetupTest : public testing::TestWithParam<CameraAndSettings> {};

TEST_P(UserNodeSetupTest, CalibratesByThePoseAndFollowsMovingLimbs) {
  TestRegistry registry;
  registry.Configure("FeatureExtraction.ini", GetParam().settings);
  Scene scene = TestVisit::SceneWithVisitor();
  scene.camera = {.columns = GetParam().columns, .rows = GetParam().columns * 3 / 4, .mirror = GetParam().mirror};
  scene.sensor.noise = 0.5f;
  TestVisit visit(scene);
  visit.Person().Take(Psi(), 2 * Second);
  visit.Play();
  ASSERT_THAT(visit.client.events, ElementsAre("new 1", "pose Psi 1", "start 1", "complete 1 0"));

  Pose stretched, kneeUp;
  stretched.arms = {Limb{{1, 0, 0}, {1, 0, 0}}, Limb{{0.7f, -0.7f, 0.2f}, {0.5f, 0.2f, 0.8f}}};
  // The arms change sides, so both have to move a long way while the knee comes up.
  kneeUp.arms = {stretched.arms[Right], stretched.arms[Left]};
  kneeUp.legs[Right] = {{0.3f, -0.6f, 0.7f}, {0.1f, -1, -0.1f}};
  visit.Person().Take(stretched, Second).Take(kneeUp, Second).Take(Psi(), Second);
  std::vector<float> errors;
  visit.PlayUntil([&] {
    std::ranges::copy(visit.client.JointErrors(User, visit.Truth()), std::back_inserter(errors));
    return false;
  });
  // A joint that is not confident counts as infinitely far away, so the median also fails when
  // most joints are lost.
  EXPECT_LT(Median(errors), 95);
  // Fewer than one in twenty may be more than 250 mm off: of 1000 errors, at most 49.
  EXPECT_LT(std::ranges::count_if(errors, [](float error) { return error > 250; }), errors.size() / 20);

  XnSkeletonJointOrientation torso;
  ASSERT_EQ(visit.client.Skeleton().GetSkeletonJointOrientation(User, XN_SKEL_TORSO, torso), XN_STATUS_OK);
  // The trace of a rotation by an angle is 1 + 2 cos(angle), so 2.9 allows a turn of about 18
  // degrees in any direction.
  EXPECT_GT(Trace(torso.orientation), 2.9f) << "he faces the camera";
  XnSkeletonJointOrientation elbow;
  ASSERT_EQ(visit.client.Skeleton().GetSkeletonJointOrientation(User, XN_SKEL_RIGHT_ELBOW, elbow), XN_STATUS_OK);
  const XnVector3D forearm =
      Normalize3(visit.Truth().joints[XN_SKEL_RIGHT_HAND] - visit.Truth().joints[XN_SKEL_RIGHT_ELBOW]);
  // The first column is the joint's x axis, which runs along the right forearm towards the hand. A
  // product of 0.95 between unit vectors again means about 18 degrees.
  EXPECT_GT(Dot(GetColumn(elbow.orientation, 0), forearm), 0.95f);
  XnPoint3D center;
  ASSERT_EQ(visit.client.node.GetCoM(User, center), XN_STATUS_OK);
  EXPECT_LT(Distance3(center, visit.Truth().joints[XN_SKEL_TORSO]), 250);
}

INSTANTIATE_TEST_SUITE_P(, UserNodeSetupTest,
                         testing::Values(CameraAndSettings{"Vga", 640, false, ""},
                                         CameraAndSettings{"Mirrored", 320, true, ""},
                                         CameraAndSettings{"Speed", 320, false, "[Generator]\nPreference=Speed\n"},
                                         CameraAndSettings{"LegsFromContours", 320, false,
                                                           "[FeatureExtractor]\nAddLegDetector3Candidates=1\n"}),
                         [](const auto& setup) { return setup.param.name; });

TEST(UserNodeTest, AHeadThatWasHiddenIsFollowedAgain) {
  TestVisit visit;
  visit.Calibrate();
  const auto isHeadSeen = [&] { return visit.client.Position(User, XN_SKEL_HEAD).fConfidence > 0; };
  visit.scene.boxes = {{0, 2500, 300, 400, 20, 1400}};  // before his face
  visit.Person().Wait(10);
  visit.Play();
  EXPECT_FALSE(isHeadSeen());

  visit.scene.boxes.clear();
  // Walking to both sides shows that the head is really followed and not merely found once.
  visit.Person().Take({}, Second).WalkTo(500, TestVisit::DistanceMm).WalkTo(-500, TestVisit::DistanceMm);
  int framesWithoutHead = 0;
  visit.PlayUntil([&] {
    framesWithoutHead += !isHeadSeen();
    return false;
  });
  // These few frames are what finding the head again may take.
  EXPECT_LE(framesWithoutHead, 5);
}

TEST(UserNodeTest, WhoeverPassesBehindSomebodyIsNotTurnedRound) {
  TestVisit visit;
  visit.Calibrate();
  Person other(2300, 2000);
  // He stands a metre nearer to the camera than the visitor. His timeline, too, first has to catch
  // up with the frames already played.
  visit.scene.people.push_back(other.Wait(visit.frame).WalkTo(600, 2000).Wait(10));
  // The visitor stands still until the other has arrived, then walks past behind him. Seen from
  // the camera, somebody at 600 and 2000 mm covers the point at 900 and 3000 mm, which lies on the
  // way from 0 to 1500.
  visit.Person().Take({}, visit.scene.people[1].Length() - visit.frame).WalkTo(1500, TestVisit::DistanceMm);
  const auto isFollowed = [&] { return visit.client.Position(User, XN_SKEL_TORSO).fConfidence > 0; };
  // He has to be lost at some point, or the test would say nothing about finding him again.
  ASSERT_TRUE(visit.PlayUntil([&] { return !isFollowed(); }));
  visit.Play();
  ASSERT_TRUE(isFollowed());
  const auto distanceFrom = [&](XnSkeletonJoint joint) {
    return Distance3(visit.client.Position(User, XN_SKEL_LEFT_SHOULDER).position, visit.Truth().joints[joint]);
  };
  // The reported left shoulder must be nearer to the true left than to the true right one; a
  // skeleton found back to front would have them exchanged.
  EXPECT_LT(distanceFrom(XN_SKEL_LEFT_SHOULDER), distanceFrom(XN_SKEL_RIGHT_SHOULDER));
}

TEST(UserNodeTest, CalibratesTheConfiguredBodyWhenNoneIsMeasured) {
  TestRegistry registry;
  registry.CopyModule("UlvBody");  // which keeps these settings as long as it is loaded
  registry.Configure("FeatureExtraction.ini",
                     "[FeatureExtractor]\nUseFixedLengthSkeleton=1\nAutoBodyParameters=0\n"
                     "[BodyParameters]\nUpperArmLength=222\n");
  TestVisit visit;
  visit.Calibrate();
  // The distance between the two joints is the length of the upper arm, which must be the
  // configured 222 mm whatever the visitor's own arm measures.
  EXPECT_NEAR(Distance3(visit.client.Position(User, XN_SKEL_LEFT_SHOULDER).position,
                        visit.client.Position(User, XN_SKEL_LEFT_ELBOW).position),
              222, 1);
}

TEST(UserNodeTest, TrackingStartsAgainWhereTheUserIsThen) {
  TestVisit visit;
  visit.Calibrate();
  ASSERT_EQ(visit.client.Skeleton().StopTracking(User), XN_STATUS_OK);
  // Stopping twice is an error, as nothing is tracked any more.
  EXPECT_EQ(visit.client.Skeleton().StopTracking(User), XN_STATUS_ERROR);
  const auto isConfident = [&] { return visit.client.Position(User, XN_SKEL_TORSO).fConfidence > 0; };
  visit.Person().Take({}, 15).WalkTo(1000, TestVisit::DistanceMm).Wait(20);
  // He walks a metre aside meanwhile, and in none of these frames may the torso be confident.
  EXPECT_FALSE(visit.PlayUntil(isConfident));

  // No new calibration is needed: the old one outlives the stop.
  ASSERT_EQ(visit.client.Skeleton().StartTracking(User), XN_STATUS_OK);
  visit.Person().Wait(10);
  ASSERT_TRUE(visit.PlayUntil(isConfident));
  // A tracker that went on from where it had stopped would be about 1000 mm off.
  EXPECT_LT(Distance3(visit.client.Position(User, XN_SKEL_TORSO).position, visit.Truth().joints[XN_SKEL_TORSO]), 120);
}

TEST(UserNodeTest, SmallFramesHaveUsersButNoSkeletons) {
  TestRegistry registry;
  registry.Configure("FeatureExtraction.ini", "[FeatureExtractor]\nAlwaysRunCalibration=1\n");
  TestVisit visit;
  visit.Calibrate();
  // The scene and the depth node have to change together, so that the frames rendered have the
  // size the node announces.
  visit.scene.camera.columns = 160;
  visit.scene.camera.rows = 120;
  const XnMapOutputMode mode{160, 120, 30};
  ASSERT_EQ(visit.camera.depth.SetGeneralProperty(XN_PROP_MAP_OUTPUT_MODE, sizeof mode, &mode), XN_STATUS_OK);
  visit.Person().Wait(5);
  visit.Play();

  XnPoint3D center;
  ASSERT_EQ(visit.client.node.GetCoM(User, center), XN_STATUS_OK);
  EXPECT_NEAR(center.Z, TestVisit::DistanceMm, 150);
  // The calibration made at the larger size is gone, and neither a pose nor a new calibration can
  // be asked for, even with AlwaysRunCalibration set.
  EXPECT_FALSE(visit.client.Skeleton().IsCalibrated(User));
  EXPECT_EQ(visit.client.Poses().StartPoseDetection("Psi", User), XN_STATUS_ERROR);
  EXPECT_EQ(visit.client.Skeleton().RequestCalibration(User, TRUE), XN_STATUS_ERROR);
}

TEST(UserNodeTest, AnUpdateInsideACallbackIsRefusedAndHarmsNothing) {
  TestVisit visit;
  int updates = 0;
  const auto updateAfter = [&](auto& answer) {
    // The old answer is captured by value, because the variable it came from is overwritten here;
    // by reference, the new answer would call itself without end. The parameter pack lets one
    // wrapper serve all three signatures.
    answer = [&, answer](auto... event) {
      answer(event...);
      visit.camera.Feed(visit.scene.Render(visit.frame++));
      EXPECT_NE(visit.camera.context.WaitAndUpdateAll(), XN_STATUS_OK);
      ++updates;
    };
  };
  updateAfter(visit.client.onNewUser);
  updateAfter(visit.client.onPose);
  updateAfter(visit.client.onComplete);
  visit.Calibrate();
  // A new user, a pose and a completion each come at least once on the way to tracking.
  EXPECT_GE(updates, 3);
  EXPECT_LT(Median(visit.client.JointErrors(User, visit.Truth())), 95);
}

TEST(UserNodeTest, AnUpdateInsideTheEventOfARequestMayLoseThatUser) {
  TestVisit visit;
  visit.Calibrate();
  // An unforced request for a calibrated user sends its event from within the call and not from an
  // update, so an update is accepted here. Frame 0 shows the room before he came, and he is lost
  // while his own request is still running.
  visit.client.onComplete = [&](XnUserID, XnCalibrationStatus) { visit.camera.Show(visit.scene.Render(0)); };
  EXPECT_EQ(visit.client.Skeleton().RequestCalibration(User, FALSE), XN_STATUS_OK);
  EXPECT_THAT(visit.client.events, ElementsAre("complete 1 0", "lost 1"));
}

TEST(UserNodeTest, SaysSoWhenANewerNodeHasTakenAnotherCamera) {
  TestVisit first;
  first.Step();
  TestVisit second;
  second.Calibrate();
  // The second visit has created its node since the first step, so the first camera can no longer
  // be served and showing a frame throws.
  EXPECT_THROW(first.Step(), std::runtime_error);
  EXPECT_THAT(first.client.events, IsEmpty());
}

TEST(UserNodeTest, HasTheViewPointOfItsSceneNodeAndItsCamera) {
  TestCamera camera;
  TestUserClient client(camera);
  xn::SceneAnalyzer scene;
  ASSERT_EQ(camera.context.FindExistingNode(XN_NODE_TYPE_SCENE, scene), XN_STATUS_OK);
  xn::AlternativeViewPointCapability viewPoint = client.node.GetAlternativeViewPointCap();
  EXPECT_TRUE(viewPoint.IsViewPointSupported(scene));
  EXPECT_TRUE(viewPoint.IsViewPointAs(scene));
  EXPECT_TRUE(viewPoint.IsViewPointAs(camera.depth));
  EXPECT_FALSE(viewPoint.IsViewPointAs(camera.device));
}

TEST(UserNodeTest, ProfilesChooseTheJoints) {
  TestCamera camera;
  TestUserClient client(camera);
  // The count goes in as the room in the array and comes back as the number of joints written.
  // With room for 3, just the first three are returned.
  const auto activeJoints = [&](XnUInt16 count = 24) {
    XnSkeletonJoint joints[24];
    client.Skeleton().EnumerateActiveJoints(joints, count);
    return std::vector<int>(joints, joints + count);
  };
  EXPECT_THAT(activeJoints(3), ElementsAre(1, 2, 3));
  // The upper nine and the lower six together make up all 15 joints. The last entry leaves none
  // active, on which the checks after the loop rely.
  const std::pair<XnSkeletonProfile, std::vector<int>> profiles[] = {
      {XN_SKEL_PROFILE_UPPER, {1, 2, 3, 6, 7, 9, 12, 13, 15}},
      {XN_SKEL_PROFILE_LOWER, {17, 18, 20, 21, 22, 24}},
      {XN_SKEL_PROFILE_HEAD_HANDS, {1, 9, 15}},
      {XN_SKEL_PROFILE_NONE, {}}};
  for (const auto& [profile, joints] : profiles) {
    ASSERT_EQ(client.Skeleton().SetSkeletonProfile(profile), XN_STATUS_OK);
    EXPECT_EQ(activeJoints(), joints);
  }
  // The wrist is in none of the profiles and cannot be switched on by itself either.
  EXPECT_EQ(client.Skeleton().SetJointActive(XN_SKEL_LEFT_WRIST, TRUE), XN_STATUS_ERROR);
  XnSkeletonJointTransformation joint;
  EXPECT_EQ(client.Skeleton().GetSkeletonJoint(User, XN_SKEL_HEAD, joint), XN_STATUS_ERROR);
  EXPECT_EQ(client.Skeleton().SetJointActive(XN_SKEL_HEAD, TRUE), XN_STATUS_OK);
  EXPECT_EQ(client.Skeleton().GetSkeletonJoint(User, XN_SKEL_HEAD, joint), XN_STATUS_OK) << "though nobody is there";
  EXPECT_EQ(joint.position.fConfidence + joint.orientation.fConfidence, 0);
}

TEST(UserNodeTest, PropertiesAreSetBeforeTheStart) {
  TestCamera camera;
  xn::UserGenerator node;
  // Only the node is made here, without a client, so nothing has been started yet.
  ASSERT_EQ(CreateUserNode(node, camera.context), XN_STATUS_OK);
  // The last ones are the defaults, which later nodes find.
  const std::pair<const char*, XnUInt64> properties[] = {
      {"SkeletonFixedLength", 1}, {"SkeletonFixedLength", 0}, {"SkeletonHeuristics", 0}, {"SkeletonHeuristics", 255}};
  for (const auto& [name, value] : properties) {
    EXPECT_EQ(node.SetIntProperty(name, value), XN_STATUS_OK);
    // None of the properties is set to 99, so a read that wrote nothing is noticed.
    XnUInt64 readBack = 99;
    EXPECT_EQ(node.GetIntProperty(name, readBack), XN_STATUS_OK);
    EXPECT_EQ(readBack, value) << name;
  }
}

TEST(UserNodeTest, APropertyWithoutANameIsAnError) {
  TestCamera camera;
  TestUserClient client(camera);
  xn::SceneAnalyzer scene;
  xn::GestureGenerator gestures;
  Check(camera.context.FindExistingNode(XN_NODE_TYPE_SCENE, scene), "scene");
  Check(camera.context.FindExistingNode(XN_NODE_TYPE_GESTURE, gestures), "gestures");
  XnUInt64 value = 0;
  for (const xn::ProductionNode& node : std::initializer_list<xn::ProductionNode>{client.node, scene, gestures})
    EXPECT_EQ(node.GetIntProperty(nullptr, value), XN_STATUS_NULL_INPUT_PTR) << node.GetName();
  EXPECT_EQ(client.node.SetIntProperty(nullptr, 1), XN_STATUS_NULL_INPUT_PTR);
  EXPECT_EQ(client.node.GetGeneralProperty(nullptr, sizeof value, &value), XN_STATUS_NULL_INPUT_PTR);
  EXPECT_EQ(scene.SetIntProperty(nullptr, 1), XN_STATUS_NULL_INPUT_PTR);
  EXPECT_EQ(scene.SetStringProperty(nullptr, ""), XN_STATUS_NULL_INPUT_PTR);
}

TEST(UserNodeTest, PropertiesAndSmoothing) {
  TestVisit visit;
  xn::UserGenerator& node = visit.client.node;
  const auto trackerType = [&] {
    // The property takes the user in the same variable in which it returns the value. A failed
    // read would leave 1, which none of the checks expects.
    XnUInt64 value = User;
    node.GetIntProperty("SkeletonTrackerType", value);
    return value;
  };
  // The same user gives 255 before he has come, 254 once he is there without a calibration, and 0
  // when he is tracked.
  EXPECT_EQ(trackerType(), 255u);
  visit.Play();
  EXPECT_EQ(trackerType(), 254u);
  visit.Calibrate();
  EXPECT_EQ(trackerType(), 0u);
  EXPECT_EQ(node.SetIntProperty("SkeletonFixedLength", 1), XN_STATUS_ERROR) << "after the start";
  EXPECT_EQ(node.SetIntProperty("SkeletonHeuristics", 1), XN_STATUS_ERROR);
  EXPECT_NE(visit.client.Skeleton().SetSmoothing(NAN), XN_STATUS_OK);

  // How far the hand lags behind while the arms come down.
  const auto lag = [&](float smoothing) {
    visit.client.Skeleton().SetSmoothing(smoothing);
    visit.Person().Take(Psi(), Second).Take({}, 15);
    // Stops four frames before the end, with the arms still on their way down or only just
    // arrived, when a delay shows most.
    visit.PlayUntil([&] { return visit.frame == visit.Person().Length() - 4; });
    // Positive when the reported hand is still above the true one.
    return visit.client.Position(User, XN_SKEL_LEFT_HAND).position.Y - visit.Truth().joints[XN_SKEL_LEFT_HAND].Y;
  };
  // Measured first and kept, since each call leaves its own smoothing behind.
  const float lagWithoutSmoothing = lag(0);
  EXPECT_GT(lag(0.9f), lagWithoutSmoothing + 200);
  visit.client.Skeleton().SetSmoothing(0.5f);
}

}  // namespace
