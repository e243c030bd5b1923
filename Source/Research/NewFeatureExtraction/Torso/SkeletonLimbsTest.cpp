/*
 * Runs one fixed pose through a table of points, each asked once as thick and once as thin. Many
 * points lie between the two reaches or close to a joint, where the answers differ.
 */
#include "Research/NewFeatureExtraction/Torso/SkeletonLimbs.h"

#include <gtest/gtest.h>

#include "Research/NewFeatureExtraction/Model/PoseWithOrientations.h"

namespace {

TEST(SkeletonLimbsTest, TellsLimbsFromTheTorso) {
  // The left arm hangs beside the body; the right one reaches forwards. The arms reach 75 and 65 mm around their bones,
  // the legs 150 and 104.
  PoseWithOrientations skeleton;
  skeleton.pose.hasTorso = true;
  skeleton.pose.arms = {LimbPose{true, {-200, 250, 0}, {-300, 0, 0}, {-300, -250, 0}, {}, {}, {}, 1, 1},
                        LimbPose{true, {200, 250, 0}, {200, 250, -300}, {200, 250, -600}, {}, {}, {}, 1, 1}};
  skeleton.pose.legs = {LimbPose{true, {-100, -250, 0}, {-100, -650, 0}, {-100, -1050, 0}, {}, {}, {}, 1, 1},
                        LimbPose{true, {100, -250, 0}, {100, -650, 0}, {100, -1050, 0}, {}, {}, {}, 1, 1}};
  // The default body parameters give the reaches named above, so a change to them moves the
  // borders that the table relies on.
  const SkeletonLimbs limbs(skeleton, {});

  // For example, the point near the upper arm is 100 mm from its bone: outside 75, inside 150. The
  // fingers lie 250 mm past the hand joint, of which the extended forearm covers 200 and its
  // rounded end the rest.
  const struct {
    const char* where;
    XnPoint3D point;
    bool thick, thin;
  } cases[] = {
      {"chest", {0, 120, -100}, false, false},
      {"neck", {0, 300, 0}, false, true},
      {"at a shoulder", {-220, 200, 0}, false, true},
      {"above and beside a shoulder", {400, 400, 0}, true, true},
      {"below and beside a shoulder", {450, 200, 0}, false, false},
      {"upper arm", {200, 200, -200}, true, true},
      {"near the upper arm", {200, 150, -200}, false, true},
      {"fingers", {200, 240, -850}, true, true},
      {"beyond the fingers", {200, 240, -950}, false, false},
      {"at a hip", {100, -330, 0}, false, true},
      {"above a hip", {100, -130, 0}, false, true},
      {"thigh", {100, -400, -140}, true, true},
      {"beside the shin", {220, -900, 0}, false, true},
      {"toes", {100, -1300, 0}, true, true},
  };
  for (const auto& [where, point, thick, thin] : cases) {
    EXPECT_EQ(limbs.IsLimbPoint(point, false), thick) << where;
    EXPECT_EQ(limbs.IsLimbPoint(point, true), thin) << where << ", thin";
  }
}

}  // namespace
