/*
 * Checks which combinations of limbs the assembly builds and which of them stay valid. The tests
 * take the true pose of a simulated person, strip its limbs to get a partial pose, and offer those
 * limbs again as tracked ones. What comes back is compared with the truth by count, by source and
 * by joint position. Joint limits and the second leg detector are off unless a test turns them on,
 * so that the number of candidates stays predictable.
 */
#include "Research/NewFeatureExtraction/BodyParts/PoseAssembly.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/BodyParts/TestJointLimits.h"
#include "Research/NewFeatureExtraction/Model/FittedTorso.h"
#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"
#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

class PoseAssemblyTest : public testing::Test {
protected:
  // The source decides whether the torso counts as trusted or as mirrored. A mirrored one is also
  // turned half round about the vertical axis, while the torso candidate beside it keeps the true
  // frame.
  PartialPose Partial(CandidateSource source = CandidateSource::TorsoFitting) const {
    PartialPose partial{truth, MakeTorsoCandidate(truth.torso, source, 1), {}};
    // The limbs must be cleared before the shoulders and hips are placed, or their roots would be
    // lost again.
    partial.pose.arms = partial.pose.legs = {};
    if (source == CandidateSource::MirroredTorso)
      partial.pose.torso.orientation = RotationAboutAxis({0, 1, 0}, 3.1415927f);
    partial.pose.PlaceShouldersAndHips(test.body);
    partial.pose.UpdateFixedPoint();
    return partial;
  }

  static void Track(TrackedLimb& tracked, const LimbPose& limb) {
    tracked.state = LimbState::Tracked;
    tracked.root = limb.root;
    tracked.middle = limb.middle;
    tracked.end = limb.end;
    tracked.endObserved = tracked.endTracked = true;
  }
  void TrackAll() {
    for (const int side : BothSides) {
      Track(arms[side], truth.arms[side]);
      Track(legs[side], truth.legs[side]);
      // A tracked leg also carries the torso and hip corner of the frame before; here they equal
      // the present ones, as if the person had stood still.
      legs[side].previous.torsoFrame = truth.torso;
      legs[side].previousHipCorner = truth.hipCorners[side];
    }
  }

  std::vector<PoseCandidate> Build(const std::vector<PartialPose>& partials) const {
    // Each call has its own assembly, so no state passes between builds. The poses are copied out
    // because the result lies in the assembly, which ends with this function.
    PoseAssembly assembly(settings, {}, {}, {});
    const auto poses = assembly.BuildPoseCandidates(
        {frame, candidates, arms, legs, {}, {}, FacingState::Front, jointLimits, {}}, partials);
    return {poses.begin(), poses.end()};
  }

  // The frame and the true pose below are taken from this scene, so it has to be declared before
  // them.
  TestTrackerScene test{Simulation::Person(0, 3000).Take(Simulation::Psi(), 30)};
  TrackerFrame frame = test.Show(20);
  SkeletonPose truth = test.TruePose();
  CandidateSettings settings{
      .addLegDetector2Candidates = false, .useShoulderJointLimits = false, .useHipJointLimits = false};
  BodyPartCandidates candidates;
  TrackedArms arms;
  TrackedLegs legs;
  JointLimits jointLimits;
};

TEST_F(PoseAssemblyTest, OfAllCombinationsOnlyTheCompleteOneStaysValid) {
  TrackAll();
  settings.useOtherSideTrackedFootCandidates = false;
  const std::vector<PoseCandidate> poses = Build({Partial()});
  // Each of the four limbs is either tracked or missing, which makes 2 * 2 * 2 * 2 = 16 poses. All
  // but one lack a limb and lose their validity to the complete one.
  ASSERT_EQ(poses.size(), 16);
  ASSERT_EQ(std::ranges::count_if(poses, &PoseCandidate::valid), 1);
  const PoseCandidate& valid = *std::ranges::find_if(poses, &PoseCandidate::valid);
  EXPECT_TRUE(valid.trustedTorso);
  for (const int side : BothSides) {
    EXPECT_EQ(valid.pose.arms[side].endFP, truth.arms[side].endFP);
    EXPECT_EQ(valid.pose.legs[side].middleFP, truth.legs[side].middleFP);
    EXPECT_EQ(valid.pose.legs[side].endConfidence, 1);
    EXPECT_TRUE(valid.armOrigins[side].fromTracker && valid.legOrigins[side].fromTracker);
    // The last combination has both arms missing, yet its shoulders are in place.
    EXPECT_FALSE(poses.back().pose.arms[side].present);
    EXPECT_EQ(poses.back().pose.arms[side].rootFP, truth.arms[side].rootFP);
  }
}

TEST_F(PoseAssemblyTest, WhereNoPoseHasBothLimbsThoseWithOneOrNoneStayValid) {
  Track(arms[LeftSide], truth.arms[LeftSide]);
  const std::vector<PoseCandidate> poses = Build({Partial()});
  // Only the left arm has a choice, tracked or missing. Neither pose has both arms or both legs,
  // so there is nothing to prefer and both stay valid.
  EXPECT_EQ(poses.size(), 2);
  EXPECT_TRUE(std::ranges::all_of(poses, &PoseCandidate::valid));
}

TEST_F(PoseAssemblyTest, NoTrackedLegStandsOnBothSides) {
  TrackAll();
  int exchanged = 0;
  for (const PoseCandidate& candidate : Build({Partial()})) {
    const auto& [left, right] = candidate.pose.legs;
    if (!left.present || !right.present) continue;
    // Each tracked leg is offered on both sides here. If one could be taken twice, the two feet
    // would fall together.
    EXPECT_GT(Distance3(left.end, right.end), 100);
    // Legs that have both changed sides are still allowed, and at least one such pose must appear.
    exchanged += left.end.X > right.end.X;
  }
  EXPECT_GT(exchanged, 0);
}

TEST_F(PoseAssemblyTest, LegsThatWereDetectedTogetherStayTogether) {
  settings.addLegDetector2Candidates = true;
  int pairs = 0;
  for (const PoseCandidate& candidate : Build({Partial()})) {
    const auto isDetected = [](const LimbOrigin& leg) { return leg.source == CandidateSource::FootPoint; };
    // A detected leg may not be joined with a missing one either, so both sides are detected or
    // neither is.
    EXPECT_EQ(isDetected(candidate.legOrigins[LeftSide]), isDetected(candidate.legOrigins[RightSide]));
    pairs += candidate.valid && isDetected(candidate.legOrigins[LeftSide]);
  }
  EXPECT_EQ(pairs, 1);
}

TEST_F(PoseAssemblyTest, AMirroredTorsoMustExplainMoreHandsThanATrustedOne) {
  TrackAll();
  const auto mirroredAfter = [&](CandidateSource first) {
    // Invalid poses are counted too: what matters is whether the mirrored torso was tried at all.
    return std::ranges::count_if(Build({Partial(first), Partial(CandidateSource::MirroredTorso)}),
                                 &PoseCandidate::mirrored);
  };
  // The fitted torso is trusted and explains both hands, which a mirrored one cannot exceed. The
  // detected torso below is not trusted, so its hands do not count.
  EXPECT_EQ(mirroredAfter(CandidateSource::TorsoFitting), 0);
  EXPECT_GT(mirroredAfter(CandidateSource::TorsoDetector), 0);

  // A trusted one with both legs in one place has no valid pose, and does not count.
  Track(legs[RightSide], truth.legs[LeftSide]);
  // Otherwise the trusted torso could drop a leg, become valid and count its hands after all.
  settings.allowMissingLegs = false;
  EXPECT_GT(mirroredAfter(CandidateSource::TorsoFitting), 0);
}

TEST_F(PoseAssemblyTest, ASkeletonThatIsBackToFrontTurnsRoundWhenItsShouldersRefuseTheArms) {
  settings.useShoulderJointLimits = true;
  jointLimits = ShippedJointLimits();
  for (const int side : BothSides) {
    LimbPose& arm = truth.arms[side];
    arm.end = arm.middle + XnVector3D{0, 0, -300};
    // Each arm is tracked on the wrong side, as it would be for a skeleton that is back to front.
    Track(arms[OtherSide(side)], arm);
  }
  PartialPose backToFront = Partial(CandidateSource::MirroredTorso), turnedRound = Partial();
  // Only the torso candidates change places. The pose that is turned the wrong way now counts as
  // trusted and comes first, and the true one counts as mirrored.
  std::swap(backToFront.torso, turnedRound.torso);

  const std::vector<PoseCandidate> poses = Build({backToFront, turnedRound});
  ASSERT_EQ(std::ranges::count_if(poses, &PoseCandidate::valid), 1);
  const PoseCandidate& valid = *std::ranges::find_if(poses, &PoseCandidate::valid);
  // Facing the wrong way, the shoulders refuse the forearms, so the trusted torso explains fewer
  // hands and the mirrored one is tried.
  EXPECT_TRUE(valid.mirrored);
  for (const int side : BothSides) {
    EXPECT_EQ(valid.pose.arms[side].end, truth.arms[side].end);
    // The arms return to their true sides by way of the other side's tracker.
    EXPECT_EQ(valid.armOrigins[side].source, CandidateSource::OtherSideTracker);
  }
}

}  // namespace
