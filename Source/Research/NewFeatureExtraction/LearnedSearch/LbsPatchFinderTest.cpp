/*
 * Draws flat rectangles as users into small depth, shift and label maps, runs the patch finder on
 * them and checks its warp, patches and descriptors against values worked out by hand. Draw only
 * paints, Find only searches, and DrawAndFind does both on cleared labels and depths. One finder
 * serves all searches of a test, so later ones also show that nothing is left over from earlier
 * ones.
 */
#include "Research/NewFeatureExtraction/LearnedSearch/LbsPatchFinder.h"

#include <gmock/gmock.h>

#include "Research/NewFeatureExtraction/LearnedSearch/TestLbsModel.h"
#include "SensorUtilities/Geometry/Vector3.h"

namespace {

using testing::Each;
using testing::Field;

constexpr int UserId = 3;
constexpr int TargetDepth = 3600;

// Flat rectangles in front of nothing, at 160x120.
class LbsPatchFinderTest : public testing::Test {
protected:
  void Draw(const Rect2D& box, uint16_t depth, uint16_t label = UserId) {
    depths.Fill(box, depth);
    shifts.Fill(box, camera.tables.DepthToShift(depth));
    labels.Fill(box, label);
  }
  // The box and the depth of the user's centre are given apart from the drawing, so a test can
  // make them disagree with it.
  bool Find(const Rect2D& box, float depth, float bodyScale = 1) {
    const LbsInput input{1, depths, shifts, labels, Rect2D::Whole(160, 120), UserId, box, {0, 0, depth}};
    return finder.Update(input, bodyScale, random, contours);
  }
  bool DrawAndFind(const Rect2D& box, uint16_t depth, float bodyScale = 1) {
    labels.Fill(0);
    depths.Fill(0);
    Draw(box, depth);
    return Find(box, depth, bodyScale);
  }

  const LbsCamera camera{QQVGA, TestShiftTables(), TargetDepth};
  const LbsParameters parameters{TestLbsParameterFile(), QQVGA};
  // The sizes are rows first and then columns, while pixels are addressed by x and then y.
  Array2D<uint16_t> depths{120, 160}, shifts{120, 160}, labels{120, 160};
  LbsRandom random;
  TracedContours contours;
  LbsPatchFinder finder{camera, parameters.descriptor, 70, true};
};

// At half the target depth a user looks twice as large, so the box shrinks to half around the
// middle (80, 60): column 60 goes to 70 and row 10 to 35. With a body scale of 2, growth and
// distance cancel out and the box stays as it is.
TEST_F(LbsPatchFinderTest, AnyUserIsWarpedToOneSizeAndDepth) {
  const Rect2D expected{70, 35, 90, 85};
  ASSERT_TRUE(DrawAndFind({60, 10, 100, 110}, TargetDepth / 2));
  EXPECT_EQ(finder.Warp().PaintedBox(), expected);
  ASSERT_TRUE(DrawAndFind({70, 35, 90, 85}, TargetDepth / 2, 2));
  EXPECT_EQ(finder.Warp().PaintedBox(), expected);
  EXPECT_EQ(finder.Warp().DepthAt(80, 60), TargetDepth);
}

TEST_F(LbsPatchFinderTest, PointsAreWarpedAndShiftedAsPixelsAre) {
  // Pixels are scaled by 1.6 * 3000 / 3600 = 4/3 around the middle. The box would then begin near
  // row -9 and end near column 173, outside the picture; the edges at 3 and 158 show that it was
  // shifted back in.
  ASSERT_TRUE(DrawAndFind({125, 8, 150, 60}, 3000, 1.6f));
  const SilhouetteWarp& warp = finder.Warp();
  EXPECT_EQ(warp.PaintedBox().minY, 3);
  EXPECT_EQ(warp.PaintedBox().maxX, 158);

  const XnPoint3D real = camera.converter.PixelToWorld(130, 40, 2900), warped = warp.Transform().ToWarped(real);
  EXPECT_NEAR(camera.converter.Project(warped).x, warp.Warp(130, 40, 2900)->x, 0.5);
  EXPECT_NEAR(camera.converter.Project(warped).y, warp.Warp(130, 40, 2900)->y, 0.5);
  EXPECT_LT(Distance3(warp.Transform().ToReal(warped), real), 0.01);
  // Its depth would be 3600 + 1.6 * (700 - 3000) = -80.
  EXPECT_FALSE(warp.Warp(130, 40, 700));  // would lie behind the camera
}

TEST_F(LbsPatchFinderTest, PatchesLieInsideTheOutlineButNotAtACutOrAnOccluder) {
  // The left side is cut off by the picture's edge and the right side borders on the nearer
  // occluder, so only the upper and lower outlines are left for patches.
  const Rect2D box{0, 20, 60, 100};
  Draw(box, TargetDepth);
  Draw({61, 0, 70, 119}, TargetDepth - 500, 0);
  ASSERT_TRUE(Find(box, TargetDepth));
  const Rect2D painted = finder.Warp().PaintedBox();
  for (const LbsPatch& patch : finder.Patches()) {
    EXPECT_THAT(patch.y, testing::AnyOf(painted.minY + 1, painted.minY + 2, painted.maxY - 1, painted.maxY - 2));
    EXPECT_GT(patch.x, painted.minX + 5);  // just under 150 mm
  }
  EXPECT_THAT(finder.Patches(), Each(Field(&LbsPatch::depth, TargetDepth)));
}

TEST_F(LbsPatchFinderTest, FailsForWhatIsNoUser) {
  EXPECT_FALSE(Find({}, 2000));
  EXPECT_FALSE(Find({10, 10, 50, 50}, 2000));
  EXPECT_FALSE(DrawAndFind({40, 40, 53, 53}, 2000));
  EXPECT_FALSE(DrawAndFind({5, 5, 154, 114}, 2000));
  // A depth of 0 passes the check of the search area; the region then finds no sample with a
  // depth.
  EXPECT_FALSE(DrawAndFind({40, 20, 80, 100}, 0));
  // This one succeeds, so the next two fail on the same drawing because of the box or the centre
  // alone.
  ASSERT_TRUE(DrawAndFind({40, 20, 80, 100}, 2000));
  EXPECT_FALSE(Find({40, 20, 160, 100}, 2000));
  EXPECT_FALSE(Find({40, 20, 80, 100}, 9000));  // all of him is warped behind the camera
}

TEST_F(LbsPatchFinderTest, ADescriptorTellsEdgesDepthsAndPlace) {
  ASSERT_TRUE(DrawAndFind({60, 20, 100, 100}, TargetDepth));
  // The patch is 250 mm nearer than the body, the difference at which the depth feature reaches
  // tanh 1.
  const LbsPatch patch{60, 60, TargetDepth - 250};
  std::vector<LbsEdgeSample> samples(2);
  samples[0].warped = {68, 60, 0};
  // Orientations wrap around at 240, so 235 counts as -5 and the mean is (-5 + 21) / 2 = 8.
  samples[0].orientation = 235;
  samples[1].warped = {69, 60, 0};
  samples[1].orientation = 21;
  PatchDescriptor describer(camera, parameters.descriptor);
  const LbsDescriptor descriptor = describer.Compute({&patch, 1}, samples, finder.Warp())[0];

  // The samples lie in the middle ring's first two bins; the body is in the bins to the right. Features count 80 / 128.
  EXPECT_EQ(descriptor[12], 8 / 4 * 80 / 128);  // the orientations' mean is 8, not 128
  EXPECT_EQ(descriptor[13], 2 * 5 * 80 / 128);
  EXPECT_EQ(descriptor[14], 30 * 80 / 128);
  EXPECT_EQ(descriptor[15], 0);
  EXPECT_EQ(descriptor[36 + 12], 176 * 80 / 128);  // 100 + 100 tanh 1
  // Six bins on in a ring of twelve is the opposite side, left of the patch, where nothing was
  // drawn. The feature is that of an empty bin.
  EXPECT_EQ(descriptor[36 + 18], 220 * 80 / 128);
  EXPECT_THAT(std::span(descriptor).last(8), testing::ElementsAre(80, 120, 250, 150, 0, 0, 0, 0));
}

}  // namespace
