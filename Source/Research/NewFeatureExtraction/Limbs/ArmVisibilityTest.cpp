/*
 * Runs both visibility functions on the same level arm while a rectangle of the picture is
 * overwritten with another depth and label. The results part only where the arm's own label covers
 * a nearer surface.
 */
#include "Research/NewFeatureExtraction/Limbs/ArmVisibility.h"

#include <gtest/gtest.h>

namespace {

// A level forearm of 400 mm, 2 m away: in row 60, from column 66 to 94.
constexpr XnPoint3D Elbow{-200, 0, 2000}, Hand{200, 0, 2000};

TEST(ArmVisibilityTest, AnArmIsHiddenByWhatIsWellBeforeIt) {
  using enum LimbVisibility;
  // Corners are inclusive. OverTheHand starts at column 90, so of the samples near columns 66, 73,
  // 80, 87 and 94 it covers the last alone. JustAbove stops short of row 60, so only the probes on
  // the upper side can meet it.
  constexpr Rect2D Everything{0, 0, 159, 119}, OverTheHand{90, 0, 159, 119}, JustAbove{0, 0, 159, 58};
  const struct {
    const char* name;
    Rect2D cover;
    uint16_t depth;
    BodyLabel label;
    float liftMm;
    LimbVisibility withLabels, without;
  } cases[] = {
      {"close to it", Everything, 1900, BodyLabel::Torso, 0, Full, Full},
      {"just far enough", Everything, 1899, BodyLabel::Torso, 0, Hidden, Hidden},
      {"no depth", Everything, 0, BodyLabel::Invalid, 0, Full, Full},
      {"one end", OverTheHand, 1500, BodyLabel::Invalid, 0, Partial, Partial},
      {"one side", JustAbove, 1500, BodyLabel::RLArm, 0, Hidden, Hidden},
      {"itself", Everything, 1500, BodyLabel::LUArm, 0, Full, Hidden},
      {"above the picture", Everything, 2000, BodyLabel::LLArm, 1000, Hidden, Hidden},
  };
  const WorldPointConverter converter{160, 120, 0.1042f, 120, 10000};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Array2D<uint16_t> depth{120, 160, 2000};
    BodyLabelMap labels{QQVGA, Everything, {120, 160, BodyLabel::LLArm}};
    depth.Fill(c.cover, c.depth);
    labels.map.Fill(c.cover, c.label);
    MultiResLevel level;
    level.depth = depth;
    level.converter = &converter;

    // The arm's 400 mm span 28 columns, so a lift of 1000 mm is about 70 rows, which takes it from
    // row 60 out of the picture.
    const XnVector3D lift{0, c.liftMm, 0};
    EXPECT_EQ(SegmentVisibility(level, labels, LimbLabels::Arm(LeftSide), Elbow + lift, Hand + lift), c.withLabels);
    EXPECT_EQ(SegmentVisibilityFP(level, Truncate(Elbow + lift), Truncate(Hand + lift)), c.without);
  }
}

}  // namespace
