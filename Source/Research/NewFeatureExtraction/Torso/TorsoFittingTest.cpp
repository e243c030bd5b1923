#include "Research/NewFeatureExtraction/Torso/TorsoFitting.h"

#include <gtest/gtest.h>

#include <random>

#include "Research/NewFeatureExtraction/Torso/TestFittingScene.h"
#include "SensorUtilities/Geometry/TestMatrix3x3.h"

namespace {

constexpr Frame3D Home = TestFittingScene::Home;

void ExpectAt(const FittedTorso& fitted, const Frame3D& truth, float mm, float degrees) {
  ASSERT_TRUE(fitted);
  EXPECT_EQ(fitted->m_nSource, CandidateSource::TorsoFitting);
  EXPECT_LT(Distance3(fitted->m_frame.origin, truth.origin), mm);
  EXPECT_LT(TestFittingScene::DegreesBetween(fitted->m_frame, truth), degrees);
}

TEST(TorsoFittingTest, FindsTheMovedModelBelowATrackedHead) {
  TestFittingScene test;
  for (const float twist : {-20.0f, 0.0f, 20.0f}) {
    for (const float lean : {-10.0f, 0.0f, 10.0f}) {
      SCOPED_TRACE(testing::Message() << twist << " " << lean);
      const Frame3D truth = TestFittingScene::Moved({30, 0, 30}, twist, lean);
      test.Show(truth);
      ExpectAt(test.Fit(), truth, 12, 4);
    }
  }
}

TEST(TorsoFittingTest, FollowsWithoutAHead) {
  const Frame3D truth = TestFittingScene::Moved({30, 0, 0}, 0, 10);
  TestFittingScene test(truth);
  test.headVisibility.cutByTop = true;
  test.trackedHead.candidate.m_nPlacement = HeadPlacement::Fallback;
  ExpectAt(test.Fit(), truth, 30, 4);
  test.headVisibility = {};
  test.trackedHead = {};
  ExpectAt(test.Fit(), truth, 30, 4);

  const Frame3D farther = TestFittingScene::Moved({0, 0, 30});
  test.Show(farther);
  test.trackedHead = {};
  ExpectAt(test.Fit(), farther, 12, 4);
}

TEST(TorsoFittingTest, StartsFromTheLearnedTorsoOrFromTheDetectorWhenThereIsAHead) {
  const Frame3D truth = TestFittingScene::Moved({400, 0, 0});
  TestFittingScene test(truth);
  test.previous.reset();
  ExpectAt(test.Fit(), truth, 12, 4);

  test.trackedHead = {};
  TorsoFitting fitting({}, {}, {});
  FittedTorso fitted = MakeTorsoCandidate(Home, CandidateSource::Calibration, 1);
  TorsoFittingInput input = test.Input();
  fitting.FitTorso(input, fitted);
  EXPECT_EQ(fitted.value().m_nSource, CandidateSource::Calibration);

  input.learnedTorso = &truth;
  fitting.FitTorso(input, fitted);
  ExpectAt(fitted, truth, 30, 4);
}

TEST(TorsoFittingTest, IsSwitchedOffBySetting) {
  TestFittingScene test;
  test.settings.torsoCandidates.addTorsoCandidateFromFitting = false;
  test.settings.torsoCandidates.addSampledTorsoCandidates = true;
  EXPECT_FALSE(test.Fit());
}

TEST(TorsoFittingTest, TheSilhouetteCentersWhatTheDepthCannot) {
  // No head to hold the model, and all depths are outliers but for a flat strip down the middle of the picture.
  TestFittingScene test(TestFittingScene::Moved({90, 0, 0}));
  constexpr int Width = ResolutionWidths[QVGA];
  for (int i = 0; i < std::ssize(test.depth); ++i)
    if (test.depth[i] != 0) test.depth[i] = std::abs(i % Width - Width / 2) <= 8 ? 2430 : 2800;
  test.ShowPicture();
  test.settings.torsoFitting.UseHeadConstraint = false;
  const float with = test.Fit().value().m_frame.origin.X;
  test.settings.torsoFitting.AddPointCorrespondenceFromModelPointsOutsideSilhouette = false;
  const float without = test.Fit().value().m_frame.origin.X;
  EXPECT_NEAR(with, 90, 35);
  EXPECT_NEAR(without, 0, 20);
}

TEST(TorsoFittingTest, ACertainElbowDrawsItsShoulder) {
  TestFittingScene test;
  for (const int side : BothSides) {
    SCOPED_TRACE(side);
    const XnPoint3D shoulder{side == LeftSide ? -175.0f : 175.0f, 250, 0};
    const auto shoulderAdvance = [&] { return Home.origin.Z - test.Fit().value().m_frame.ToWorld(shoulder).Z; };
    test.settings = {};
    test.arms = {};
    const float free = shoulderAdvance();

    // The tracker's own upper arm is 360 mm long, the body's 300.
    TrackedArm& arm = test.arms[side];
    arm.state = LimbState::Tracked;
    arm.middle = Home.ToWorld(shoulder) - XnVector3D{0, 0, 420};
    arm.root = arm.middle + XnVector3D{0, 0, 360};
    EXPECT_EQ(shoulderAdvance(), free);
    arm.elbowConstraintActive = true;
    const float drawn = shoulderAdvance();
    EXPECT_GT(drawn, free + 20);
    EXPECT_LE(drawn, 60);
    test.settings.torsoFitting.ElbowConstraintFixedLength = true;
    EXPECT_GT(shoulderAdvance(), drawn + 20);
    test.settings.torsoFitting.UseElbowConstraints = false;
    EXPECT_EQ(shoulderAdvance(), free);
  }
}

TEST(TorsoFittingTest, HandsAtTheChestHalveTheConfidence) {
  const XnPoint3D chest = Home.ToWorld({0, 320, -130}), belly = Home.ToWorld({0, 0, -130});
  const XnPoint3D face = Home.ToWorld({0, 500, -120});
  const struct {
    std::vector<XnPoint3D> detected;
    std::optional<XnPoint3D> lastRightHand;
    float confidence;
  } cases[] = {{{}, belly, 1},   {{}, face, 1},          {{}, chest, 0.5f},          {{}, {}, 0.5f},
               {{belly}, {}, 1}, {{chest}, belly, 0.5f}, {{chest, belly}, belly, 1}, {{belly}, chest, 0.5f}};
  TestFittingScene test;
  for (const auto& c : cases) {
    test.candidates.Clear();
    for (const XnPoint3D& hand : c.detected)
      test.candidates.hands.emplace_back().m_position = hand;
    test.previous->pose.arms[RightSide].present = c.lastRightHand.has_value();
    test.previous->pose.arms[RightSide].end = c.lastRightHand.value_or(chest);
    EXPECT_EQ(test.Fit().value().m_fConfidence, c.confidence) << &c - cases;
  }
}

TEST(TorsoFittingTest, AHandBeforeTheChestHardlyTurnsTheTorso) {
  TestFittingScene test;
  const WorldPointConverter& converter = *test.frame->levels[QVGA].converter;
  for (int i = 0; i < std::ssize(test.depth); ++i) {
    if (test.depth[i] == 0) continue;
    const XnPoint3D point =
        Home.ToLocal(converter.PixelToWorld(i % converter.Width(), i / converter.Width(), test.depth[i]));
    if (point.X > 0 && point.Y > 150 && test.model.CoversHeight(point.Y)) test.depth[i] -= 60;
  }
  test.ShowPicture();
  test.previous->pose.arms[RightSide].end = Home.ToWorld({80, 300, -130});
  EXPECT_LT(TestFittingScene::DegreesBetween(test.Fit().value().m_frame, Home), 7);
}

TEST(TorsoFittingTest, AnyPictureAndAnySettingsGiveAFrameOrNothing) {
  TestFittingScene test;
  const std::vector<uint16_t> model = test.depth;
  std::mt19937 random(3);
  const auto coin = [&] { return random() % 2 == 0; };
  const auto between = [&](float low, float high) { return std::uniform_real_distribution(low, high)(random); };
  for (int trial = 0; trial < 60; ++trial) {
    const int spread = 1 << random() % 14;
    for (size_t i = 0; i < model.size(); ++i) {
      test.userLabels[i] = trial % 3 == 0 ? random() % 8 != 0 : model[i] != 0;
      test.depth[i] = random() % 16 == 0 ? 0 : std::min<unsigned>(model[i] + random() % spread, 10000);
    }
    test.ShowPicture();
    test.LabelAll(static_cast<BodyLabel>(random() % 12));
    TorsoFittingSettings& fitting = test.settings.torsoFitting;
    for (bool* key : {&fitting.UseTorsoMaskForFitting, &fitting.AddPointCorrespondenceFromCloserModelPoints,
                      &fitting.ConstrainTorsoToContainApproximateCOM, &test.headVisibility.lostAfterCut,
                      &test.trackedHead.valid, &test.arms[LeftSide].elbowConstraintActive})
      *key = coin();
    fitting.OutlierOutsideDistanceThreshold = coin() ? 100 : coin() ? 4 : 1e30f;
    fitting.OutlierInsideDistanceThreshold = coin() ? 0 : between(-50, 500);
    test.settings.torsoCandidates.icpTypeStep1 = static_cast<IcpType>(random() % 6);
    test.settings.torsoCandidates.icpTypeStep2 = static_cast<IcpType>(random() % 6);
    test.arms[LeftSide].state = LimbState::Tracked;
    test.previous->pose.torso =
        TestFittingScene::Moved({0, 0, coin() ? 0 : between(-3000, 0)}, between(-180, 180), between(-180, 180));

    if (const FittedTorso fitted = test.Fit()) {
      EXPECT_NEAR(Determinant(fitted->m_frame.orientation), 1, 1e-3) << trial;
      EXPECT_LT(Length(fitted->m_frame.origin), 20000) << trial;
    }
  }
}

}  // namespace
