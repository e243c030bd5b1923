/*
 * Feeds skeletons of a simulated walker, true or deliberately spoilt, to MeasureSkeleton and to
 * the history that gathers its measures. The fixture renders one frame and keeps it, so between
 * updates only the skeleton differs. The first tests pin single measures to 0 or 1. The later ones
 * count frames through Add and check where the two verdicts of the history turn.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/LbsValidationHistory.h"

#include <gtest/gtest.h>

#include <functional>

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"
#include "Research/NewFeatureExtraction/Pose/JointOrientation.h"

namespace {

using namespace Simulation;
using Measures = LbsValidationMeasures;

// In mid-stride, with his hands before him: nothing flat.
Person Walker(float distanceMm, float heightMm) {
  Pose pose;
  pose.arms[Left] = pose.arms[Right] = {{0.3f, -1, 0.3f}, {0.2f, -0.3f, 1}};
  pose.legs = {Limb{{0.1f, -1, 0.35f}, {0, -1, 0.2f}}, Limb{{0.1f, -1, -0.3f}, {0, -1, -0.4f}}};
  return Person(0, distanceMm, heightMm).Take(pose, 30);
}

class LbsValidationHistoryTest : public testing::Test {
protected:
  // The orientations are computed after the change, so that they fit the spoilt joints and not the
  // true ones.
  PoseWithOrientations Skeleton(const std::function<void(SkeletonPose&)>& change = [](SkeletonPose&) {}) const {
    PoseWithOrientations skeleton;
    skeleton.pose = test.TruePose();
    change(skeleton.pose);
    ComputeJointOrientations(skeleton);
    return skeleton;
  }
  void Add(const PoseWithOrientations& skeleton, int frames) {
    for (int i = 0; i < frames; ++i)
      history.Update(frame, skeleton);
  }
  static void HangHead(SkeletonPose& pose) { pose.head.Y -= 500; }

  TestTrackerScene test{Walker(3500, 1750)};
  // Initialised from test, so it has to be declared after it.
  const TrackerFrame frame = test.Show(20);
  LbsValidationHistory history;
};

TEST_F(LbsValidationHistoryTest, EachMeasureRefusesItsOwnKindOfNonsense) {
  // Z grows away from the camera, so the knee lies 400 mm behind the hip and 50 mm above it: a
  // thigh about 7 degrees above level. The shin continues it in a straight line.
  const auto kickBack = [](SkeletonPose& pose) {
    LimbPose& leg = pose.legs[RightSide];
    leg.middle = leg.root + XnVector3D{0, 50, 400};
    leg.end = leg.root + XnVector3D{0, 100, 800};
  };
  // Both legs shrink to a point at the hip, while the picture still shows them at full length.
  const auto foldLegs = [](SkeletonPose& pose) {
    for (LimbPose& leg : pose.legs)
      leg.middle = leg.end = leg.root;
  };
  const struct {
    const char* what;
    std::function<void(SkeletonPose&)> change;
    float Measures::*measure;
  } cases[] = {
      {"head on the chest", HangHead, &Measures::m_fPosture},
      {"hips exchanged", [](SkeletonPose& p) { std::swap(p.legs[0], p.legs[1]); }, &Measures::m_fPosture},
      {"thigh raised backwards", kickBack, &Measures::m_fPosture},
      {"thigh level", kickBack, &Measures::m_fLegShape},
      {"head in the air", [](SkeletonPose& p) { p.head.X += 200; }, &Measures::m_fHead},
      {"legs unexplained", foldLegs, &Measures::m_fLabelConsistency},
      {"legs on the chest",
       [](SkeletonPose& p) {
         for (LimbPose& leg : p.legs) {
           leg.middle = leg.root - XnVector3D{0, 20, 0};
           leg.end = p.torso.origin;
         }
       },
       &Measures::m_fLegVisibility},
  };
  const Measures sound = MeasureSkeleton(frame, Skeleton());
  // The unspoilt skeleton has to score 1 in the same measure, or a 0 would not prove that the
  // change caused it.
  for (const auto& c : cases) {
    EXPECT_EQ(sound.*c.measure, 1) << c.what;
    EXPECT_EQ(MeasureSkeleton(frame, Skeleton(c.change)).*c.measure, 0) << c.what;
  }
}

TEST_F(LbsValidationHistoryTest, APieceOfAWallIsFlatAndHasTooWideAHead) {
  const PoseWithOrientations skeleton = Skeleton();
  const Measures person = MeasureSkeleton(frame, skeleton);
  EXPECT_EQ(person.m_fThickness, 1);

  // The whole picture lies at one depth, and only the labels cut the piece out of it. 40 columns
  // fill 140 to 179, around the middle of the 320, in rows 20 to 189. The skeleton stays the
  // walker's.
  const auto measurePiece = [&](int columns) {
    std::vector<uint16_t> depth(320 * 240, 3450), labels(320 * 240, 0);
    for (int y = 20; y < 190; ++y)
      std::fill_n(&labels[y * 320 + 160 - columns / 2], columns, TestTrackerScene::UserId);
    return MeasureSkeleton(test.Show(depth, labels), skeleton);
  };
  EXPECT_EQ(measurePiece(40).m_fThickness, 0);
  EXPECT_EQ(measurePiece(40).m_fHead, 1);
  EXPECT_EQ(measurePiece(64).m_fHead, 0);
}

TEST(LbsValidationHistoryDistanceTest, AChildIsThickAtAnyDistance) {
  for (const float heightMm : {950, 1200})
    for (float distanceMm = 2000; distanceMm <= 3600; distanceMm += 200) {
      // The distances are exact in float, so 3600 is reached too: nine distances for each height.
      TestTrackerScene test(Walker(distanceMm, heightMm));
      const TrackerFrame frame = test.Show(20);
      PoseWithOrientations skeleton;
      skeleton.pose = test.TruePose();
      EXPECT_EQ(MeasureSkeleton(frame, skeleton).m_fThickness, 1) << heightMm << " mm tall, at " << distanceMm;
    }
}

TEST_F(LbsValidationHistoryTest, APersonTakesTenFramesOfWhichEightAreGood) {
  Add(Skeleton(), 9);
  EXPECT_FALSE(history.IsConsistentlyValid());
  Add(Skeleton(), 1);
  EXPECT_TRUE(history.IsConsistentlyValid());

  history.Clear();
  // All 14 frames still fit into the history. 11 good ones of 14 are 79 percent, too few; one more
  // makes 12 of 15, which is just 80 percent.
  Add(Skeleton(HangHead), 3);
  Add(Skeleton(), 11);
  EXPECT_FALSE(history.IsConsistentlyValid());
  Add(Skeleton(), 1);
  EXPECT_TRUE(history.IsConsistentlyValid());
}

TEST_F(LbsValidationHistoryTest, OutputStandsWhileOneFrameInTenIsPlausible) {
  Add(Skeleton(HangHead), 9);
  EXPECT_TRUE(history.IsRecentOutputValid()) << "too few to tell";
  Add(Skeleton(), 1);
  EXPECT_TRUE(history.IsRecentOutputValid());
  // One plausible frame of ten was just enough; one of eleven is not.
  Add(Skeleton(HangHead), 1);
  EXPECT_FALSE(history.IsRecentOutputValid());
}

TEST_F(LbsValidationHistoryTest, ATorsoThatJumpsAboutIsNoPerson) {
  // Moves the torso's four corners 130 mm away from the camera and leaves the head and the other
  // joints where they are.
  const PoseWithOrientations back = Skeleton([](SkeletonPose& pose) {
    for (const int side : BothSides) {
      pose.arms[side].root.Z += 130;
      pose.legs[side].root.Z += 130;
    }
  });
  // Standing still in the displaced position is accepted, so the refusal below comes from the
  // jumping and not from the offset.
  Add(back, 10);
  EXPECT_TRUE(history.IsConsistentlyValid());
  // Ten alternating frames exceed the seven torsos that the history keeps, so no quiet pair of
  // frames is left among them.
  for (int i = 0; i < 5; ++i) {
    Add(Skeleton(), 1);
    Add(back, 1);
  }
  EXPECT_FALSE(history.IsConsistentlyValid());
}

TEST_F(LbsValidationHistoryTest, LessIsAskedOfSomebodyWhoIsSeenFromTheSide) {
  // The head sits only 65 mm above the line between the shoulders, which is refused as long as the
  // torso is seen from the front.
  Add(Skeleton([](SkeletonPose& pose) {
        pose.head = Midpoint(pose.arms[0].root, pose.arms[1].root);
        pose.head.Y += 65;
      }),
      20);
  EXPECT_FALSE(history.IsRecentOutputValid());
  // Even if this frame is plausible itself, it is one of 21, less than a tenth. The answer can
  // turn only because the older frames are now judged by the milder standard.
  Add(Skeleton([](SkeletonPose& pose) {
        // Turns the torso by a quarter: what was an offset to the side becomes one in depth around
        // 3500 mm. The new point is complete before it is assigned, so X is read before it is
        // overwritten.
        for (const int side : BothSides)
          for (XnPoint3D* corner : {&pose.arms[side].root, &pose.legs[side].root})
            *corner = {0, corner->Y, 3500 + corner->X};
      }),
      1);
  EXPECT_TRUE(history.IsRecentOutputValid());
}

}  // namespace
