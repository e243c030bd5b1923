/*
 * Renders simulated people whose joints are known, runs leg detection on the picture and compares
 * the legs found with the true pose. The true pose is also the input, so unless a test moves the
 * hips they are exact, and an error in a knee or foot comes from the detection. The cases go from
 * legs in full view to thighs cut off by the picture's edge or by something in front, and then to
 * hips and pelvises from which no leg may come.
 */
#include "Research/NewFeatureExtraction/BodyParts/LegDetector3.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/BodyParts/TestJointLimits.h"
#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"
#include "Research/NewFeatureExtraction/Silhouette/SegmentGraph.h"

namespace {

PerSide<std::optional<LimbCandidateInfo>> DetectLegs(const TrackerFrame& frame, const SkeletonPose& pose,
                                                     const JointLimitTable& limits = ShippedJointLimits().hip) {
  // The graph is a named local so that it outlives the call to Detect, which reads the contours.
  // Graph and detector are new on each call, so nothing carries over from one detection to the
  // next.
  SegmentGraph graph(true);
  return LegDetector3().Detect(frame, pose, graph.Update(frame, nullptr), limits);
}

TEST(LegDetector3Test, FindsLegsAlongTheOutline) {
  const Simulation::Limb shapes[] = {
      Simulation::Pose::Straight, {{0.3f, -1, 0}, {0.3f, -1, 0}}, {{0.6f, -1, 0.6f}, {0, -1, -0.2f}}};
  for (const Simulation::Limb& shape : shapes) {
    SCOPED_TRACE(shape.upper);
    Simulation::Pose stance = Simulation::Psi();
    stance.legs.fill(shape);
    TestTrackerScene test(Simulation::Person(100, 2800).Take(stance, 20));
    const TrackerFrame frame = test.Show(19);
    const SkeletonPose pose = test.TruePose();
    const auto legs = DetectLegs(frame, pose);
    for (const int side : BothSides) {
      ASSERT_TRUE(legs[side]) << side;
      EXPECT_LT(Distance3(legs[side]->middle, pose.legs[side].middle), 90);
      EXPECT_LT(Distance3(legs[side]->end, pose.legs[side].end), 90);
      EXPECT_EQ(legs[side]->endConfidence, 1);
    }
    // The same frame and pose gave a leg just above, so its absence here is due to the limits
    // alone.
    EXPECT_FALSE(DetectLegs(frame, pose, JointLimitTable())[LeftSide]) << "a hip that allows nothing";
  }
}

TEST(LegDetector3Test, AThighAboveThePicturesEdgeGoesStraightOn) {
  Simulation::Pose stance = Simulation::Psi();
  stance.legs.fill({{0.3f, -1, 0}, {0.3f, -1, 0}});
  TestTrackerScene test(Simulation::Person(0, 2000).Take(stance, 20));
  test.scene.camera.height = 1400;
  const TrackerFrame frame = test.Show(19);
  const SkeletonPose pose = test.TruePose();
  const auto legs = DetectLegs(frame, pose);
  for (const int side : BothSides) {
    ASSERT_TRUE(legs[side]) << side;
    // The foot is only a guess. It ends a line about twice as long as the thigh, which doubles an
    // error in direction, hence 180 mm of room where the knee has 90.
    EXPECT_EQ(legs[side]->endConfidence, 0);
    EXPECT_LT(Distance3(legs[side]->middle, pose.legs[side].middle), 90);
    EXPECT_LT(Distance3(legs[side]->end, pose.legs[side].end), 180);
  }
}

TEST(LegDetector3Test, AThighMayEndBehindSomethingButNotInTheAir) {
  Simulation::Pose stance = Simulation::Psi();
  stance.legs.fill({{0.3f, -1, 0}, {0.3f, -1, 0}});
  // The person stands at 2800 mm: 2000 puts something in front of the shins, 4000 puts a
  // background behind them, and 0 leaves no reading.
  for (const auto& [depthBelow, isHidden] : {std::pair{2000, true}, {4000, false}, {0, false}}) {
    SCOPED_TRACE(depthBelow);
    TestTrackerScene test(Simulation::Person(0, 2800).Take(stance, 20));
    const WorldPointConverter& converter = *test.Show(19).levels[QVGA].converter;
    const SkeletonPose pose = test.TruePose();
    const int aboveKnees = converter.ProjectTruncated(pose.legs[LeftSide].middle + XnVector3D{0, 80, 0}).y;

    Simulation::Frame picture = test.scene.Render(19);
    // Dividing before multiplying by the width truncates to a whole row, so that the fill starts
    // at column 0.
    const int firstPixel = aboveKnees * picture.height / converter.Height() * picture.width;
    std::ranges::fill(std::span(picture.labels).subspan(firstPixel), 0);
    std::ranges::fill(std::span(picture.depth).subspan(firstPixel), depthBelow);
    const auto legs = DetectLegs(test.Show(picture.depth, picture.labels), pose);
    for (const int side : BothSides) {
      ASSERT_EQ(legs[side].has_value(), isHidden) << side;
      if (isHidden) {
        EXPECT_LT(Distance3(legs[side]->middle, pose.legs[side].middle), 90);
      }
    }
  }
}

TEST(LegDetector3Test, NoLegHangsFromAHipBeforeTheBody) {
  TestTrackerScene test(Simulation::Person(0, 2800).Take(Simulation::Psi(), 20));
  const TrackerFrame frame = test.Show(19);
  SkeletonPose pose = test.TruePose();
  pose.legs[LeftSide].root.Z -= 300;
  const auto legs = DetectLegs(frame, pose);
  EXPECT_FALSE(legs[LeftSide]);
  EXPECT_TRUE(legs[RightSide]);
}

TEST(LegDetector3Test, NothingForAPelvisOutsideThePicture) {
  TestTrackerScene test(Simulation::Person(0, 2800));
  const TrackerFrame frame = test.Show(0);
  // Above, below, beside, and behind the camera: 2800 - 5000 leaves the pelvis at about -2200 mm.
  for (const XnVector3D& offset : {XnVector3D{0, 3000, 0}, {0, -3000, 0}, {-3000, 0, 0}, {0, 0, -5000}}) {
    SkeletonPose pose = test.TruePose();
    pose.torso.origin += offset;
    pose.PlaceShouldersAndHips(test.body);
    const auto legs = DetectLegs(frame, pose);
    EXPECT_FALSE(legs[LeftSide] || legs[RightSide]) << offset;
  }
}

}  // namespace
