#include "Research/NewFeatureExtraction/Silhouette/BodySegmentation.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Silhouette/TestLabelledScene.h"

namespace {

using Simulation::Person;

BodyLabel LabelAt(const TestLabelledScene& test, const BodyLabelMap& labels, const XnPoint3D& point) {
  const Pixel pixel = test.levels[labels.resolution].converter->ProjectFixedPoint(ToFixedPoint(point, 0));
  return labels.At(pixel.x, pixel.y);
}

int Count(const BodyLabelMap& labels, BodyLabel label) {
  int count = 0;
  for (int y = labels.box.minY; y <= labels.box.maxY; ++y)
    for (int x = labels.box.minX; x <= labels.box.maxX; ++x)
      count += labels.map(x, y) == label;
  return count;
}

int UserPixels(const BodyLabelMap& labels) {
  return labels.box.Width() * labels.box.Height() - Count(labels, BodyLabel::Invalid);
}

TEST(BodySegmentationTest, LabelsAMovingPersonFromHisPoseOfTheFrameBefore) {
  Simulation::Pose kneeUp;
  kneeUp.legs[LeftSide] = {{0.2f, -0.5f, 1}, {0, -1, 0}};
  Person person(0, 2700);
  person.Take(Simulation::Psi(), 20).Take(kneeUp, 20).Take({}, 15).Wave(Simulation::Right, 2);
  TestLabelledScene test(person);
  test.Show(0);
  test.Choose(test.TruePose());

  const BodyLabels& labels = test.segmentation.Labels();
  int probes = 0, forearms = 0, shins = 0, thighs = 0, heads = 0, torsos = 0, unknown = 0, pixels = 0;
  for (int frame = 1; frame < person.Length(); ++frame) {
    test.ShowLabelled(frame);
    const SkeletonPose truth = test.TruePose();
    const auto has = [&](const XnPoint3D& point, BodyLabel label) {
      return LabelAt(test, labels.upscaled, point) == label;
    };
    for (const int side : BothSides) {
      const LimbPose &arm = truth.arms[side], &leg = truth.legs[side];
      ++probes;
      forearms += has(Midpoint(arm.middle, arm.end), LowerArmLabel(side));
      shins += has(Midpoint(leg.middle, leg.end), LowerLegLabel(side));
      thighs += has(Midpoint(leg.root, leg.middle), UpperLegLabel(side));
      heads += has(truth.head, BodyLabel::Head);
      torsos += has(truth.torso.origin, BodyLabel::Torso);
    }
    unknown += Count(labels.coarse, BodyLabel::Unknown);
    pixels += UserPixels(labels.coarse);
    test.Choose(truth);
  }
  EXPECT_GE(forearms, 0.93 * probes);
  EXPECT_GE(shins, 0.97 * probes);
  EXPECT_GE(thighs, 0.85 * probes);  // a raised one is behind its knee
  EXPECT_GE(heads, 0.97 * probes);
  EXPECT_GE(torsos, 0.97 * probes);
  EXPECT_LE(unknown, 0.03 * pixels);
}

TEST(BodySegmentationTest, OnlyThePartsOfThePoseGetPixels) {
  TestLabelledScene test(Person(0, 2700));
  const BodyLabels& labels = test.segmentation.Labels();
  EXPECT_FALSE(labels.IsValid());

  test.ShowLabelled(0);
  ASSERT_TRUE(labels.IsValid());
  for (const BodyLabelMap* map : {&labels.coarse, &labels.upscaled})
    EXPECT_EQ(Count(*map, BodyLabel::Unknown), UserPixels(*map));

  // The only leg of a pose does not take the other one, which is within its reach.
  SkeletonPose pose = test.TruePose();
  pose.legs[LeftSide].present = false;
  test.Choose(pose);
  test.ShowLabelled(1);
  const LimbPose &left = pose.legs[LeftSide], &right = pose.legs[RightSide];
  EXPECT_EQ(LabelAt(test, labels.coarse, Midpoint(left.middle, left.end)), BodyLabel::Unknown);
  EXPECT_EQ(LabelAt(test, labels.coarse, Midpoint(right.middle, right.end)), BodyLabel::RLLeg);

  test.scene.people[0].vanishes = 2;
  test.ShowLabelled(2);
  EXPECT_FALSE(labels.IsValid());
  EXPECT_EQ(LabelAt(test, labels.upscaled, pose.head), BodyLabel::Invalid);
}

TEST(BodySegmentationTest, ThighsEndAtTheHipAndTheTorsoALittleBelowIt) {
  TestLabelledScene test(Person(0, 2700));
  test.Show(0);
  const SkeletonPose whole = test.TruePose();
  const auto labelAboveHip = [&](float heightMm) {
    return LabelAt(test, test.segmentation.PoseLabels(), whole.legs[LeftSide].root + XnVector3D{0, heightMm, 0});
  };

  SkeletonPose pose = whole;
  pose.hasTorso = pose.arms[LeftSide].present = false;
  test.Choose(pose);
  test.ShowLabelled(0);
  EXPECT_EQ(labelAboveHip(100), BodyLabel::Unknown);
  EXPECT_EQ(labelAboveHip(-100), BodyLabel::LULeg);

  pose = whole;
  pose.arms = pose.legs = {};
  test.Choose(pose);
  test.ShowLabelled(0);
  EXPECT_EQ(labelAboveHip(-70), BodyLabel::Torso);
  EXPECT_EQ(labelAboveHip(-200), BodyLabel::Unknown);
}

}  // namespace
