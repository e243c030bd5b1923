#pragma once

#include <algorithm>
#include <array>

#include "SensorUtilities/Geometry/FixedPoint.h"
#include "SensorUtilities/Geometry/Matrix3x3.h"

// A body part's own coordinate system: where it is and how it is turned.
struct Frame3D {
  XnPoint3D origin{0, 0, 0};
  XnMatrix3X3 orientation = IdentityMatrix3x3;
};

// The same in whole millimetres.
struct Frame3DFP {
  static constexpr int OrientationBits = 12;
  static constexpr int32_t One = 1 << OrientationBits;

  Vector3DFP origin;
  std::array<int32_t, 9> orientation{One, 0, 0, 0, One, 0, 0, 0, One};
};

inline Frame3DFP FrameToFixedPoint(const Frame3D& frame) {
  Frame3DFP result{ToFixedPoint(frame.origin, 0), {}};
  std::ranges::transform(frame.orientation.elements, result.orientation.begin(),
                         [](float element) { return ToFixedPoint(element, Frame3DFP::OrientationBits); });
  return result;
}
