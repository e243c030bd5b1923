/*
 * Checks the map's values on a synthetic person, moving the torso away from the depths that were
 * measured.
 */
#include "Research/NewFeatureExtraction/Silhouette/TorsoSegmentation.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Silhouette/TestLabelledScene.h"

namespace {

TEST(TorsoSegmentationTest, GrowsWithTheDistanceFromTheTorso) {
  TestLabelledScene test(Simulation::Person(0, 2700));
  const TrackerFrame frame = test.Show(0);
  const SkeletonPose pose = test.TruePose();
  // Sets the torso back from the camera while the frame stays the same, so the chest's pixel
  // stands out by about that much. Each call has its own map, so no value carries over.
  const auto valueAt = [&](const XnPoint3D& point, float torsoSetBackMm) {
    TorsoSegmentation segmentation({.runTorsoSegmentation = true}, QQVGA);
    segmentation.Update(frame, {pose.torso.origin + XnVector3D{0, 0, torsoSetBackMm}, pose.torso.orientation},
                        test.torsoModel);
    const Pixel pixel = test.levels[QQVGA].converter->ProjectTruncated(point);
    return segmentation.Map()(pixel.x, pixel.y);
  };
  const XnPoint3D chest = pose.torso.origin + XnVector3D{80, 0, -100};

  EXPECT_EQ(valueAt(chest, 0), 0);
  EXPECT_NEAR(valueAt(chest, 45), 0.5, 0.35);  // depths and cells are 20 mm apart
  EXPECT_EQ(valueAt(chest, 95), 1);
  // The leg lies away from the torso, so it has the full value with no shift.
  EXPECT_EQ(valueAt(pose.legs[LeftSide].middle, 0), 1);
  EXPECT_EQ(valueAt(chest + XnVector3D{800, 0, 0}, 0), 0) << "not the user";
}

}  // namespace
