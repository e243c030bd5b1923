/*
 * Runs the whole calibration on simulated people: each frame is rendered, turned into contours by
 * a SegmentGraph and given to Calibration. PosingPerson holds the scene, the graph and a frame
 * counter together, so that the contours always belong to the frame they are passed with. The
 * tests check how soon a measurement is accepted, how near it comes to the simulated body, and
 * which body is final when a height is given. Odd poses, hidden limbs and random pictures show
 * what is refused or replaced.
 */
#include "Research/NewFeatureExtraction/Calibration/Calibration.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <random>
#include <sstream>

#include "Research/NewFeatureExtraction/Model/CalibrationData.h"
#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"
#include "Research/NewFeatureExtraction/Model/TrackerDebugLog.h"
#include "Research/NewFeatureExtraction/Silhouette/SegmentGraph.h"
#include "SensorUtilities/Files/TestFile.h"

namespace {

using Simulation::Person;
using Simulation::Pose;
using Simulation::Psi;
using Method = UpperBody::Method;

// Measuring starts at this frame, so the movement into the pose is not part of a test.
constexpr int ArmsUp = 15;  // the frame from which a person holds his pose

Pose WithArms(const Simulation::Limb& arm) {
  Pose pose;
  pose.arms = {arm, arm};
  return pose;
}

// Whether the shoulders have their usual share of the height, as when either was made from the other.
bool HasUsualShoulders(const BodyParameters& body) {
  return std::abs(body.shoulderWidth - BodyProportions::ShoulderWidth * body.height) < 0.01f;
}

// One person in front of the camera, who holds a pose.
struct PosingPerson {
  explicit PosingPerson(Person person, const Pose& pose = Psi()) : test(person.Take(pose, 100)) {
    test.scene.sensor.noise = 0.5f;
  }

  // Shows the next frame and measures it. The frame is built anew from the seen one because its
  // floor may have to be replaced by an empty one.
  Calibration::Result Measure(Calibration& calibration) {
    const TrackerFrame seen = test.Show(ArmsUp + frames++);
    const TrackerFloor noFloor;
    const TrackerFrame frame{seen.id,    seen.timestamp,   seen.workLevel, seen.levels,
                             seen.store, seen.sceneLabels, seen.edges,     knowsFloor ? seen.floor : noFloor,
                             seen.user,  seen.body};
    return calibration.EstimateFromFrames(frame, graph.Update(frame, nullptr));
  }
  bool Calibrate(Calibration& calibration) {
    // The limit counts all frames of this person, also those measured before the call, so a
    // calibration that never converges ends the loop.
    while (frames < 30 && !calibration.IsMeasurementAccepted())
      Measure(calibration);
    return calibration.IsMeasurementAccepted();
  }

  TestTrackerScene test;
  SegmentGraph graph{true};
  bool knowsFloor = true;
  int frames = 0;
};

TEST(CalibrationTest, MeasuresPeopleWhoHoldThePose) {
  struct Case {
    const char* name;
    Person person;
    CalibrationSettings settings = {};
    bool knowsFloor = true;
    float pitch = 0;
  };
  CalibrationSettings plain;
  // Both settings are turned away from what the other cases use, so that the path without contour
  // refinement and with clamped elbows is measured too.
  plain.ImproveLimbs = false;
  plain.ClampElbow = true;
  const Case cases[] = {
      {"man", Person(0, 3000)},
      {"woman aside", Person(500, 2700, 1650)},
      {"child", Person(-300, 3000, 1250)},
      {"turned", Person(0, 3000).Do(1, [](Simulation::Stance& stance, int) { stance.heading = 20; })},
      {"camera tilted", Person(0, 3500), {}, true, -8},
      {"no floor", Person(0, 3000), {}, false},
      {"other settings", Person(0, 3000), plain},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    PosingPerson user(c.person);
    user.knowsFloor = c.knowsFloor;
    user.test.scene.camera.pitch = c.pitch;
    Calibration calibration(c.settings, 0);
    ASSERT_TRUE(user.Calibrate(calibration));
    // The history holds 6 frames and starts with one empty record, so it is full after 5. The
    // estimate must then be 6 frames old, which gives 11, and it has to converge at the first
    // judgement.
    EXPECT_EQ(user.frames, 11);  // five for an estimate, and six more

    // This twelfth frame comes after acceptance and shows that the pose is still judged.
    const Calibration::Result result = user.Measure(calibration);
    EXPECT_EQ(result.failureBits, 0u);
    EXPECT_EQ(result.method, Method::Arms);
    // All twelve frames count as held, and a thirteenth has not been seen.
    EXPECT_TRUE(calibration.Pose().IsHeldIn(12, true));
    EXPECT_FALSE(calibration.Pose().IsHeldIn(13, true));
    // The measured width was kept and not replaced by the one that SetFromHeight derives.
    EXPECT_FALSE(HasUsualShoulders(calibration.Estimate()));
    EXPECT_NEAR(calibration.Estimate().height, c.person.Height(), 40);
    EXPECT_NEAR(calibration.Estimate().shoulderWidth, user.test.body.shoulderWidth, 35);
  }
}

TEST(CalibrationTest, TellsWhatIsWrongWithOtherPoses) {
  struct Case {
    const char* name;
    Pose pose;
    bool lenient;
    uint32_t failure;
  };
  Pose oneArm = Psi();
  oneArm.arms[Simulation::Left] = Pose::Hanging;
  // With ArmProb no upper body was found, so the pose is not judged at all. In the last two cases
  // it was found, but the arms are wrong. "lenient" is whether the calibration pose still accepts
  // what the selection pose refuses.
  const Case cases[] = {
      {"arms down", {}, false, CalibrationFailure::ArmProb},
      {"one arm", oneArm, false, CalibrationFailure::ArmProb},
      {"arms out", WithArms({{1, 0, 0}, {1, 0, 0}}), false, CalibrationFailure::ArmProb},
      {"forearms nearly level", WithArms({{1, -0.3f, 0}, {1, 0.45f, 0}}), true, CalibrationFailure::PoseFailure},
      {"elbows too high", WithArms({{1, 0.75f, 0}, {-0.1f, 1, 0}}), false, CalibrationFailure::PoseFailure},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    PosingPerson user(Person(0, 3500), c.pose);
    Calibration calibration({}, 0);
    // One frame is enough, as failures are told for each frame alone.
    EXPECT_EQ(user.Measure(calibration).failureBits, c.failure);
    EXPECT_EQ(calibration.Pose().IsInCalibrationPose, c.lenient);
    EXPECT_FALSE(calibration.Pose().IsInUserSelectionPose);
  }
}

TEST(CalibrationTest, FindsTheShouldersFromTheHeadWhenTheUpperArmsAreHidden) {
  PosingPerson user(Person(0, 3000));
  // The boxes stand half a metre nearer to the camera than the person, one on each side.
  for (const float x : {-200.0f, 200.0f})
    user.test.scene.boxes.push_back({.x = x, .z = 2500, .width = 120, .height = 1500, .depth = 20});
  Calibration calibration({}, 0);
  // This frame also counts towards the 30 that Calibrate allows.
  EXPECT_EQ(user.Measure(calibration).method, Method::ArmsAndHead);
  ASSERT_TRUE(user.Calibrate(calibration));
  EXPECT_NEAR(calibration.Estimate().height, 1750, 40);
  // The tolerance is wider than the 35 mm for shoulders that were found from the arms alone.
  EXPECT_NEAR(calibration.Estimate().shoulderWidth, user.test.body.shoulderWidth, 50);
}

TEST(CalibrationTest, AUserWhoIsCutByTheFrameIsMeasuredByHisShoulders) {
  struct Case {
    const char* name;
    float cameraHeight, z;
    bool knowsFloor;
  };
  // The first person keeps a floor to measure his height from; the second has none.
  const Case cases[] = {{"at the top", 800, 2700, true}, {"at the knees, without a floor", 1400, 2200, false}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    PosingPerson user(Person(0, c.z));
    user.test.scene.camera.height = c.cameraHeight;
    user.knowsFloor = c.knowsFloor;
    Calibration calibration({}, 0);
    ASSERT_TRUE(user.Calibrate(calibration));
    EXPECT_EQ(user.graph.Result().cutAtTop, c.knowsFloor);
    // Without a floor the height itself is made from the shoulder width, so the two have exactly
    // the usual share. With one they are measured apart.
    EXPECT_EQ(HasUsualShoulders(calibration.Estimate()), !c.knowsFloor);
    EXPECT_NEAR(calibration.Estimate().height, 1750, 70);
  }
}

TEST(CalibrationTest, AHeightThatDoesNotGoWithTheShouldersIsReplaced) {
  PosingPerson user(Person(0, 3000));
  user.knowsFloor = false;
  // The box stands in front of the person, and there is no floor that could tell how far down he
  // goes.
  user.test.scene.boxes.push_back({.x = 0, .z = 2500, .width = 1500, .height = 600, .depth = 100});
  Calibration calibration({}, 0);
  ASSERT_TRUE(user.Calibrate(calibration));
  // The new height is the width divided by the usual share, and the width itself is kept, so the
  // share must now be exact.
  EXPECT_TRUE(HasUsualShoulders(calibration.Estimate()));
  EXPECT_NEAR(calibration.Estimate().height, 1750, 70);
}

TEST(CalibrationTest, KeepsAnAcceptedBodyUntilItIsReset) {
  Calibration calibration({}, 0);
  ASSERT_TRUE(PosingPerson(Person(0, 3000, 1750)).Calibrate(calibration));
  PosingPerson second(Person(0, 3000, 1400));
  // Twelve frames would be enough for a new measurement, which takes eleven, so only the earlier
  // acceptance keeps the first body.
  for (int i = 0; i < 12; ++i)
    second.Measure(calibration);
  EXPECT_NEAR(calibration.Estimate().height, 1750, 40);

  calibration.Reset();
  // The second person goes on from his thirteenth frame and needs eleven more, which stays within
  // the limit of 30.
  ASSERT_TRUE(second.Calibrate(calibration));
  EXPECT_NEAR(calibration.Estimate().height, 1400, 40);
}

TEST(CalibrationTest, AGivenHeightGoesBeforeTheMeasuredAndTheConfiguredBody) {
  BodyParameters configured, measured, overridden, expected;
  expected.SetFromHeight(1650);
  // Without a given height the model is only logged and stays as it was configured.
  Calibration({}, 0).FinalizeConfiguredBody(configured);
  EXPECT_EQ(configured, BodyParameters{});
  // No frame has been measured here, so the body comes from the height alone.
  Calibration({}, 1650).FinalizeConfiguredBody(overridden);
  EXPECT_EQ(overridden, expected);

  // The person measured is about 100 mm taller than the given height, and none of his sizes may
  // show in the result, not even his shoulders.
  Calibration calibration({}, 1650);
  ASSERT_TRUE(PosingPerson(Person(0, 3000)).Calibrate(calibration));
  calibration.FinalizeMeasuredBody("", measured);
  EXPECT_EQ(measured, expected);
}

TEST(CalibrationTest, WritesTheBodyBesideTheRecordingOnlyWhileTheLogIsOpen) {
  // A given height makes every printed size exact, whatever the noise in the frames.
  Calibration calibration({}, 1600);
  ASSERT_TRUE(PosingPerson(Person(0, 3000)).Calibrate(calibration));
  const TestFile log("");
  // The recording is named like the log with ".oni" added, and ".calib" takes the place of that
  // ending.
  const std::string bodyFile = log.Path() + ".calib";
  const auto contents = [](const std::string& path) {
    return (std::ostringstream() << std::ifstream(path).rdbuf()).str();
  };
  BodyParameters model;
  calibration.FinalizeMeasuredBody(log.Path() + ".oni", model);
  // The first call comes before the log is opened and must leave no file.
  EXPECT_FALSE(std::filesystem::exists(bodyFile));

  TrackerDebugLog::Open(log.Path().c_str());
  calibration.FinalizeMeasuredBody(log.Path() + ".oni", model);
  // Closing writes out what is still buffered, so the log can be read back.
  TrackerDebugLog::Stream().close();
  EXPECT_THAT(contents(log.Path()),
              testing::StartsWith("Body parameters finalized:\nBody Parameters:\nheight = 1600\n"));
  EXPECT_EQ(contents(bodyFile),
            "Height: 1600\nShoulderWidth: 293.6\nHipWidth: 192\nTorsoHeight: 416\nHeadHeight: 218\nUpperArm: 272\n"
            "ForeArm: 272\nUpperLeg: 416\nLowerLeg: 400\n");
  // The log's TestFile was not given this path, so the file is removed here.
  std::filesystem::remove(bodyFile);
}

TEST(CalibrationTest, NobodyAndHeapsOfRectanglesAreNotMeasured) {
  TestTrackerScene test(Person(0, 3000));
  SegmentGraph graph(true);
  Calibration calibration({}, 0);
  // The fixed seed draws the same pictures in every run.
  std::mt19937 random(1);
  // The number of rectangles grows from 0 to 590 over 60 frames, all given to one calibration, so
  // its history fills and could mature.
  for (int rectangles = 0; rectangles < 600; rectangles += 10) {
    Array2D<uint16_t> depth(240, 320, 0), labels(240, 320, 0);
    for (int i = 0; i < rectangles; ++i) {
      const auto draw = [&](int range) { return static_cast<int>(random() % range); };
      const int x = draw(320), y = draw(240);
      // A rectangle may reach over the right or lower edge and is cut there.
      const Rect2D area = Rect2D{x, y, x + draw(20), y + draw(60)}.ClippedTo(Rect2D::Whole(320, 240));
      // Every twentieth rectangle gets a depth of 0 or 1. The others go up to 9999 in one frame
      // and 1999 in the next, by turns.
      depth.Fill(area, static_cast<uint16_t>(i % 20 == 0 ? draw(2) : draw(rectangles % 20 == 0 ? 10000 : 2000)));
      // About one rectangle in four clears the label and so cuts holes into the user.
      labels.Fill(area, draw(4) != 0);
    }
    const TrackerFrame frame = test.Show({depth.begin(), depth.end()}, {labels.begin(), labels.end()});
    const uint32_t failures = calibration.EstimateFromFrames(frame, graph.Update(frame, nullptr)).failureBits;
    // Only the first picture is empty; any later one has to give a user with a center.
    EXPECT_EQ((failures & CalibrationFailure::NoUser) != 0, rectangles == 0);
  }
  EXPECT_FALSE(calibration.IsMeasurementAccepted());
}

}  // namespace
