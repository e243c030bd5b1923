/*
 * Runs whole frames through the output and checks what an application would read under various
 * settings. Poses go in by way of tracking or of the learned search, and the results are read
 * through the skeleton that the settings select. One output object lives through a test, so
 * smoothing, sinking limbs and the distance gate carry over from call to call, and many expected
 * numbers depend on the frames before.
 */
#include "Research/NewFeatureExtraction/Pose/FrameOutput.h"

#include "Research/NewFeatureExtraction/Pose/TestPoses.h"

using namespace TestPoses;

namespace {

// Plays the caller's part: it owns the chosen and the previous pose and counts the frames. The
// chosen pose is a member because the output may clear its confidences, which tests then look at.
class FrameOutputTest : public testing::Test {
protected:
  FrameOutputTest() { output.ResetToRestPose(body, {0, 0, 0}); }

  // Each round starts from a fresh copy of the pose, so confidences cleared in one frame do not
  // leak into the next through it. The previous pose is the one left after validation.
  void Track(std::optional<SkeletonPose> pose, int frames = 1) {
    for (int frame = 0; frame < frames; ++frame) {
      previous = chosen;
      chosen = pose;
      output.FinishFrameTrackingMode(Chosen(), previous ? &*previous : nullptr, facing, ++frameId, body, settings);
      output.ValidateFrameOutput(Chosen());
    }
  }
  // Leaves out the validation, so the distance gate does not see these poses unless a test calls
  // it.
  void Search(const LbsFrameState& state, std::optional<SkeletonPose> pose) {
    chosen = pose;
    output.FinishFrameLbsMode(state, Chosen(), body, settings);
  }
  SkeletonPose* Chosen() { return chosen ? &*chosen : nullptr; }
  const SkeletonInterface& Shown() const { return output.Skeleton(settings); }

  // Every limb is bent in its own way, so that mixed-up sides or joints would show. The vectors
  // are in the torso's frame and turn with it.
  static SkeletonPose Bent(const XnMatrix3X3& turn = IdentityMatrix3x3) {
    SkeletonPose pose = TPose({100, 50, 2500}, turn);
    pose.head += pose.torso.DirectionToWorld({40, 0, -60});
    Bend(pose.torso, pose.arms[LeftSide], {-200, -100, -150}, {0, 250, -100});
    Bend(pose.torso, pose.arms[RightSide], {50, -280, 0}, {-100, 0, -260});
    Bend(pose.torso, pose.legs[LeftSide], {-50, -200, -350}, {0, -450, 50});
    Bend(pose.torso, pose.legs[RightSide], {100, -400, 0}, {0, -300, 300});
    return pose;
  }

  static constexpr LbsFrameState Accepted{.userHasPixels = true, .resultValid = true, .calibrated = true};

  BodyParameters body;
  OutputSettings settings;
  FacingState facing = FacingState::Front;
  FrameOutput output;
  std::optional<SkeletonPose> chosen, previous;
  uint32_t frameId = 0;
};

TEST_F(FrameOutputTest, EverySkeletonHasTheJointsOfASteadyPose) {
  SkeletonPose pose = Bent(Yaw(40));
  // Small but not zero: the hand must still be shown with confidence 1.
  pose.arms[LeftSide].endConfidence = 0.01f;
  // In turn these show the fixed skeleton, the smoothed pose and the output pose.
  for (const OutputSettings& variant : {OutputSettings{},
                                        {.UseSkeletonPostProcessing = false},
                                        {.UseSkeletonPostProcessing = false, .smoothingEnabled = false}}) {
    settings = variant;
    Track(pose, 2);
    EXPECT_TRUE(IsNear(Shown().GetHead().position, pose.head, 0.5f));
    for (const int side : BothSides) {
      EXPECT_TRUE(IsNear(Shown().GetElbow(side).position, pose.arms[side].middle, 0.5f));
      EXPECT_TRUE(IsNear(Shown().GetHand(side).position, pose.arms[side].end, 0.5f));
      EXPECT_TRUE(IsNear(Shown().GetKnee(side).position, pose.legs[side].middle, 0.5f));
      EXPECT_TRUE(IsNear(Shown().GetFoot(side).position, pose.legs[side].end, 0.5f));
      EXPECT_EQ(Shown().GetHand(side).fConfidence, 1);
    }
  }
}

TEST_F(FrameOutputTest, FixedLengthsAreTheCalibratedOnes) {
  settings = {.UseFixedLengthSkeleton = true, .UseSkeletonPostProcessing = false};
  SkeletonPose pose = TPose();
  // The arm is drawn with bones of 200 and 100, but must be shown with the calibrated 300 and 300
  // in the same directions.
  Bend(pose.torso, pose.arms[RightSide], {200, 0, 0}, {0, 100, 0});
  Track(pose);
  EXPECT_TRUE(IsNear(Shown().GetHand(RightSide).position, pose.arms[RightSide].root + XnVector3D{300, 300, 0}));
}

TEST_F(FrameOutputTest, SmoothingAndPredictionAsTheSettingsSay) {
  const struct {
    OutputSettings settings;
    float x;
  } cases[] = {{{}, 225}, {{.smoothingEnabled = false}, 300}, {{.UseLinearPrediction = true}, 275}};
  for (const auto& c : cases) {
    settings = c.settings;
    // Drops the smoothed pose and the prediction history of the case before.
    output = {};
    // The torso has no coordinate at 0, since the predictor skips such values and would then give
    // no prediction.
    for (const float x : {100.0f, 200.0f, 300.0f})
      Track(TPose({x, 50, 2500}));
    EXPECT_NEAR(Shown().GetTorso().position.X, c.x, 0.01f);
  }
}

TEST_F(FrameOutputTest, ALostArmSinksAndTakesSixFramesToComeBack) {
  const SkeletonPose whole = TPose();
  SkeletonPose armless = whole;
  Lose(armless.arms[RightSide]);
  // The angle of the right upper arm below the horizontal: 0 in the T pose, 90 when it hangs.
  const auto droop = [&] {
    const XnVector3D upperArm = Shown().GetElbow(RightSide).position - Shown().GetShoulder(RightSide).position;
    return ToDegrees(std::atan2(-upperArm.Y, upperArm.X));
  };
  Track(whole);
  Track(armless);
  // A fifth of the 90 degrees in the first frame.
  EXPECT_NEAR(droop(), 18, 0.1f);
  // The forearm is the slow part: after 81 frames 0.9^81 of its angle is left, about 0.02 degrees.
  Track(armless, 80);
  EXPECT_TRUE(IsNear(Shown().GetHand(RightSide).position, whole.arms[RightSide].root - XnVector3D{0, 600, 0}, 2));

  for (int frame = 1; frame <= 6; ++frame) {
    Track(whole);
    // 63 degrees after the first frame, 10.6 after the sixth.
    EXPECT_NEAR(droop(), 90 * std::pow(0.7, frame), 0.2f);
    EXPECT_EQ(Shown().GetHand(RightSide).fConfidence, 0.5f);
  }
  // The seventh frame drops the remaining 10.6 degrees at once and brings the full confidence
  // back.
  Track(whole);
  EXPECT_NEAR(droop(), 0, 0.1f);
  EXPECT_EQ(Shown().GetHand(RightSide).fConfidence, 1);
}

TEST_F(FrameOutputTest, ALostLegSinksOrFollowsTheNearOne) {
  const SkeletonPose whole = Bent();
  // Compares directions, so the lengths of the thighs play no part.
  const auto stride = [](const LimbPose& leg) { return Normalize3(leg.middle - leg.root); };
  const XnVector3D down{0, -1, 0}, left = stride(whole.legs[LeftSide]), right = stride(whole.legs[RightSide]);
  const struct {
    FacingState facing;
    int lost;
    PerSide<XnVector3D> thighs;
    PerSide<float> confidences;
  } cases[] = {
      {FacingState::Front, LeftSide, {down, right}, {0.5f, 1}},
      {FacingState::Back, RightSide, {left, down}, {1, 0.5f}},
      {FacingState::TurnedNegative, LeftSide, {right, right}, {0.5f, 1}},
      {FacingState::TurnedPositive, RightSide, {left, left}, {1, 0.5f}},
  };
  const auto thigh = [&](int side) {
    return Normalize3(Shown().GetKnee(side).position - Shown().GetHip(side).position);
  };
  for (const auto& c : cases) {
    facing = c.facing;
    SkeletonPose pose = whole;
    Lose(pose.legs[c.lost]);
    // Puts both legs back where they are seen, so a case does not start from the guess of the one
    // before.
    Track(whole);
    // Long enough to sink: 0.8^40 leaves about a ten-thousandth of the angle.
    Track(pose, 40);
    for (const int side : BothSides) {
      EXPECT_TRUE(IsNear(thigh(side), c.thighs[side], 0.01f)) << static_cast<int>(c.facing);
      EXPECT_EQ(Shown().GetFoot(side).fConfidence, c.confidences[side]);
    }
  }

  // The facing is still TurnedPositive from the last case, which makes the left leg the near one.
  // Its loss takes the right leg's confidence too, although that leg is in the pose.
  SkeletonPose withoutNearLeg = whole;
  Lose(withoutNearLeg.legs[LeftSide]);
  Track(withoutNearLeg);
  EXPECT_EQ(Shown().GetFoot(LeftSide).fConfidence, 0.5f);
  EXPECT_EQ(Shown().GetFoot(RightSide).fConfidence, 0.5f);
}

TEST_F(FrameOutputTest, WithoutAPoseNothingIsConfident) {
  Track(TPose());
  Track(std::nullopt);
  EXPECT_EQ(Shown().GetTorso().fConfidence, 0);
  EXPECT_EQ(Shown().GetHand(LeftSide).fConfidence, 0);
  // Now the smoothed pose is shown, which must have lost its confidences as well.
  settings.UseSkeletonPostProcessing = false;
  EXPECT_EQ(Shown().GetTorso().fConfidence, 0);
}

TEST_F(FrameOutputTest, AfterARestartTheSkeletonDoesNotFlyIn) {
  Track(TPose({0, 0, 2000}));
  // Without this the smoothing would show the torso halfway, at {500, 0, 2500}.
  output.ResetTracking();
  Track(std::nullopt, 3);
  Track(TPose({1000, 0, 3000}));
  EXPECT_TRUE(IsNear(Shown().GetTorso().position, {1000, 0, 3000}));
  EXPECT_EQ(Shown().GetTorso().fConfidence, 1);
}

TEST_F(FrameOutputTest, AUserWhoIsTooNearHasNoConfidence) {
  // Two thresholds: belief starts beyond 1200 and ends below 900. In between the last answer
  // holds, so 900 is believed after 1201, but 1100 is not after 899.
  const std::pair<float, float> steps[] = {{1200, 0}, {1201, 1}, {900, 1}, {899, 0}, {1100, 0}, {1300, 1}};
  for (const auto& [depth, confidence] : steps) {
    Track(TPose({0, 0, depth}));
    EXPECT_EQ(Shown().GetTorso().fConfidence, confidence) << depth;
    EXPECT_EQ(output.OutputPose().GetHead().fConfidence, confidence);
    EXPECT_EQ(chosen->torsoConfidence, confidence);
  }
}

TEST_F(FrameOutputTest, ANearUserIsBelievedAgainAfterAPause) {
  Track(TPose({0, 0, 2000}));
  output.ResetTracking();
  Track(std::nullopt);
  // 1000 lies between the thresholds and is believed only because the gate remembers the 2000 from
  // before the pause.
  Track(TPose({0, 0, 1000}));
  EXPECT_EQ(Shown().GetTorso().fConfidence, 1);
}

TEST_F(FrameOutputTest, InvalidOutputIsClearedAndLeavesTheGateAlone) {
  Track(TPose({0, 0, 2000}));
  Search(Accepted, TPose({0, 0, 500}));
  // Had the gate seen the 500 it would have closed, and the 1000 below would not open it again.
  output.ValidateFrameOutput(Chosen(), false);
  EXPECT_EQ(Shown().GetTorso().fConfidence, 0);
  Track(TPose({0, 0, 1000}));
  EXPECT_EQ(Shown().GetTorso().fConfidence, 1);
}

TEST_F(FrameOutputTest, TheLearnedSearchIsHardlySmoothedAndNothingIsGuessed) {
  Search(Accepted, Bent());
  // 256 mm beyond the first pose: the old one keeps 1/256 of the way, which is 1 mm.
  SkeletonPose pose = TPose({356, 50, 2500});
  Lose(pose.legs[LeftSide]);
  Lose(pose.arms[LeftSide]);
  const XnMatrix3X3 thigh = Shown().GetThighOrientation(LeftSide).orientation;
  Search(Accepted, pose);
  EXPECT_NEAR(Shown().GetTorso().position.X, 355, 0.01f);
  // In tracking mode a lost arm would have 0.5 here.
  EXPECT_EQ(Shown().GetHand(LeftSide).fConfidence, 0);
  EXPECT_TRUE(IsNear(Shown().GetThighOrientation(LeftSide).orientation, thigh));
}

TEST_F(FrameOutputTest, WhenTheLearnedSearchIsNotBelieved) {
  // A result for somebody not yet calibrated: the chosen pose loses its confidences along with the
  // output.
  Search({.userHasPixels = true, .resultValid = true}, TPose());
  EXPECT_EQ(Shown().GetTorso().fConfidence, 0) << "not yet taken for a person";
  EXPECT_EQ(chosen.value().torsoConfidence, 0);

  Search(Accepted, TPose());
  // The pose at 4000 must be ignored entirely, and the earlier one keeps its confidence.
  Search({.userHasPixels = true, .calibrated = true}, TPose({0, 0, 4000}));
  EXPECT_TRUE(IsNear(Shown().GetTorso().position, TPose().torso.origin)) << "a frame without a result";
  EXPECT_EQ(Shown().GetTorso().fConfidence, 1);

  Search({.calibrated = true}, std::nullopt);
  EXPECT_EQ(Shown().GetTorso().fConfidence, 0) << "hidden";
  settings.UseSkeletonPostProcessing = false;
  EXPECT_EQ(Shown().GetTorso().fConfidence, 0);
}

}  // namespace
