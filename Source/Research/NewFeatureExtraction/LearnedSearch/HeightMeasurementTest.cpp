/*
 * Measures simulated people of known height from their true skeletons, then spoils the pose, the
 * picture or the floor to see when MeasureHeight refuses. An absent result is read as 0 where a
 * height is expected, so a refusal fails those checks too. The last test feeds CalibrationHistory
 * and follows its mean as old heights drop out.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/HeightMeasurement.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"

namespace {

using namespace Simulation;

PoseWithOrientations TrueSkeleton(const TestTrackerScene& test) {
  PoseWithOrientations skeleton;
  skeleton.pose = test.TruePose();
  return skeleton;
}

std::optional<float> Measure(TestTrackerScene& test) {
  const TrackerFrame frame = test.Show(20);
  return MeasureHeight(frame, TrueSkeleton(test));
}

TEST(HeightMeasurementTest, GivesTheHeightOfSomebodyWhoStands) {
  for (const float height : {1250.0f, 1750.0f, 1950.0f}) {
    TestTrackerScene test(Person(200, 3300, height));
    test.scene.camera.pitch = -3;
    EXPECT_NEAR(Measure(test).value_or(0), height, 30);
  }
}

TEST(HeightMeasurementTest, RefusesWhatWouldGiveAWrongHeight) {
  Pose kneesBent, handAtHead;
  // Each part of the leg has a cosine of about 0.85 to the upright torso, below the 0.9 that is
  // required.
  kneesBent.legs[Left] = kneesBent.legs[Right] = {{0, -0.85f, 0.53f}, {0, -0.85f, -0.53f}};
  handAtHead.arms[Left] = {{0.6f, 0.8f, 0}, {-0.4f, 0.9f, 0}};
  for (const Pose& pose : {kneesBent, handAtHead}) {
    TestTrackerScene test(Person(0, 3300).Take(pose, 30));
    EXPECT_EQ(Measure(test), std::nullopt);
  }

  TestTrackerScene cut(Person(0, 2500, 1950));
  const TrackerFrame frame = cut.Show(0);
  PoseWithOrientations skeleton = TrueSkeleton(cut);
  // The false head lies on a visible surface with a depth jump above it, so only the early check
  // for a user cut off at the top can refuse it.
  skeleton.pose.head = skeleton.GetShoulder(LeftSide).position + XnVector3D{20, -30, 0};
  EXPECT_EQ(MeasureHeight(frame, skeleton), std::nullopt) << "a head on the shoulder, as the real one is cut off";
}

TEST(HeightMeasurementTest, AHoleInTheHeadIsNotItsTop) {
  TestTrackerScene test(Person(0, 3300));
  const WorldPointConverter& converter = *test.Show(0).levels[QVGA].converter;
  PoseWithOrientations skeleton = TrueSkeleton(test);
  // The head lies in one pixel, and the walk to its top starts from the next.
  XnPoint3D& head = skeleton.pose.head;
  const Pixel pixel = converter.ProjectTruncated(head);
  // The fractions 0.75 and 0.25 round to the next column and the same row, which is where
  // FindHeadTop starts.
  head =
      converter.ProjectiveToRealWorld(static_cast<float>(pixel.x) + 0.75f, static_cast<float>(pixel.y) + 0.25f, head.Z);
  EXPECT_NEAR(MeasureHeight(test.Show(0), skeleton).value_or(0), 1750, 50);

  const Frame& picture = test.scene.Render(0);
  std::vector<uint16_t> depth = picture.depth;
  // Only the starting pixel of the walk loses its depth; the pixel that holds the head keeps its
  // own.
  depth[pixel.y * converter.Width() + pixel.x + 1] = 0;
  EXPECT_EQ(MeasureHeight(test.Show(depth, picture.labels), skeleton), std::nullopt);
}

TEST(HeightMeasurementTest, TheSolesStandInForAFloorThatIsMissingOrElsewhere) {
  TestTrackerScene test(Person(0, 3300));
  const TrackerFrame shown = test.Show(0);
  PoseWithOrientations skeleton = TrueSkeleton(test);
  const auto measureOn = [&](const TrackerFloor& floor) {
    return MeasureHeight({shown.id, shown.timestamp, shown.workLevel, shown.levels, shown.store, shown.sceneLabels,
                          shown.edges, floor, shown.user, shown.body},
                         skeleton);
  };
  // The head is 2150 mm above this floor but 1750 mm above the soles. The difference of 400
  // exceeds a tenth of 2150, so the two disagree.
  const TrackerFloor lower{true, shown.floor.point - XnVector3D{0, 400, 0}, shown.floor.normal};
  EXPECT_NEAR(measureOn({}).value_or(0), 1750, 50);
  EXPECT_NEAR(measureOn(lower).value_or(0), 1750, 50);

  // The ankle now lies beside the leg, where no matching surface is seen, so this foot yields no
  // sole.
  skeleton.pose.legs[LeftSide].end.X -= 150;
  EXPECT_EQ(measureOn(lower), std::nullopt) << "one foot against the floor";
  skeleton.pose.legs[RightSide].end.X += 150;
  // Without soles a valid floor is taken at its word, hence 1750 + 400.
  EXPECT_NEAR(measureOn(lower).value_or(0), 2150, 30);
  EXPECT_EQ(measureOn({}), std::nullopt);
}

TEST(CalibrationHistoryTest, AnswersFromEightMeasurementsOnAndForgetsOldOnes) {
  TestTrackerScene test(Person(0, 3300, 1400));
  CalibrationHistory history;
  const auto add = [&](int count) {
    const TrackerFrame frame = test.Show(0);
    for (int i = 0; i < count; ++i)
      history.AddLbsHeightMeasurement(frame, TrueSkeleton(test));
  };
  add(7);
  EXPECT_EQ(history.Height(), std::nullopt);
  add(1);
  EXPECT_NEAR(history.Height().value_or(0), 1400, 30);
  test.scene.people[0] = Person(0, 3300, 1800);
  add(8);
  // Eight heights of 1400 and eight of 1800 have a mean of 1600.
  EXPECT_NEAR(history.Height().value_or(0), 1600, 30);
  // The history holds 30 heights, so 8 + 22 of the new ones push out the last of 1400.
  add(22);
  EXPECT_NEAR(history.Height().value_or(0), 1800, 30);
}

}  // namespace
