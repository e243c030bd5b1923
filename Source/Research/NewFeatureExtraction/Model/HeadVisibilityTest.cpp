/*
 * Checks the two updates of HeadVisibility separately. The first test leads one object through a
 * series of frames, since each answer depends on the one before; the second starts each case
 * afresh with a lost head. Both place heads relative to HeadSurfaceAboveTorso, so they hold for
 * whatever measures the body has.
 */
#include "Research/NewFeatureExtraction/Model/HeadVisibility.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"

namespace {

constexpr float DistanceMm = 3000;

// An upright pose with its head on one row of the picture, and a torso that expects it on another.
SkeletonPose PoseWithHeadAt(const TrackerFrame& frame, float headRow, float expectedRow) {
  const WorldPointConverter& converter = *frame.levels[QQVGA].converter;
  SkeletonPose pose;
  pose.head = converter.ProjectiveToRealWorld(80, headRow, DistanceMm);
  // Taking the head's offset from the wanted point makes HeadSurfaceAboveTorso arrive at that
  // point again. This works only while the pose keeps the default orientation for which the offset
  // was computed.
  pose.torso.origin =
      converter.ProjectiveToRealWorld(80, expectedRow, DistanceMm) - HeadSurfaceAboveTorso({}, frame.body);
  return pose;
}

TEST(HeadVisibilityTest, AHeadIsCutNearTheTopAndStaysSoALittleFurtherDown) {
  TestTrackerScene test(Simulation::Person(0, DistanceMm));
  const TrackerFrame shown = test.Show(1);
  UserInfo user = shown.user;
  // Built again around the local user, so that the loop's changes to his box reach the frame.
  const TrackerFrame frame{shown.id,          shown.timestamp, shown.workLevel, shown.levels, shown.store,
                           shown.sceneLabels, shown.edges,     shown.floor,     user,         shown.body};
  // The order matters. Row 14.5 counts as cut only because the step before was cut, which raises
  // the limit from 6 to 15; row 15.5 then frees the head. The fifth step is cut by the expected
  // row alone, and in the last a single free row above the user outweighs both heads.
  const struct {
    int freeRows;  // above the user
    float headRow, expectedRow;
    bool cut;
  } steps[] = {{0, 6.5f, 6.5f, false},   {0, 5.5f, 30, true}, {0, 14.5f, 30, true},
               {0, 15.5f, 15.5f, false}, {0, 30, 5.5f, true}, {1, 5.5f, 5.5f, false}};

  HeadVisibility head;
  for (const auto& step : steps) {
    user.boundsPix[QQVGA].minY = frame.levels[QQVGA].region.minY + step.freeRows;
    head.CheckHeadAboveTopEdge(frame, PoseWithHeadAt(frame, step.headRow, step.expectedRow));
    EXPECT_EQ(head.cutByTop, step.cut) << "step " << &step - steps;
  }
}

TEST(HeadVisibilityTest, OnlyACertainHeadThatIsDetectedAboveTheTorsoEndsItsLoss) {
  // The limit is 200 mm across the torso's axis: 140 both sideways and backwards make 198 mm, 143
  // make 202 mm.
  const struct {
    CandidateSource source;
    float confidence;
    XnVector3D offset;
    bool found;
  } cases[] = {
      {CandidateSource::ExtremePoint, 1, {140, 0, 140}, true},
      {CandidateSource::ExtremePoint, 1, {0, 500, 0}, true},  // its height does not matter
      {CandidateSource::ExtremePoint, 1, {143, 0, 143}, false},
      {CandidateSource::ExtremePoint, 0.9f, {0, 0, 0}, false},
      {CandidateSource::Tracker, 1, {0, 0, 0}, false},
  };
  const BodyParameters body;
  for (const auto& c : cases) {
    PoseCandidate chosen;
    chosen.pose.torso.origin = {300, 100, DistanceMm};
    chosen.head.m_nSource = c.source;
    chosen.head.m_fConfidence = c.confidence;
    chosen.head.m_position = HeadSurfaceAboveTorso(chosen.pose.torso, body) + c.offset;

    // Both flags start set, as a successful detection has to clear them together and a rejected
    // one must leave both.
    HeadVisibility head{.lostAfterCut = true, .lost = true};
    head.CheckHeadReacquired(chosen, body);
    EXPECT_NE(head.lostAfterCut, c.found) << "case " << &c - cases;
    EXPECT_NE(head.lost, c.found) << "case " << &c - cases;
  }
}

}  // namespace
