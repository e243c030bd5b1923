/*
 * Runs the foot and knee checks on rendered pictures of a person who holds one leg still. In the
 * two tables of cases, the first case passes unchanged and the others alter the picture, the pose,
 * the body, the leg or a setting. Every case builds its own fixture, so no change leaks into the
 * next. The fixture takes the leg from the true pose, so the tests depend on the checks and not on
 * how well a joint was tracked.
 */
#include "Research/NewFeatureExtraction/Limbs/FootAndKneeChecks.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Silhouette/TestLabelledScene.h"

namespace {

// The left leg of somebody who holds still, with all that the checks read. A case changes one thing.
struct CheckedLeg : TestLabelledScene {
  // The order matters: the height must be set before the first picture is rendered, and the pose
  // must be chosen before the true leg is copied from it. The lengths are copied here too, so a
  // case that later changes the body leaves those of the leg alone.
  explicit CheckedLeg(const Simulation::Limb& limb, float cameraHeight = 800) : TestLabelledScene(Holding(limb)) {
    scene.camera.height = cameraHeight;
    Show(Frame);
    Choose(TruePose());
    truth = previous.legs[LeftSide];
    leg.previous = CopyPreviousLimb(previous.torso, truth);
    leg.upperLength = body.upperLegLength;
    leg.lowerLength = body.lowerLegLength;
    evidence.hipFromTorso = truth.root;
    ShowLabelled(Frame);
  }

  // Something that is not the user, in the picture around a point and half a metre before it.
  void Cover(const XnPoint3D& point) {
    // The frame is rendered afresh, so a second call would drop the first cover. The block is 9 by
    // 9 pixels at QVGA and is written without a bounds check: the point must lie at least 4 pixels
    // inside the picture and more than 500 mm away.
    Simulation::Frame picture = scene.Render(Frame);
    const Pixel center = levels[QVGA].converter->ProjectTruncated(point);
    for (int y = center.y - 4; y <= center.y + 4; ++y) {
      for (int x = center.x - 4; x <= center.x + 4; ++x) {
        picture.depth[y * ResolutionWidths[QVGA] + x] = static_cast<uint16_t>(point.Z - 500);
        picture.labels[y * ResolutionWidths[QVGA] + x] = 0;
      }
    }
    Label(Show(picture.depth, picture.labels));
  }
  LegInput Input() const { return {settings, body, levels[QQVGA], segmentation.Labels().upscaled, UserId}; }

  static constexpr int Frame = 2;
  LegTrackerSettings settings;
  LimbPose truth;
  TrackedLeg leg;
  LegEvidence evidence;

private:
  // Static, because it runs for the base's constructor, before any member of the fixture exists.
  static Simulation::Person Holding(const Simulation::Limb& limb) {
    Simulation::Pose pose;
    pose.legs[LeftSide] = limb;
    return Simulation::Person(0, 2800).Take(pose, 1).Take(pose, Frame + 1);
  }
};

struct CheckCase {
  const char* what;
  bool passes;
  void (*change)(CheckedLeg&);
};

TEST(FootAndKneeChecksTest, AKneeStandsOutFromAllAroundIt) {
  const CheckCase cases[] = {
      {"raised", true, [](CheckedLeg&) {}},
      {"too far from the hip", false, [](CheckedLeg& c) { c.body.upperLegLength *= 0.6f; }},
      {"at a hand", false, [](CheckedLeg& c) { c.previous.arms[RightSide].end = c.truth.middle; }},
      {"at the other leg", false, [](CheckedLeg& c) { c.previous.legs[RightSide].middle = c.truth.middle; }},
      {"at the head", false,
       [](CheckedLeg& c) {
         c.previous.head = c.truth.middle + XnVector3D{0, 200, 0};
       }},
      {"at the torso", false,
       [](CheckedLeg& c) {
         // The other parts' distances are squared with a squared radius taken off, but here the
         // torso's own surface model gives the distance.
         c.previous.torso.origin = c.truth.middle + XnVector3D{0, 0, 250};
       }},
      {"partly hidden", false,
       [](CheckedLeg& c) {
         c.Cover(c.truth.middle - XnVector3D{100, 0, 0});
       }},
      {"the leg goes on around it", false, [](CheckedLeg& c) { c.settings.kneeValidationLineOffset = -300; }},
  };
  for (const CheckCase& c : cases) {
    CheckedLeg test({{0, -0.3f, 1}, {0, -1, -0.3f}});
    c.change(test);
    const XnPoint3D knee = test.truth.middle;
    // Points from the middle of the line between hip and foot out through the bend. The tested
    // knee lies 30 mm farther out than the joint from which the cases measure.
    const XnVector3D normal = Normalize3(knee - Midpoint(test.truth.root, test.truth.end));
    EXPECT_EQ(ValidateTrackedKnee(test.Input(), test.leg, LeftSide, {knee + normal * 30, normal}, test.previous,
                                  test.torsoModel),
              c.passes)
        << c.what;
  }
}

TEST(FootAndKneeChecksTest, AFootIsInPlainView) {
  const CheckCase cases[] = {
      {"raised", true, [](CheckedLeg&) {}},
      {"beside the user", false, [](CheckedLeg& c) { c.truth.end.X -= 300; }},
      {"hidden ahead", false,
       [](CheckedLeg& c) {
         // The shin points straight down, so this lies ahead of the foot.
         c.Cover(c.truth.end - XnVector3D{0, 100, 0});
       }},
      {"hidden half ahead", false,
       [](CheckedLeg& c) {
         // 71 mm both ways is about 100 mm at 45 degrees, which the half circle of the strict
         // check covers.
         c.Cover(c.truth.end - XnVector3D{71, 71, 0});
       }},
      {"the same, but known from the last pose", true,
       [](CheckedLeg& c) {
         // An end known from tracking gets the plain check ahead, which does not reach this cover.
         c.Cover(c.truth.end - XnVector3D{71, 71, 0});
         c.leg.endFromTracking = true;
       }},
      {"hidden beside", false,
       [](CheckedLeg& c) {
         c.Cover(c.truth.end - XnVector3D{100, 0, 0});
         c.leg.endFromTracking = true;
       }},
      {"the same, but the leg can reach no farther", true,
       [](CheckedLeg& c) {
         c.Cover(c.truth.end - XnVector3D{100, 0, 0});
         c.leg.endFromTracking = true;
         // The foot is now at the leg's full reach, above the 0.8 from which the sides are no
         // longer probed. At a right angle between equal halves it is at only about 0.71.
         c.leg.upperLength = c.leg.lowerLength = Distance3(c.truth.root, c.truth.end) / 2;
       }},
  };
  for (const CheckCase& c : cases) {
    CheckedLeg test({{0, 0, 1}, {0, -1, 0}});
    c.change(test);
    EXPECT_EQ(ValidateTrackedFoot(test.Input(), test.leg, test.evidence, test.truth.end), c.passes) << c.what;
  }
}

// The tested point lies 40 percent down the shin. It is refused only if the user's pixels below it
// run into the bottom rows and end within 300 mm of it, which the higher camera brings about.
TEST(FootAndKneeChecksTest, AShinThatRunsOutOfThePictureShowsNoFoot) {
  for (const auto& [cameraHeight, isAllInView] : {std::pair{1200.0f, true}, {1600.0f, false}}) {
    const CheckedLeg test({{0, 0, 1}, {0, -1, 0}}, cameraHeight);
    const XnPoint3D onShin = test.truth.middle + (test.truth.end - test.truth.middle) * 0.4f;
    EXPECT_EQ(ValidateTrackedFoot(test.Input(), test.leg, test.evidence, onShin), isAllInView);
  }
}

}  // namespace
