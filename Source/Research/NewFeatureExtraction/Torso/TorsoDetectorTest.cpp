#include "Research/NewFeatureExtraction/Torso/TorsoDetector.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Torso/TestTorsoScene.h"
#include "SensorUtilities/Geometry/TestMatrix3x3.h"

namespace {

using Figure = TestTorsoScene::Figure;

// A user made of flat rectangles, given at 160x120, at 3 m, where a pixel covers 21 mm. Nothing of him is narrow.
const TorsoDetection& DetectInRectangles(TestTorsoScene& test, std::initializer_list<Rect2D> rectangles) {
  std::vector<uint16_t> depth(320 * 240, 4000), labels(depth.size());
  for (const Rect2D& rectangle : rectangles) {
    for (int i = 0; i < std::ssize(depth); ++i) {
      if (rectangle.Contains(i % 320 / 2, i / 320 / 2)) {
        depth[i] = 3000;
        labels[i] = TestTrackerScene::UserId;
      }
    }
  }
  test.tracker.body = {};
  test.detector.DetectFromSilhouette(test.tracker.Show(depth, labels), {Array2D<uint8_t>(120, 160, 0), {}});
  return test.detector.Result();
}

TEST(TorsoDetectorTest, BothFormsFindTheChestAndWhereItFaces) {
  for (const Figure& figure : {Figure{}, {.pose = {}}, {.x = -500, .height = 1650, .heading = 25}, {.girth = 1.3f}}) {
    TestTorsoScene test(figure);
    const Frame3D& truth = test.skeleton.pose.torso;
    const TorsoDetection& found = test.detector.Result();
    for (const bool fromSkeleton : {false, true}) {
      SCOPED_TRACE(testing::Message() << figure.x << ' ' << figure.girth << ' ' << fromSkeleton);
      if (fromSkeleton) test.DetectFromSkeleton();
      const XnVector3D offset = found.position - truth.origin;
      EXPECT_NEAR(offset.X, 0, 45);
      EXPECT_NEAR(offset.Y, 0, 100);
      EXPECT_NEAR(offset.Z, -125, 75);
      EXPECT_GT(Dot(found.frame.Axis(2), truth.Axis(2)), 0.95);
      EXPECT_NEAR(Determinant(found.frame.orientation), 1, 1e-3);
    }
  }
}

TEST(TorsoDetectorTest, ASkeletonTakesHangingArmsOffTheTorso) {
  TestTorsoScene test({.pose = {}});
  const WorldPointConverter& converter = *test.frame->levels[QQVGA].converter;
  const TorsoDetection& found = test.detector.Result();
  const auto isTorso = [&](const XnPoint3D& point) {
    const Pixel pixel = converter.ProjectTruncated(point);
    return found.mask(pixel.x, pixel.y) != 0;
  };
  const LimbPose& arm = test.skeleton.pose.arms[LeftSide];
  ASSERT_TRUE(isTorso(Midpoint(arm.root, arm.middle))) << "the silhouette cannot tell";

  test.DetectFromSkeleton();
  EXPECT_FALSE(isTorso(Midpoint(arm.root, arm.middle)));
  EXPECT_FALSE(isTorso(test.skeleton.pose.head));
  EXPECT_TRUE(isTorso(test.skeleton.pose.torso.origin));
}

TEST(TorsoDetectorTest, ASkeletonThatIsElsewhereFindsNothing) {
  for (const XnVector3D& error : {XnVector3D{1500, 0, 0}, {0, 0, 500}, {1e20f, 0, -1e20f}}) {
    TestTorsoScene test({});
    for (const int side : BothSides) {
      test.skeleton.pose.arms[side].root += error;
      test.skeleton.pose.legs[side].root += error;
    }
    test.DetectFromSkeleton();
    EXPECT_TRUE(test.detector.Result().box.IsEmpty()) << error;
  }
}

TEST(TorsoDetectorTest, TheScanTakesATorsosLengthFromTheHeightOfTheShoulders) {
  TestTorsoScene test({});
  // 1600 mm are 76 rows and 800 mm are 38.
  EXPECT_EQ(DetectInRectangles(test, {{70, 5, 90, 110}}).box, (Rect2D{70, 34, 90, 71}));
  EXPECT_EQ(DetectInRectangles(test, {{70, 40, 90, 44}, {70, 50, 90, 110}}).box.maxY, 82) << "an early gap is skipped";
  EXPECT_EQ(DetectInRectangles(test, {{70, 40, 90, 59}, {70, 65, 90, 110}}).box.maxY, 77) << "a late one counts";
}

TEST(TorsoDetectorTest, AGapCutsAnArmOffTheBox) {
  TestTorsoScene test({});
  const Rect2D box = DetectInRectangles(test, {{60, 40, 63, 70}, {68, 40, 92, 110}, {95, 40, 100, 70}}).box;
  EXPECT_EQ(box.minX, 67);
  EXPECT_EQ(box.maxX, 100) << "two columns are no gap";
}

TEST(TorsoDetectorTest, WithoutTorsoPixelsThereIsNoTorso) {
  TestTorsoScene test({});
  const TorsoDetection before = test.detector.Result();
  test.detector.DetectFromSilhouette(*test.frame, {Array2D<uint8_t>(120, 160, 1), {}});
  EXPECT_TRUE(test.detector.Result().box.IsEmpty());
  EXPECT_EQ(test.detector.Result().position, (XnPoint3D{0, 0, 0}));

  test.Show();
  const TorsoDetection& hidden = DetectInRectangles(test, {});
  EXPECT_EQ(hidden.position, before.position) << "a user without pixels keeps his place";
  EXPECT_EQ(hidden.frame.origin, (XnPoint3D{0, 0, 0}));
}

TEST(TorsoDetectorTest, FixFacingTurnsTheFrameOfAUserSeenFromBehind) {
  TestTorsoScene test({});
  const Frame3D found = test.detector.Result().frame;
  const Frame3D& frame = test.detector.Result().frame;
  test.detector.FixFacing({0, 0, -1});
  EXPECT_EQ(frame.Axis(2), found.Axis(2));
  test.detector.FixFacing({0, 0, 1});
  EXPECT_EQ(frame.Axis(0), found.Axis(0));
  EXPECT_EQ(frame.Axis(1), -found.Axis(1));
  EXPECT_EQ(frame.Axis(2), -found.Axis(2));
}

}  // namespace
