/*
 * Checks which heads are put on a torso and how the torso then gives way to its head. A fixture
 * passes one torso of a chosen source, together with a list of heads, through the same
 * PartialPoses object. The tests read back the kept heads, the moved torso frame and the joints
 * placed from it.
 */
#include "Research/NewFeatureExtraction/BodyParts/PartialPoses.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Model/FittedTorso.h"
#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"
#include "SensorUtilities/Geometry/TestMatrix3x3.h"

namespace {

using enum CandidateSource;

constexpr Frame3D Torso{{0, 0, 2500}};

class PartialPosesTest : public testing::Test {
protected:
  PartialPosesTest() { test.body = {}; }

  // A head that lies so far beside the place where the torso's belongs.
  static HeadCandidate Head(CandidateSource source, float x, float confidence = 1) {
    HeadCandidate head;
    head.m_nSource = source;
    head.m_fConfidence = confidence;
    // This is a point on the head's surface. The centre lies 100 mm behind it, at z = 2500, which
    // is straight above the torso when x is 0.
    head.m_position = {x, 475, 2400};
    return head;
  }

  std::span<const PartialPose> Update(CandidateSource source, float confidence,
                                      const std::vector<HeadCandidate>& heads) {
    const TorsoCandidate torso = MakeTorsoCandidate(Torso, source, confidence);
    // A tracked head counts as such only when it comes first in the list.
    const bool isTracked = !heads.empty() && heads[0].m_nSource == Tracker;
    return poses.Update(frame, {&torso, 1}, heads, isTracked ? TrackedHead{true, heads[0]} : TrackedHead{});
  }

  TestTrackerScene test{Simulation::Person(0, 3000)};
  TrackerFrame frame = test.Show(0);
  PartialPoses poses;
};

// The limit of 110 mm is inclusive: a head at 110 merges with the tracked one and a head at 111
// stays. A tracked head of confidence 0 gives way to a seen one. Of two near heads only the last,
// at -60, is dropped, and without a tracked head none is.
TEST_F(PartialPosesTest, AHeadAtTheTrackedOnesPlaceCountsAsOneWithIt) {
  const struct {
    std::vector<HeadCandidate> heads;
    std::vector<float> kept;
  } cases[] = {{{}, {}},
               {{Head(Tracker, 0), Head(ExtremePoint, 110)}, {0}},
               {{Head(Tracker, 0), Head(ExtremePoint, 111)}, {0, 111}},
               {{Head(Tracker, 0, 0), Head(ExtremePoint, 110)}, {110}},
               {{Head(Tracker, 0), Head(ExtremePoint, 50), Head(ExtremePoint, -60)}, {0, 50}},
               {{Head(ExtremePoint, 0), Head(ExtremePoint, 50)}, {0, 50}}};
  for (const auto& c : cases) {
    std::vector<float> kept;
    for (const PartialPose& partial : Update(TorsoFitting, 1, c.heads))
      kept.push_back(partial.pose.head.X);
    EXPECT_EQ(kept, c.kept) << &c - cases;
  }
}

TEST_F(PartialPosesTest, AGuessedTorsoMovesUnderItsHead) {
  const struct {
    CandidateSource source;
    float confidence;
    bool moves;
  } cases[] = {{TorsoFitting, 1, false}, {Assumed, 0, false},    {UpsideDownTorso, 0.75f, false}, {Assumed, 0.5f, true},
               {TorsoDetector, 1, true}, {Calibration, 1, true}, {MirroredTorso, 0.5f, true}};
  HeadCandidate head = Head(ExtremePoint, 200);
  // Brings the head out of the torso's plane, to a centre at z = 2460.
  head.m_position.Z -= 40;
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const auto partials = Update(c.source, c.confidence, {head});
    ASSERT_EQ(partials.size(), 1);
    const SkeletonPose& pose = partials[0].pose;
    EXPECT_EQ(pose.headFP, (Vector3DFP{200, 475, 2460}));
    // Only the part of the way to the head within the torso's plane is followed, so a moved torso
    // has its head place at x = 200 but still at z = 2500.
    EXPECT_LT(Distance3(HeadAboveTorso(pose.torso, test.body), {c.moves ? 200.0f : 0, 475, 2500}), 0.01);
    // The turned frame must remain a rotation and not become a reflection.
    EXPECT_NEAR(Determinant(pose.torso.orientation), 1, 1e-5);
    // The shoulders belong to the torso as it ends up, so they must be placed after it has moved.
    EXPECT_EQ(pose.arms[LeftSide].rootFP, ToFixedPoint(pose.torso.ToWorld({-175, 250, 0}), 0));
    // The candidate stored beside the pose keeps the frame it came with.
    EXPECT_EQ(partials[0].torso.m_frame.origin, Torso.origin);
  }
}

TEST_F(PartialPosesTest, ATorsoThatWasUpsideDownGetsOneHeadInAnyCase) {
  // Both heads would go on any other torso; here only the nearer one does, 240 mm off against 250.
  auto partials = Update(UpsideDownTorso, 0.75f, {Head(ExtremePoint, 250), Head(ExtremePoint, -240)});
  ASSERT_EQ(partials.size(), 1);
  EXPECT_EQ(partials[0].pose.head.X, -240);

  // At 251 mm the only head is too far from its place, so an assumed one with confidence 0 stands
  // exactly there.
  partials = Update(UpsideDownTorso, 0.75f, {Head(ExtremePoint, 251)});
  ASSERT_EQ(partials.size(), 1);
  EXPECT_EQ(partials[0].head.m_nSource, Assumed);
  EXPECT_EQ(partials[0].pose.head, HeadAboveTorso(Torso, test.body));
  EXPECT_EQ(partials[0].pose.headConfidence, 0);
}

}  // namespace
