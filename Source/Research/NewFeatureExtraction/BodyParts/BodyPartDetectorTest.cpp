/*
 * Runs the detector on simulated pictures of a person and compares its finds with the simulated
 * pose, with prepared lists or with limits. Detect first computes the medial axis and the hand
 * filter's result, which Update takes as input, and returns the given candidates with the new ones
 * behind them. Its default gate makes every frame due. The last test replaces the person with
 * random patches, to see that no picture leads to numbers that aren't finite.
 */
#include "Research/NewFeatureExtraction/BodyParts/BodyPartDetector.h"

#include <gtest/gtest.h>

#include <random>

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"
#include "Research/NewFeatureExtraction/Silhouette/HandFilter.h"
#include "Research/NewFeatureExtraction/Silhouette/MedialAxis.h"
#include "SensorUtilities/Reports/SensorError.h"

namespace {

BodyPartCandidates Detect(const TrackerFrame& frame, const CandidateSettings& settings = {},
                          BodyPartCandidates candidates = {}, const DetectionGate& gate = {}, int resolution = QVGA) {
  BodyPartDetector({}, settings, resolution)
      .Update(frame, gate, MedialAxis({}).Update(frame),
              HandFilter({}, !settings.useMedialAxisForExtremes).Update(frame), candidates);
  return candidates;
}

// Returns the first candidate within the distance, which need not be the nearest, as a pointer
// into the caller's list. Without one it is null.
template <class Candidate>
const Candidate* FindNear(const std::vector<Candidate>& candidates, const XnPoint3D& place, float distanceMm) {
  for (const Candidate& candidate : candidates)
    if (Distance3(candidate.m_position, place) < distanceMm) return &candidate;
  return nullptr;
}

template <class Candidate>
void ExpectEndOf(const LimbPose& limb, const std::vector<Candidate>& candidates) {
  const Candidate* end = FindNear(candidates, limb.end, 100);
  // Leaves only this function when it fails; the calling test goes on with its next limb.
  ASSERT_NE(end, nullptr) << limb.end;
  // Unit vectors with a dot product of 0.95 are about 18 degrees apart.
  EXPECT_GT(Dot(end->m_direction, Normalize3(limb.end - limb.middle)), 0.95);
}

Simulation::Person InPsi(float x = 0, float z = 3000) {
  return Simulation::Person(x, z).Take(Simulation::Psi(), 30);
}

// This does not hold in every place: toes that begin more than 100 mm before the shin cut its line off, and that foot
// is missed.
TEST(BodyPartDetectorTest, FindsHeadHandsAndFeetWhereTheyAre) {
  const struct {
    float x, z;
    int workLevel;
    bool useMedialAxis;
  } cases[] = {{0, 3000, QQVGA, true}, {100, 3300, QQVGA, true}, {0, 3000, QVGA, true}, {0, 3000, QQVGA, false}};
  for (const auto& c : cases) {
    // The difference of the pointers is the index of the case, which a failure then shows.
    SCOPED_TRACE(&c - cases);
    TestTrackerScene test(InPsi(c.x, c.z), c.workLevel);
    const BodyPartCandidates found = Detect(test.Show(20), {.useMedialAxisForExtremes = c.useMedialAxis});
    const SkeletonPose truth = test.TruePose();
    ASSERT_EQ(found.heads.size(), 1u);
    // The camera sees the front of the head, so the found position is moved back by the offset
    // before it is compared with the true one.
    EXPECT_LT(Distance3(found.heads[0].m_position + XnVector3D{0, 0, test.body.headSurfaceOffset}, truth.head), 45);
    // Feet are counted, hands only searched for near their true places, because other parts such
    // as the head may pass the hand test too.
    EXPECT_EQ(found.feet.size(), 2u);
    for (const auto side : {LeftSide, RightSide}) {
      ExpectEndOf(truth.arms[side], found.hands);
      ExpectEndOf(truth.legs[side], found.feet);
    }
  }
}

TEST(BodyPartDetectorTest, RunsInEveryNthFrameWhileAPoseIsFollowed) {
  // With a rate of 3, frame 2 leaves a remainder and frame 3 none. Only the last case depends on
  // that, for it alone has both calibration and a chosen pose.
  const struct {
    DetectionGate gate;
    bool inSecondFrame, inThirdFrame;
  } cases[] = {
      {{}, true, true},
      {{.hasChosenPose = true}, true, true},
      {{.inLearnedSearch = true}, false, false},
      {{.isCalibrated = true}, true, true},
      {{.isCalibrated = true, .hasChosenPose = true}, false, true},
  };
  TestTrackerScene test(InPsi());
  TrackerFrame frame = test.Show(20);
  // The picture stays the same and only the number changes, so a missing head means that the
  // detector didn't run.
  for (const auto& c : cases)
    for (frame.id = 2; frame.id <= 3; ++frame.id)
      EXPECT_EQ(!Detect(frame, {.BodyPartDetectionRate = 3}, {}, c.gate).heads.empty(),
                frame.id == 2 ? c.inSecondFrame : c.inThirdFrame)
          << &c - cases;
}

TEST(BodyPartDetectorTest, AddsNothingThatIsListed) {
  TestTrackerScene test(InPsi());
  const TrackerFrame frame = test.Show(20);
  const BodyPartCandidates once = Detect(frame);
  const BodyPartCandidates twice = Detect(frame, {}, once);
  EXPECT_EQ(twice.heads.size(), 1u);
  EXPECT_EQ(twice.hands.size(), once.hands.size());
  EXPECT_EQ(twice.feet.size(), 2u);

  const BodyPartCandidates allowed = Detect(frame, {.allowSimilarCandidates = true}, once);
  // The permission for similar candidates doesn't extend to heads: AddHead never asks for it.
  EXPECT_EQ(allowed.heads.size(), 1u);
  // Besides the listed hands being found again, those that the first run dropped as similar to
  // each other may now come in, so there can be more than twice as many.
  EXPECT_GE(allowed.hands.size(), 2 * once.hands.size());
  EXPECT_EQ(allowed.feet.size(), 4u);

  // Positions stay as they are, only an elbow and a knee move: one hand is reversed and one foot
  // gets a knee 400 mm to its side. Neither counts as the same limb any longer, so the detector
  // adds its own again.
  BodyPartCandidates turned = once;
  turned.hands[0].m_direction = -turned.hands[0].m_direction;
  turned.feet[0].m_bHasBasePoint = true;
  turned.feet[0].m_basePoint = turned.feet[0].m_position + XnVector3D{400, 0, 0};
  EXPECT_EQ(Detect(frame, {}, turned).hands.size(), once.hands.size() + 1);
  EXPECT_EQ(Detect(frame, {}, turned).feet.size(), 3u);
}

TEST(BodyPartDetectorTest, OnlyASureTrackedHeadStandsForTheDetectedOne) {
  TestTrackerScene test(InPsi());
  const TrackerFrame frame = test.Show(20);
  BodyPartCandidates tracked = Detect(frame);
  // The detected head is passed off as a tracked one. The next expectation also relies on its
  // confidence being 1.
  tracked.heads.at(0).m_nSource = CandidateSource::Tracker;
  EXPECT_EQ(Detect(frame, {}, tracked).heads.size(), 1u);
  EXPECT_EQ(Detect(frame, {.allowSimilarCandidatesToTrackedOnes = true}, tracked).heads.size(), 2u);
  tracked.heads[0].m_fConfidence = 0.5f;
  EXPECT_EQ(Detect(frame, {}, tracked).heads.size(), 2u);
}

TEST(BodyPartDetectorTest, NoHeadIsBelowTheCenterOfMass) {
  TestTrackerScene test(InPsi());
  const TrackerFrame frame = test.Show(20);
  UserInfo user = frame.user;
  // Lifts the center of mass above the whole person, so that no blob gets as far as the head test.
  user.com.Y += 2000;
  const TrackerFrame topHeavy{frame.id,          frame.timestamp, frame.workLevel, frame.levels, frame.store,
                              frame.sceneLabels, frame.edges,     frame.floor,     user,         frame.body};
  EXPECT_TRUE(Detect(topHeavy).heads.empty());
}

TEST(BodyPartDetectorTest, NoLegIsRightBeforeTheLens) {
  TestTrackerScene test(InPsi());
  // The first foot is itself too near. The second is far enough, but its knee, towards the camera,
  // is not. The third has foot and knee at exactly 300, which is still allowed.
  const MedialAxisResult axis{{}, {{{0, 0, 299}, {0, 0, -1}}, {{500, 0, 600}, {0, 0, 1}}, {{0, 0, 300}, {0, -1, 0}}}};
  BodyPartCandidates found;
  BodyPartDetector({}, {}, QVGA).Update(test.Show(20), {}, axis, {}, found);
  ASSERT_EQ(found.feet.size(), 1u);
  EXPECT_EQ(found.feet[0].m_position.Z, 300);
}

TEST(BodyPartDetectorTest, RefusesAResolutionAboveTheCameras) {
  TestTrackerScene test(InPsi());
  EXPECT_THROW(Detect(test.Show(20), {}, {}, {}, VGA), SensorError);
}

TEST(BodyPartDetectorTest, FindsOnlyFinitePartsInAnyPicture) {
  constexpr int Width = ResolutionWidths[QVGA], Height = ResolutionHeights[QVGA];
  constexpr uint16_t Depths[] = {0, 1, 30, 400, 1500, 1560, 3000, 3100, 9990};
  TestTrackerScene test(InPsi());
  // The fixed seed gives the same pictures in each run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int picture = 0; picture < 60; ++picture) {
    // The background alternates between 0, which is no depth, and 4000.
    Array2D<uint16_t> depth(Height, Width, picture % 2 * 4000), labels(Height, Width, 0);
    for (int patch = 0; patch < 40; ++patch) {
      // A patch may begin up to 10 pixels outside the picture and may also reach beyond its far
      // edges, so it is clipped before it is filled in.
      const int x = static_cast<int>(random() % Width) - 10, y = static_cast<int>(random() % Height) - 10;
      const Rect2D box{x, y, x + 10 + static_cast<int>(random() % 30), y + 10 + static_cast<int>(random() % 60)};
      depth.Fill(box.ClippedTo(Rect2D::Whole(Width, Height)), Depths[random() % std::size(Depths)]);
      labels.Fill(box.ClippedTo(Rect2D::Whole(Width, Height)), TestTrackerScene::UserId);
    }
    const TrackerFrame frame = test.Show({depth.begin(), depth.end()}, {labels.begin(), labels.end()});
    const BodyPartCandidates found =
        Detect(frame, {.useMedialAxisForExtremes = picture % 3 != 0}, {}, {}, QQQVGA + picture / 20);
    // One term that isn't finite spoils the sum, so a single check covers position and radius.
    for (const HeadCandidate& head : found.heads)
      EXPECT_TRUE(std::isfinite(Length(head.m_position) + head.m_fRadius));
    // A direction with NaN fails here as well, since no comparison with it is true.
    for (const HandCandidate& hand : found.hands)
      EXPECT_NEAR(Length(hand.m_direction), 1, 1e-3);
    for (const FootCandidate& foot : found.feet)
      EXPECT_NEAR(Length(foot.m_direction), 1, 1e-3);
  }
}

}  // namespace
