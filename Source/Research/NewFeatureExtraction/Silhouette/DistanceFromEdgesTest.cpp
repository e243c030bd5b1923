/*
 * Shows a flat user with a nearer strip across him to the tracker, and compares the four distance
 * maps along one row.
 */
#include "Research/NewFeatureExtraction/Silhouette/DistanceFromEdges.h"

#include <gmock/gmock.h>

#include "Research/NewFeatureExtraction/Model/TestTrackerScene.h"

namespace {

using testing::ElementsAre;

TEST(DistanceFromEdgesTest, CountsAlongASurfaceAndNotBehindANearerOne) {
  TestTrackerScene test(Simulation::Person(0, 3000));
  // Seven columns and five rows at 160x120; the two columns after the third are 150 mm nearer.
  Array2D<uint16_t> depth(240, 320, 4000), labels(240, 320, 0);
  depth.Fill({20, 40, 33, 49}, 2000);
  depth.Fill({26, 40, 29, 49}, 1850);
  labels.Fill({20, 40, 33, 49}, TestTrackerScene::UserId);
  const EdgeDistances& edges = test.Show({depth.begin(), depth.end()}, {labels.begin(), labels.end()}).edges;

  constexpr int32_t U = EdgeDistances::Unknown;
  // Columns 9 to 17 of row 21, with one column beside the user at either end. The strip is at
  // columns 13 and 14. Row 21 is the second of the user's rows 20 to 24, hence 1 upwards and 3
  // downwards.
  const auto row = [](const Array2D<int32_t>& map) { return std::vector(&map(9, 21), &map(18, 21)); };
  EXPECT_THAT(row(edges.leftDistance), ElementsAre(U, 0, 1, 2, 0, 1, U, U, U));
  EXPECT_THAT(row(edges.rightDistance), ElementsAre(U, U, U, U, 1, 0, 1, 0, U));
  EXPECT_THAT(row(edges.upDistance), ElementsAre(U, 1, 1, 1, 1, 1, 1, 1, U));
  EXPECT_THAT(row(edges.downDistance), ElementsAre(U, 3, 3, 3, 3, 3, 3, 3, U));
}

}  // namespace
