/*
 * Runs the leg tracker on a synthetic person whose true pose is known, and compares joints, states
 * and visibility with that truth. LegRig stands in for the rest of the pipeline: it seeds the
 * tracker from frame 0, Track shows and labels a frame and updates the tracker, and Finish hands
 * back the chosen pose. A test that passes the true pose to Finish checks one step at a time,
 * while one that passes TrackedPose lets errors build up as they would in use.
 */
#include "Research/NewFeatureExtraction/Limbs/LegTracker.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "Research/NewFeatureExtraction/Limbs/TestFollowedPerson.h"
#include "SensorUtilities/Geometry/Angles.h"
#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

using Simulation::Person;

// Thigh and shank are about 69 degrees apart (cosine 0.35), enough to count as bent in the test
// below. Aside has equal directions, so there the knee stays straight while the leg is about 31
// degrees out.
constexpr Simulation::Limb KneeUp = {{0.1f, -0.5f, 1}, {0, -1, -0.1f}};
constexpr Simulation::Limb Aside = {{0.6f, -1, 0}, {0.6f, -1, 0}};

Simulation::Pose WithLeg(int side, const Simulation::Limb& leg) {
  Simulation::Pose pose;
  pose.legs[side] = leg;
  return pose;
}

Person Exercising() {
  Person person(0, 2800);
  for (const int side : BothSides)
    person.Take(WithLeg(side, KneeUp), 25).Take({}, 15).Take(WithLeg(side, Aside), 20).Take({}, 15);
  return person;
}

// The tracker in its place between two poses, started from the true pose of frame 0.
struct LegRig : TestLabelledScene {
  // Reseeding from the true pose of frame 0 means that the first Track already has legs to follow.
  explicit LegRig(const Person& person, const LegTrackerSettings& settings = {},
                  const ResolutionSettings& resolutions = {}, int workLevel = QQVGA)
      : TestLabelledScene(person, resolutions, workLevel), tracker(settings, resolutions.legTrackerRes) {
    Show(0);
    Finish(TruePose(), true);
  }

  void Track(int frame) { Track(Show(frame)); }
  void Track(const TrackerFrame& frame) {
    Label(frame);
    tracker.Update(frame, previous, motion, segmentation.Labels(), torsoModel);
  }
  void Finish(const SkeletonPose& pose, bool reseed) {
    const BodyLabels& labels = segmentation.Labels();
    // The tracker takes over the pose before Choose passes it on to the scene. With reseed false
    // the record keeps its states, so hysteresis and the carried axis can be tested.
    for (const int side : BothSides)
      tracker.UpdateSideFromPose(levels[labels.coarse.resolution], body, labels, side, pose, reseed);
    Choose(pose);
  }
  // The true pose, but with the legs that were tracked.
  SkeletonPose TrackedPose() const {
    SkeletonPose pose = TruePose();
    for (const int side : BothSides) {
      const TrackedLeg& leg = Leg(side);
      const bool isTracked = leg.state == LimbState::Tracked;
      // A leg that is not tracked stays where it was in the previous pose. The hips are always the
      // true ones, so only knee and foot can drift.
      pose.legs[side].middle = isTracked ? leg.middle : leg.previous.middle;
      pose.legs[side].end = isTracked ? leg.end : leg.previous.end;
    }
    // The joints were changed by hand, so the fixed-point copies have to be brought up to date.
    pose.UpdateFixedPoint();
    return pose;
  }
  const TrackedLeg& Leg(int side) const { return tracker.Legs()[side]; }

  LegTracker tracker;
};

TEST(LegTrackerTest, FollowsLegsThatAreRaisedAndSpread) {
  // The first case measures single steps from a correct pose. The others feed the tracker its own
  // result, with labels and work level at various resolutions; QVGA has no labels and makes the
  // tracker fall back on the upscaled ones.
  const struct {
    const char* what;
    bool fromTruth;
    ResolutionSettings resolutions = {};
    int workLevel = QQVGA;
  } cases[] = {
      {"seeded anew in every frame", true},
      {"on its own", false},
      {"at a resolution without labels", false, {.legTrackerRes = QVGA}},
      {"coarser than the edge distances", false, {}, QVGA},
      {"all coarse", false, {.bodySegmentationUpscaledRes = QQQVGA, .legTrackerRes = QQQVGA}, QQQVGA},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const Person person = Exercising();
    LegRig rig(person, {}, c.resolutions, c.workLevel);
    int legs = 0, tracked = 0, feet = 0, thighs = 0, shanks = 0, bent = 0, knees = 0;
    std::vector<float> footErrors, kneeErrors;
    for (int frame = 1; frame < person.Length(); ++frame) {
      rig.Track(frame);
      const SkeletonPose truth = rig.TruePose();
      for (const int side : BothSides) {
        const TrackedLeg& leg = rig.Leg(side);
        ++legs;
        // Counted before the state is looked at, so a bent leg that is not tracked lowers the
        // share of knees found.
        bent += leg.previous.bendCosine < std::cos(ToRadians(45));
        if (leg.state != LimbState::Tracked) continue;
        ++tracked;
        feet += leg.endTracked;
        knees += leg.middleTracked;
        thighs += rig.tracker.Evidence(side).thighLine.has_value();
        shanks += rig.tracker.Evidence(side).shankLine.has_value();
        // The expected offset from the ankle, 55 mm up and 70 mm forward, is already about 89 mm
        // long, which leaves some 26 mm of the 115 allowed for real error.
        footErrors.push_back(Distance3(leg.end, truth.legs[side].end));
        kneeErrors.push_back(Distance3(leg.middle, truth.legs[side].middle));
      }
      rig.Finish(c.fromTruth ? truth : rig.TrackedPose(), c.fromTruth);
    }
    EXPECT_GE(tracked, 0.95 * legs);
    EXPECT_GE(feet, 0.93 * legs);
    EXPECT_GE(thighs, 0.9 * legs);
    EXPECT_GE(shanks, 0.93 * legs);
    // Makes sure that the share of knees below rests on enough bent legs.
    EXPECT_GT(bent, 20);
    EXPECT_GE(knees, 0.8 * bent);
    // A tracked foot lies on the visible surface, some 55 mm above the ankle and 70 mm before it.
    EXPECT_LT(QuantileOf(footErrors, 0.95f), 115);
    EXPECT_LT(QuantileOf(kneeErrors, 0.5f), 50);
    EXPECT_LT(QuantileOf(kneeErrors, 0.95f), 90);
  }
}

TEST(LegTrackerTest, EdgeSamplesLieOnTheMiddleOfTheirLeg) {
  LegRig rig(Person(0, 2800));
  rig.Track(1);
  const SkeletonPose truth = rig.TruePose();
  for (const int side : BothSides) {
    // A single line from hip to foot is enough because this person stands with straight legs. Only
    // X is compared, as the samples may lie on the surface before the bone.
    const Segment3D middleLine{truth.legs[side].root, truth.legs[side].end};
    const std::vector<Vector3DFP>& samplesQ4 = rig.tracker.Evidence(side).edgeSamplesQ4;
    EXPECT_GT(samplesQ4.size(), 20);
    for (const Vector3DFP& sampleQ4 : samplesQ4) {
      const XnPoint3D sample = ToFloat(sampleQ4, LegPointBits);
      EXPECT_NEAR(sample.X, middleLine.ClosestPoint(sample).X, 50) << sample;
    }
  }
}

TEST(LegTrackerTest, HiddenLegsAreHeldOrLost) {
  for (const bool allowLostLegs : {true, false}) {
    LegRig rig(Person(0, 2800), {.allowLostLegs = allowLostLegs});
    // Stands between sensor and legs and hides them, so no joints are found in front of the camera
    // and the state depends on allowLostLegs alone.
    rig.scene.boxes.push_back({.x = 0, .z = 2000, .width = 1000, .height = 950, .depth = 100});
    rig.Track(1);
    EXPECT_EQ(rig.Leg(LeftSide).state, allowLostLegs ? LimbState::Held : LimbState::Lost);

    // A lost leg waits to be seeded, however plain it is to see.
    rig.scene.boxes.clear();
    // A held leg is tried again from its previous pose, whereas Update passes over a lost one.
    rig.Track(2);
    EXPECT_EQ(rig.Leg(LeftSide).state, allowLostLegs ? LimbState::Tracked : LimbState::Lost);
  }
}

TEST(LegTrackerTest, StartsWithoutSeedingAndStopsWhenReset) {
  LegRig rig(Person(0, 2800));
  // A new tracker drops the seeding that the rig has done, so StartSides alone has to get the legs
  // going.
  rig.tracker = LegTracker({}, QQVGA);
  rig.tracker.StartSides(rig.body);
  rig.Track(1);
  EXPECT_EQ(rig.Leg(RightSide).state, LimbState::Tracked);
  EXPECT_EQ(rig.Leg(RightSide).lowerLength, rig.body.lowerLegLength);

  rig.tracker.Reset();
  rig.Track(2);
  EXPECT_FALSE(rig.Leg(RightSide).IsOffered());
}

TEST(LegTrackerTest, TheEndOfWhatIsSeenIsNoFoot) {
  LegRig behindBox(Person(0, 2800));
  behindBox.scene.boxes.push_back({.x = 0, .z = 2400, .width = 1000, .height = 260, .depth = 100});
  behindBox.Track(1);
  // The box covers only the feet. The lowest visible point of the shank must not pass for a foot,
  // yet the leg stays tracked and its end is estimated.
  EXPECT_FALSE(behindBox.Leg(LeftSide).endTracked);
  EXPECT_EQ(behindBox.Leg(LeftSide).state, LimbState::Tracked);
  EXPECT_LT(Distance3(behindBox.Leg(LeftSide).end, behindBox.TruePose().legs[LeftSide].end), 110);
}

TEST(LegTrackerTest, ANewLegIsJudgedByHowMuchOfItCanBeSeen) {
  LegRig rig(Person(0, 2800));
  rig.scene.boxes.push_back({.x = 0, .z = 1500, .width = 1000, .height = 700, .depth = 100});
  // The frame is shown but not tracked, so the visibility comes from the seeding alone.
  rig.Show(1);
  rig.Finish(rig.TruePose(), true);
  EXPECT_EQ(rig.Leg(LeftSide).footVisibility, LimbVisibility::Hidden);

  // The shank has a sample every 100 mm, and the view ends 100 mm above the edge of the picture.
  SkeletonPose pose = rig.TruePose();
  LimbPose& leg = pose.legs[LeftSide];
  const WorldPointConverter& converter = *rig.levels[QQQVGA].converter;
  const float viewEnd = 100 + converter.ProjectiveToRealWorld(0, static_cast<float>(converter.Height()), 2800).Y;
  for (const auto& [samplesInView, isUnreliable] : {std::pair{3, false}, {2, true}}) {
    // The samples lie 50 mm off the limit, clear of rounding. For 3 in view they are at +250,
    // +150, +50, -50 and -150 mm from it, so 0.4 are out, below the 0.5 that a new leg has to
    // pass. For 2 in view, 0.6 are out. Each round reseeds, so the one before has no influence.
    leg.middle = {leg.root.X, viewEnd + 100 * static_cast<float>(samplesInView) - 50, 2800};
    leg.end = leg.middle - XnVector3D{0, 400, 0};
    rig.Finish(pose, true);
    EXPECT_EQ(rig.Leg(LeftSide).shankUnreliable, isUnreliable) << samplesInView;
  }
}

TEST(LegTrackerTest, AShankBelowThePictureHangsFromItsThigh) {
  LegRig rig(Person(0, 1000));
  rig.Track(1);
  const TrackedLeg& leg = rig.Leg(LeftSide);
  EXPECT_TRUE(leg.shankUnreliable);
  ASSERT_EQ(leg.state, LimbState::Tracked);
  // The leg counts as tracked, but its end must be marked as not observed, since it was estimated.
  EXPECT_FALSE(leg.ToFootCandidate().m_bEndObserved);
  EXPECT_LT(Distance3(leg.end, rig.TruePose().legs[LeftSide].end), 150);
}

TEST(LegTrackerTest, TheKneeChangesItsStateWithHysteresisAndKeepsItsAxis) {
  LegRig rig(Person(0, 2800));
  const struct {
    float degrees;
    LimbBend bend;
  } steps[] = {{0, LimbBend::Extended}, {33, LimbBend::Extended}, {36, LimbBend::Bent},
               {27, LimbBend::Bent},    {154, LimbBend::Bent},    {156, LimbBend::Flexed},
               {146, LimbBend::Flexed}, {144, LimbBend::Bent},    {24, LimbBend::Extended}};
  // The order matters, as each step starts from the state that the one before has left. 27 degrees
  // follows a bent knee and stays Bent, though 33 after a straight one stays Extended.
  for (const auto& step : steps) {
    rig.Track(0);
    SkeletonPose pose = rig.TruePose();
    LimbPose& leg = pose.legs[LeftSide];
    leg.middle = leg.root + XnVector3D{0, -400, 0};
    // The shank swings towards +Z, so Cross(thigh, shank) points along (-1, 0, 0) at each angle
    // between 0 and 180 degrees. Near both ends the axis has to be carried over instead, and must
    // come out the same.
    leg.end = leg.middle + XnVector3D{0, -std::cos(ToRadians(step.degrees)), std::sin(ToRadians(step.degrees))} * 400;
    rig.Finish(pose, false);
    EXPECT_EQ(rig.Leg(LeftSide).bend, step.bend) << step.degrees;
    EXPECT_LT(Distance3(rig.Leg(LeftSide).bendAxis, {-1, 0, 0}), 0.01) << step.degrees;
  }
}

TEST(LegTrackerTest, TheAxisOfAStraightKneeTurnsWithTorsoAndThigh) {
  LegRig rig(Person(0, 2800));
  rig.Track(1);
  SkeletonPose pose = rig.TruePose();
  const XnMatrix3X3 turn = RotationAboutAxis({0, 1, 0}, ToRadians(40));
  const XnMatrix3X3 spread = RotationAboutAxis(turn * XnVector3D{0, 0, 1}, ToRadians(30));
  pose.torso.orientation = turn * pose.torso.orientation;
  LimbPose& leg = pose.legs[LeftSide];
  const XnVector3D thigh = spread * (turn * (leg.middle - leg.root));
  leg.middle = leg.root + thigh;
  // Thigh and shank run in one direction, so their cross product shows no axis and the old one has
  // to be turned.
  leg.end = leg.middle + thigh;
  // Read before Finish, which overwrites the axis.
  const XnVector3D expected = spread * (turn * rig.Leg(LeftSide).bendAxis);
  rig.Finish(pose, false);
  EXPECT_LT(Distance3(rig.Leg(LeftSide).bendAxis, expected), 0.02);
}

TEST(LegTrackerTest, ALegThatChangesSidesIsFollowedOnItsNewSide) {
  LegRig rig(Person(0, 2800).Take(WithLeg(LeftSide, KneeUp), 10).Take(WithLeg(LeftSide, KneeUp), 10));
  rig.Show(12);
  rig.Finish(rig.TruePose(), true);
  rig.Track(13);
  // A mark that shows whether the record itself has moved to the other side.
  rig.tracker.Legs()[LeftSide].sideConfidence = 0.9f;

  // Has to be taken before SwapSides, because it reads the legs by their old sides.
  SkeletonPose pose = rig.TrackedPose();
  std::swap(pose.legs[LeftSide], pose.legs[RightSide]);
  rig.tracker.SwapSides();
  // The predictions were made for the old sides.
  rig.motion.Reset();
  rig.Finish(pose, false);
  EXPECT_EQ(rig.Leg(RightSide).sideConfidence, 0.9f);
  // Holds only if the swapped pose and the swapped record have the same foot.
  EXPECT_TRUE(rig.Leg(RightSide).endFromTracking);

  rig.Track(14);
  EXPECT_TRUE(rig.Leg(RightSide).middleTracked);
  for (const int side : BothSides)
    EXPECT_LT(Distance3(rig.Leg(side).end, rig.TruePose().legs[OtherSide(side)].end), 115);
}

// Most of what this looks for only the sanitizers can see.
TEST(LegTrackerTest, SurvivesNoiseAndWildPoses) {
  // The fixed seed makes a failure repeatable.
  std::mt19937 random(1);
  const auto pick = [&](std::initializer_list<float> values) { return values.begin()[random() % values.size()]; };
  for (const float size : {1.0f, 200.0f, BodyParameters::MaxSizeMm}) {
    LegRig rig(Person(0, 2800),
               {.trackingDistanceRW = size, .kneeValidationRadiusRW = size, .footTrackingBinSize = size});
    rig.body.upperLegRadius = size;
    std::vector<uint16_t> depth(320 * 240), labels(depth.size());
    for (int frame = 0; frame < 30; ++frame) {
      const float spread = pick({50, 300, 9000}), nearest = pick({0, 900, 2600});
      for (size_t i = 0; i < depth.size(); ++i) {
        depth[i] =
            static_cast<uint16_t>(std::min(nearest + static_cast<float>(random() % 100) / 100 * spread, 9999.0f));
        // About one pixel in eight gets the label 0, which leaves the user full of holes.
        labels[i] = random() % 8 != 0;
      }
      rig.Track(rig.Show(depth, labels));
      SkeletonPose pose = rig.TruePose();
      for (LimbPose& leg : pose.legs) {
        // Mixes plausible joints with ones behind the camera, almost in it or 10 km away, in order
        // to strain projections and fixed-point conversions.
        for (XnPoint3D* joint : {&leg.root, &leg.middle, &leg.end})
          *joint = {pick({0, 200, -1e7f}), pick({0, -400, 400}), pick({nearest, nearest + 100, 0.001f, -500, 1e7f})};
      }
      // Lost and held legs may have any joints, but a tracked one must have a finite shank.
      for (const TrackedLeg& leg : rig.tracker.Legs())
        ASSERT_TRUE(leg.state != LimbState::Tracked || std::isfinite(SquaredDistance3(leg.middle, leg.end)));
      pose.UpdateFixedPoint();
      // Reseeds in 10 of the 30 frames, so that legs lost to the noise come back and both ways of
      // taking over a pose are met.
      rig.Finish(pose, frame % 3 == 0);
    }
  }
}

}  // namespace
