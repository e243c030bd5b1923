/*
 * Renders a simulated person, shifts the hands of the true pose by a known offset and lets
 * HandRefiner correct them. One test wants the hands brought back towards the truth, the other
 * wants nothing but a fixed step along the forearm where the picture cannot help.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/HandRefiner.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"
#include "Research/NewFeatureExtraction/Silhouette/SegmentGraph.h"

namespace {

using namespace Simulation;

class HandRefinerTest : public testing::Test {
protected:
  // Both hands are found a little short of where they are, and to one side.
  SkeletonPose CoarsePose() const {
    SkeletonPose pose = test.TruePose();
    for (LimbPose& arm : pose.arms)
      arm.end += XnVector3D{25, -50, 0};
    return pose;
  }
  SkeletonPose Refined(const TrackerFrame& frame, SkeletonPose pose) {
    HandRefiner().Refine(frame, SegmentGraph(true).Update(frame, nullptr), pose);
    return pose;
  }
  static XnPoint3D AlongForearm(const LimbPose& arm) { return arm.end + 0.2f * (arm.end - arm.middle); }

  TestTrackerScene test{Person(0, 3000).Take(Psi(), 30)};
};

TEST_F(HandRefinerTest, MovesAHandIntoTheMiddleOfItsOutline) {
  const TrackerFrame frame = test.Show(20);
  const SkeletonPose truth = test.TruePose(), pose = Refined(frame, CoarsePose());
  for (const int side : BothSides) {
    const XnVector3D error = pose.arms[side].end - truth.arms[side].end;
    // The coarse hand starts 25 mm to the side and 50 mm too low, so both limits fail if it stays
    // put.
    EXPECT_LT(std::abs(error.X), 15) << side;
    EXPECT_GT(error.Y, -20) << side;
    EXPECT_LT(Length(error), 90) << side;
  }
}

TEST_F(HandRefinerTest, AHandThatIsDoubtfulOrCoveredOnlyGoesOnAlongTheForearm) {
  test.Show(20);
  const XnPoint3D hand = test.TrueJoint(XN_SKEL_RIGHT_HAND);
  // Scaling the hand's place by 0.9 keeps it on the same line of sight but a tenth nearer, so the
  // box hides the right hand. The left arm is made doubtful by its middle joint instead.
  test.scene.boxes = {{hand.X * 0.9f, hand.Z * 0.9f, 100, hand.Y * 0.9f + test.scene.camera.height, 20}};
  const TrackerFrame frame = test.Show(20);
  SkeletonPose coarse = CoarsePose();
  coarse.arms[LeftSide].middleConfidence = 0;
  const SkeletonPose pose = Refined(frame, coarse);
  for (const int side : BothSides)
    EXPECT_LT(Distance3(pose.arms[side].end, AlongForearm(coarse.arms[side])), 0.01f) << side;
}

}  // namespace
