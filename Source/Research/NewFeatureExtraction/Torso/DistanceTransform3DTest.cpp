/*
 * Compares the three passes with a brute-force minimum over all seeds, on random grids from a
 * fixed random seed so that failures repeat. One grid has an axis of length 1, and one transform
 * serves all runs.
 */
#include "Research/NewFeatureExtraction/Torso/DistanceTransform3D.h"

#include <gtest/gtest.h>

#include <random>

namespace {

TEST(DistanceTransform3DTest, AgreesWithASearchThroughAllSeeds) {
  std::mt19937 random(1);
  DistanceTransform3D transform;
  for (const Vector3DFP counts : {Vector3DFP{9, 13, 7}, {1, 20, 3}}) {
    const int size = counts.X * counts.Y * counts.Z;
    // Turns an index back into x, y and z, with x the slowest.
    const auto cell = [&](int i) {
      return Vector3DFP{i / (counts.Y * counts.Z), i / counts.Z % counts.Y, i % counts.Z};
    };
    // With 0 seeds all cells must stay at Infinity; 600 draws in the grid of 60 cells must repeat
    // some.
    for (const int seeds : {0, 1, 5, 40, 600}) {
      std::vector<int32_t> grid(size, DistanceTransform3D::Infinity), expected = grid;
      for (int n = 0; n < seeds; ++n) {
        const int seed = static_cast<int>(random() % size);
        grid[seed] = 0;
        for (int i = 0; i < size; ++i)
          expected[i] = std::min(expected[i], static_cast<int32_t>(SquaredDistance3(cell(i), cell(seed))));
      }
      for (int axis = 0; axis < DistanceTransform3D::AxisCount; ++axis)
        transform.RunPass(axis, counts, grid);
      EXPECT_EQ(grid, expected) << seeds << " seeds";
    }
  }
}

}  // namespace
