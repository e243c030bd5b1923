/*
 * Runs DecideJoints on one leg, with a different mix of lines, followed joints and flags in each
 * row of a table. The points are chosen so that most ways of finding the knee lead to the same
 * place, and a row names its own result where they do not. Each row starts from new evidence and a
 * new leg.
 */
#include "Research/NewFeatureExtraction/Limbs/LegJoints.h"

#include <gtest/gtest.h>

namespace {

// A thigh of 500 mm that slopes towards the camera, and an upright shank of 400 mm.
constexpr XnPoint3D Hip{0, 0, 3000}, Knee{0, -400, 2700}, Foot{0, -800, 2700}, Missing{0, 0, 0};
// From the hip it is 400 mm up and 300 mm forward, so 500 mm away like Knee.
constexpr XnPoint3D OtherKnee{0, 400, 2700};  // the shank's line is a thigh's length from the hip there too
constexpr Line3D<float> Thigh{Hip, {0, -0.8f, -0.6f}}, Shank{{0, -600, 2700}, {0, -1, 0}};
// It passes the hip at 600 mm, so a thigh of 500 mm cannot reach it.
constexpr Line3D<float> FarShank{{0, -600, 2400}, {0, -1, 0}};

struct JointsCase {
  const char* what;
  std::optional<Line3D<float>> thigh = {}, shank = {};
  std::optional<XnPoint3D> trackedKnee = {}, trackedFoot = {};
  // It decides between Knee and OtherKnee when the shank's line offers both. With a foot at Foot,
  // OtherKnee drops out before that, being 1200 mm from it where 600 are allowed.
  XnPoint3D expectedAt = Knee;  // by the knee's motion
  bool facingSensor = false, thighUnreliable = false, shankUnreliable = false;
  XnPoint3D knee = Knee, foot = Foot;
};

// The foot straight before the hip is 900 mm away, just the length of both bones, so the knee lies
// on the straight line at 500 mm. A foot at the hip gives no direction to bend in, and so no knee.
TEST(LegJointsTest, TakesTheBestOfWhatWasFound) {
  const JointsCase cases[] = {
      {.what = "followed joints go first", .thigh = Thigh, .shank = FarShank, .trackedKnee = Knee, .trackedFoot = Foot},
      {.what = "two lines", .thigh = Thigh, .shank = Shank},
      {.what = "the knee that is expected",
       .shank = Shank,
       .expectedAt = OtherKnee,
       .knee = OtherKnee,
       .foot = {0, 0, 2700}},
      {.what = "but not far from the foot", .shank = Shank, .trackedFoot = Foot, .expectedAt = OtherKnee},
      {.what = "a shank out of reach",
       .thigh = Thigh,
       .shank = FarShank,
       .knee = {0, -400, 2400},
       .foot = {0, -800, 2400}},
      {.what = "the same with a foot", .shank = FarShank, .trackedFoot = Foot},
      {.what = "the same alone", .shank = FarShank, .knee = Missing, .foot = {0, -400, 0}},
      {.what = "thigh and foot", .thigh = Thigh, .trackedFoot = Foot},
      {.what = "a thigh alone", .thigh = Thigh, .foot = Missing},
      {.what = "a foot alone", .trackedFoot = Foot, .knee = Missing},
      {.what = "a foot of a leg said to face the camera", .trackedFoot = Foot, .facingSensor = true},
      {.what = "a foot straight before the hip",
       .trackedFoot = XnPoint3D{0, 0, 2100},
       .knee = {0, 0, 2500},
       .foot = {0, 0, 2100}},
      {.what = "a foot at the hip", .trackedFoot = Hip, .facingSensor = true, .knee = Missing, .foot = Hip},
      {.what = "a shank out of view hangs down", .thigh = Thigh, .shank = FarShank, .shankUnreliable = true},
      {.what = "a thigh out of view",
       .thigh = Thigh,
       .shank = Shank,
       .thighUnreliable = true,
       .knee = Missing,
       .foot = Missing},
  };
  BodyParameters body;
  body.upperLegLength = 500;
  body.lowerLegLength = 400;
  // This must follow the lengths, as the knee's distance from the foot is checked against the
  // squared length of the shank.
  body.ComputeDerivedValues();
  for (const JointsCase& c : cases) {
    SCOPED_TRACE(c.what);
    LegEvidence evidence;
    evidence.hipFromTorso = Hip;
    // With fewer than two pixels DecideJoints would stop after the hip.
    evidence.pixelCount = 100;
    evidence.thighLine = c.thigh;
    evidence.shankLine = c.shank;
    evidence.trackedKnee = c.trackedKnee;
    evidence.trackedFoot = c.trackedFoot;
    TrackedLeg leg;
    leg.upperLength = body.upperLegLength;
    leg.lowerLength = body.lowerLegLength;
    // About this axis the knee bends towards the camera. With the foot at Foot, that puts it at
    // Knee.
    leg.bendAxis = {-1, 0, 0};
    leg.legFacingSensor = c.facingSensor;
    leg.thighUnreliable = c.thighUnreliable;
    leg.shankUnreliable = c.shankUnreliable;

    // A path of no length makes the expected place a single point.
    DecideJoints(body, evidence, {c.expectedAt, c.expectedAt}, leg);
    EXPECT_EQ(leg.root, Hip);
    EXPECT_LT(Distance3(leg.middle, c.knee), 1) << leg.middle;
    EXPECT_LT(Distance3(leg.end, c.foot), 1) << leg.end;
    // The row without a usable shank has a thigh's line. Without one, the end would still count as
    // observed.
    EXPECT_EQ(leg.endObserved, !c.shankUnreliable);
  }
}

}  // namespace
