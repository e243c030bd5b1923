#pragma once

#include <array>
#include <cstdint>

#include "Research/NewFeatureExtraction/Limbs/LegInput.h"
#include "Research/NewFeatureExtraction/Model/TrackedLimb.h"
#include "SensorUtilities/Geometry/FixedPointSegment.h"
#include "SensorUtilities/Geometry/Segment3D.h"

// The outline that the previous thigh and shank would have in the picture: two lines each.
class LegOutline {
public:
  static constexpr int32_t NoDistance = MaxWholeNumber + 1;

  // Takes the previous leg. A half that is seen end on keeps its lines.
  void Update(const LegInput& input, const PreviousLimb& leg);

  // The squared distance in mm2 from a pixel at an edge to the nearest line that faces the way the edge does. A half
  // does not count when the pixel lies beyond its line on the opposite side.
  int32_t DistanceToEdge(const Pixel& pixel, const Vector3DFP& pointQ4, const Pixel& outwards) const;

private:
  // One of the two lines beside a thigh or shank.
  struct Border {
    Segment2D line;
    Pixel startQ4;
    Pixel normalQ14;  // outwards
    FixedPointSegment inWorldQ4;
  };
  using Borders = std::array<Border, 2>;

  static void UpdateHalf(const LegInput& input, const Segment3D& half, Borders& borders);

  std::array<Borders, 2> m_halves;  // thigh and shank
};
