#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "SensorUtilities/Geometry/FixedPoint.h"

// The exact squared Euclidean distance, in cells, from each cell of a grid to the nearest seed, after Meijster,
// Roerdink and Hesselink. The grid starts with 0 in the seeds and Infinity elsewhere and takes one pass along each
// axis, which may be made at different times.
class DistanceTransform3D {
public:
  static constexpr int AxisCount = 3;
  static constexpr int32_t Infinity = 100000001;  // stays where there is no seed

  // Axis 0 is x, which runs slowest in the grid.
  void RunPass(int axis, const Vector3DFP& counts, std::span<int32_t> grid);

private:
  // How far the cells of a line are from the seed that is nearest to the cell at "position".
  struct Parabola {
    int position;
    int32_t height;
    int lowestFrom = 0;  // from this cell on it lies below the parabolas before it

    int32_t At(int cell) const { return (cell - position) * (cell - position) + height; }
  };

  void TransformLine(int32_t* line, int length, int stride);

  std::vector<Parabola> m_envelope;
};
