/*
 * Covers the right half of a picture filled by the left arm with something else, and asks whether
 * a joint in the middle is still seen. Depths on both sides of each limit pin down where hiding
 * begins, and the labels decide whether what is nearer belongs to the limb.
 */
#include "Research/NewFeatureExtraction/Limbs/LabelProbes.h"

#include <gtest/gtest.h>

namespace {

constexpr int User = 1;
constexpr XnPoint3D Joint2m{0, 0, 2000};
constexpr LimbLabels LeftArm = LimbLabels::Arm(0);

// The left arm fills the picture, 2 m away.
struct ProbedPicture {
  // The level refers to the members of this same object, so a copy would still point to the
  // converter of the first one. Later changes to the maps show in the level.
  ProbedPicture() {
    level.depth = depth;
    level.labels = users;
    level.converter = &converter;
    level.region = Rect2D::Whole(160, 120);
  }
  // The half starts at column 82, just right of the joint in the middle, so probes straight above
  // and below stay on the arm. Invalid stands for something that is not the user.
  void CoverRightHalf(int depthMm, BodyLabel label) {
    const Rect2D half{82, 0, 159, 119};
    depth.Fill(half, static_cast<uint16_t>(depthMm));
    users.Fill(half, label == BodyLabel::Invalid ? 0 : User);
    labels.map.Fill(half, label);
  }

  WorldPointConverter converter{160, 120, 0.1042f, 120, 10000};
  Array2D<uint16_t> depth{120, 160, 2000};
  Array2D<uint16_t> users{120, 160, User};
  BodyLabelMap labels{QQVGA, Rect2D::Whole(160, 120), {120, 160, BodyLabel::LLArm}};
  MultiResLevel level;
};

// One of the four probes falls on the covered half, hence Partial. A gap of exactly 100 mm does
// not hide, and the limb hides itself when there are no labels to tell.
TEST(LabelProbesTest, AJointIsHiddenByWhatIsWellBeforeIt) {
  const struct {
    int depth;
    BodyLabel label;
    bool withLabels;
    LimbVisibility expected;
  } cases[] = {
      {1900, BodyLabel::Torso, true, LimbVisibility::Full},     {1899, BodyLabel::Torso, true, LimbVisibility::Partial},
      {0, BodyLabel::Invalid, true, LimbVisibility::Full},      {1500, BodyLabel::LUArm, true, LimbVisibility::Full},
      {1500, BodyLabel::LUArm, false, LimbVisibility::Partial},
  };
  for (const auto& c : cases) {
    ProbedPicture picture;
    picture.CoverRightHalf(c.depth, c.label);
    EXPECT_EQ(JointVisibility(picture.level, c.withLabels ? &picture.labels : nullptr, LeftArm, {0, 0, 2000}),
              c.expected)
        << "case " << &c - cases;
  }
}

TEST(LabelProbesTest, NothingIsSeenBesideThePictureOrBehindTheCamera) {
  const ProbedPicture picture;
  // The first point is projected outside the picture, two have no depth before the camera, and at
  // 1 mm the radius of the probes is larger than the picture.
  for (const Vector3DFP& point : {Vector3DFP{5000, 0, 2000}, {0, 0, 0}, {0, 0, -100}, {0, 0, 1}}) {
    EXPECT_EQ(JointVisibility(picture.level, &picture.labels, LeftArm, point), LimbVisibility::Hidden);
  }
  EXPECT_FALSE(IsPointUnoccluded(picture.level, picture.labels, User, LeftArm, {5000, 0, 2000}, {}));
}

TEST(LabelProbesTest, APointIsOccludedByOtherPartsWhereThePatternLooks) {
  using enum OcclusionProbes::Pattern;
  // Up leans a little to the left, so the probe ahead misses the covered half. The half circle
  // around it still has its upper right probe there, and so has one of the sideways pair.
  constexpr XnVector3D Right{1, 0, 0}, Left{-1, 0, 0}, Up{-0.1f, 1, 0};
  const struct {
    int depth;
    BodyLabel label;
    OcclusionProbes probes;
    bool isFree;
  } cases[] = {
      {1999, BodyLabel::Torso, {Ahead, Right}, false},
      {2000, BodyLabel::Torso, {Ahead, Right}, true},
      {2050, BodyLabel::Torso, {Ahead, Right, true, -80}, false},
      {1500, BodyLabel::Unknown, {Ahead, Right}, true},
      {1500, BodyLabel::LUArm, {Ahead, Right}, true},
      {1500, BodyLabel::RLArm, {Ahead, Up}, true},
      {1500, BodyLabel::RLArm, {HalfCircleAhead, Up}, false},
      {1500, BodyLabel::RLArm, {HalfCircleAhead, Left}, true},
      {1500, BodyLabel::RLArm, {Circle, Left}, false},
      {1500, BodyLabel::RLArm, {Sideways, Up}, false},
      {1500, BodyLabel::RLArm, {Sideways, Right}, true},
      {1849, BodyLabel::Invalid, {Ahead, Right}, false},
      {1850, BodyLabel::Invalid, {Ahead, Right}, true},
      {1500, BodyLabel::Invalid, {Ahead, Right, false}, true},
      {0, BodyLabel::Invalid, {Ahead, Right}, true},
  };
  // Each case gets a fresh picture, as the cover overwrites the maps.
  for (const auto& c : cases) {
    ProbedPicture picture;
    picture.CoverRightHalf(c.depth, c.label);
    EXPECT_EQ(IsPointUnoccluded(picture.level, picture.labels, User, LeftArm, Joint2m, c.probes), c.isFree)
        << "case " << &c - cases;
  }
}

}  // namespace
