#pragma once

#include <algorithm>
#include <cstdint>

#include "SensorUtilities/Geometry/FixedPoint.h"

// A segment between two points that have "shift" fraction bits. To move an end, make a new one.
struct FixedPointSegment {
  static constexpr int DirectionBits = 14;

  Vector3DFP start;
  Vector3DFP end;
  Vector3DFP directionQ14;  // a unit vector, unless the length is 0
  int32_t length = 0;       // in the format of the points
  int shift = 0;

  FixedPointSegment() = default;
  FixedPointSegment(const Vector3DFP& from, const Vector3DFP& to, int fractionBits = 0);

  // The point has the format of the ends; the result is in whole square millimetres, MaxWholeNumber at most.
  int32_t DistanceSquared(const Vector3DFP& p) const {
    const Vector3DFP offset = p - start;
    const int64_t projection = Dot(offset, end - start);
    int64_t squared = SquaredLength(projection >= m_nSquaredLength ? p - end : offset);
    if (0 < projection && projection < m_nSquaredLength) {
      const auto along = static_cast<double>(projection);
      squared -= static_cast<int64_t>(along * along * m_fInverseSquaredLength + 0.5);
    }
    return static_cast<int32_t>(std::clamp<int64_t>(RoundShift<int64_t>(squared, 2 * shift), 0, MaxWholeNumber));
  }

private:
  int64_t m_nSquaredLength = 0;
  double m_fInverseSquaredLength = 0;
};
