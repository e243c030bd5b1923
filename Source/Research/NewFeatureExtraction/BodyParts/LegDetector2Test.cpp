/*
 * Runs the detector on rendered pictures of a simulated person and compares its legs with the pose
 * behind the picture. Some tests alter the labels or depths before the picture is shown, to get a
 * skirt, a missing leg or hidden shins. They take the true pose before that, so it still describes
 * the whole person.
 */
#include "Research/NewFeatureExtraction/BodyParts/LegDetector2.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"

namespace {

Simulation::Person StandingAt(float z, float legsOutwards) {
  Simulation::Pose pose;
  pose.legs.fill({{legsOutwards, -1, 0}, {legsOutwards, -1, 0}});
  return Simulation::Person(100, z).Take(pose, 20);
}

// The lists come in by value. What a test puts in them stays in front, and the detected legs
// follow.
PerSide<LegCandidateInfoArray> DetectLegs(const TrackerFrame& frame, const SkeletonPose& pose, bool frontal,
                                          PerSide<LegCandidateInfoArray> legs = {}) {
  LegDetector2({}, {}).Detect(frame, pose, frontal, legs);
  return legs;
}

TEST(LegDetector2Test, FindsTheLegsOfAStandingPerson) {
  for (const float legsOutwards : {0.0f, 0.1f, 0.3f})
    for (const bool frontal : {false, true}) {
      SCOPED_TRACE(testing::Message() << legsOutwards << ", frontal " << frontal);
      TestTrackerScene test(StandingAt(2700, legsOutwards));
      const TrackerFrame frame = test.Show(19);
      const SkeletonPose pose = test.TruePose();
      const auto legs = DetectLegs(frame, pose, frontal);
      for (const int side : BothSides) {
        ASSERT_FALSE(legs[side].empty());
        // The list starts empty and Detect tries the uncrossed leg before the crossed one, so it
        // is entry 0.
        EXPECT_EQ(legs[side][0].source, CandidateSource::FootPoint);
        EXPECT_LT(Distance3(legs[side][0].middle, pose.legs[side].middle), 80);
        EXPECT_LT(Distance3(legs[side][0].end, pose.legs[side].end), 120);
      }
    }
}

TEST(LegDetector2Test, OneLumpGivesAFootNearEachEnd) {
  TestTrackerScene test(StandingAt(2700, 0.1f));
  test.Show(19);
  const SkeletonPose pose = test.TruePose();

  // A long skirt: in each row of the legs, fill the room between them.
  Simulation::Frame picture = test.scene.Render(19);
  for (int y = picture.height / 2; y < picture.height; ++y) {
    const auto labels = std::span(picture.labels).subspan(y * picture.width, picture.width);
    const auto depths = std::span(picture.depth).subspan(y * picture.width, picture.width);
    const auto first = std::ranges::find(labels, 1) - labels.begin();
    // One past the row's last user pixel. In a row without any, first is the width and end is 0,
    // so the loop does nothing.
    const auto end = labels.rend() - std::find(labels.rbegin(), labels.rend(), 1);
    for (auto x = first; x < end; ++x) {
      labels[x] = 1;
      depths[x] = 2700;
    }
  }
  // Nothing but the user shows between the legs now, so FindFeet has to fall back on the two ends
  // of the lump.
  const auto legs = DetectLegs(test.Show(picture.depth, picture.labels), pose, false);
  for (const int side : BothSides) {
    ASSERT_FALSE(legs[side].empty());
    EXPECT_LT(Distance3(legs[side][0].end, pose.legs[side].end), 120);
  }
}

TEST(LegDetector2Test, OneNarrowFootIsEnoughOnlyForAFrontalUser) {
  TestTrackerScene test(StandingAt(2700, 0.1f));
  test.Show(19);
  const SkeletonPose pose = test.TruePose();
  // Makes the width of one foot fall within the limit up to which FindFeet refuses a lump for a
  // user who is not frontal.
  test.body.lowerLegRadius = 400;

  Simulation::Frame picture = test.scene.Render(19);
  const Pixel hips = test.levels[QVGA].converter->ProjectTruncated(Midpoint(pose.hipCorners[0], pose.hipCorners[1]));
  // Wipes the user's labels left of the middle of the hips, from there down, which leaves one leg.
  for (int y = hips.y; y < picture.height; ++y)
    std::fill_n(picture.labels.begin() + y * picture.width, hips.x, 0);
  const TrackerFrame frame = test.Show(picture.depth, picture.labels);
  for (const bool frontal : {false, true}) {
    const auto [left, right] = DetectLegs(frame, pose, frontal);
    EXPECT_EQ(left.empty() && right.empty(), !frontal);
  }
}

TEST(LegDetector2Test, ALegThatEndsAtTheKneeGoesOnOnlyBehindSomething) {
  TestTrackerScene test(StandingAt(2700, 0.1f));
  test.Show(19);
  const SkeletonPose pose = test.TruePose();
  const int firstRow = test.levels[QVGA].converter->ProjectTruncated(pose.legs[LeftSide].middle).y + 10;
  for (const bool isHidden : {true, false}) {
    Simulation::Frame picture = test.scene.Render(19);
    const int first = firstRow * picture.width;
    std::fill(picture.labels.begin() + first, picture.labels.end(), 0);
    // This is 700 mm before the person, far more than the 150 mm that PushFootOut asks of an
    // occluder. Without it the wiped pixels stop the push, and the leg stays under 0.8 of its full
    // length.
    if (isHidden) std::fill(picture.depth.begin() + first, picture.depth.end(), 2000);
    const auto legs = DetectLegs(test.Show(picture.depth, picture.labels), pose, true);
    for (const int side : BothSides) {
      ASSERT_EQ(legs[side].empty(), !isHidden);
      if (isHidden) {
        EXPECT_LT(Distance3(legs[side][0].end, pose.legs[side].end), 180);
      }
    }
  }
}

TEST(LegDetector2Test, AFrontalUsersUncrossedLegsGoOnlyWithEachOther) {
  TestTrackerScene test(StandingAt(2700, 0.2f));
  const TrackerFrame frame = test.Show(19);
  // The left list starts with one entry, so its uncrossed leg lands at 1 and the right one at 0.
  // Each must then hold the other's place, not its own.
  const auto legs = DetectLegs(frame, test.TruePose(), true, {LegCandidateInfoArray(1), {}});
  ASSERT_EQ(legs[LeftSide].size(), 3u);
  ASSERT_EQ(legs[RightSide].size(), 2u);
  EXPECT_EQ(legs[LeftSide][1].footIndex, 0);
  EXPECT_EQ(legs[RightSide][0].footIndex, 1);
  EXPECT_EQ(legs[RightSide][1].source, CandidateSource::CrossedFootPoint);
  EXPECT_FALSE(legs[RightSide][1].IsPaired());
}

TEST(LegDetector2Test, OtherwiseItOffersNoLegTwiceAndNoneThroughTheAir) {
  TestTrackerScene test(StandingAt(2700, 0.5f));
  const TrackerFrame frame = test.Show(19);
  const SkeletonPose pose = test.TruePose();
  // The list already holds the true left foot, so the one detected close to it counts as a
  // duplicate.
  const auto legs = DetectLegs(frame, pose, false, {LegCandidateInfoArray{{{.end = pose.legs[LeftSide].end}}}, {}});
  for (const LegCandidateInfo& leg : legs[LeftSide])
    EXPECT_NE(leg.source, CandidateSource::FootPoint);
  ASSERT_FALSE(legs[RightSide].empty());
  EXPECT_FALSE(legs[RightSide][0].IsPaired());

  SkeletonPose tooNear = pose;
  // With the hip 600 mm nearer to the camera, more than one sample of the thigh floats over 50 mm
  // before the surface, whichever foot the leg goes to.
  tooNear.legs[RightSide].root.Z -= 600;
  EXPECT_TRUE(DetectLegs(frame, tooNear, false)[RightSide].empty());
}

TEST(LegDetector2Test, LegsBelowThePictureHangStraightDown) {
  TestTrackerScene test(StandingAt(1500, 0.05f));
  // From this height and distance the picture ends so high on the person that the band reaches
  // above the pelvis.
  test.scene.camera.height = 1550;
  const TrackerFrame frame = test.Show(19);
  const SkeletonPose pose = test.TruePose();
  const auto legs = DetectLegs(frame, pose, false);
  for (const int side : BothSides) {
    ASSERT_EQ(legs[side].size(), 1u);
    EXPECT_EQ(legs[side][0].source, CandidateSource::Assumed);
    EXPECT_EQ(legs[side][0].middleConfidence, 0);
    // Only Y changes on the way down from the hip, so X must match exactly.
    EXPECT_EQ(legs[side][0].end.X, pose.legs[side].root.X);
  }
}

}  // namespace
