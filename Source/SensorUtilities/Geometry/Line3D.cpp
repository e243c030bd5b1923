#include "SensorUtilities/Geometry/Line3D.h"

#include <algorithm>

namespace {

constexpr int MaxFirstShift = 11;  // bits

}  // namespace

int32_t Line3DFP::DistanceToPoint(const Vector3DFP& p) const {
  const Vector3DFP w = p - origin;
  const int64_t cross[] = {int64_t{w.Y} * direction.Z - int64_t{w.Z} * direction.Y,
                           int64_t{w.Z} * direction.X - int64_t{w.X} * direction.Z,
                           int64_t{w.X} * direction.Y - int64_t{w.Y} * direction.X};
  // Some of the direction's fraction bits go before the squares are taken, the others after.
  const int firstShift = std::min(shift, MaxFirstShift);
  int64_t squaredLength = 0;
  for (const int64_t c : cross) {
    const int64_t shortened = RoundShift<int64_t>(c, firstShift);
    squaredLength += RoundShift<int64_t>(shortened * shortened, 2 * (shift - firstShift));
  }
  return static_cast<int32_t>(std::sqrt(static_cast<float>(squaredLength)) + 0.5);
}
