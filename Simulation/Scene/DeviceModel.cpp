/*
 * Computes the two tables between depth in mm and the sensor's shift, by triangulation. Both use
 * the same constants, and each formula is about the other's inverse, so a change to one needs the
 * same change in the other.
 */
#include "Simulation/Scene/DeviceModel.h"

#include <algorithm>
#include <cmath>

namespace Simulation::Device {
namespace {

constexpr int ShiftsPerPixel = 4;
constexpr int ZeroPlaneShift = ShiftsPerPixel * ConstShift + 1;

}  // namespace

std::vector<uint16_t> ShiftToDepth() {
  // The shift of what is infinitely far, in cm on the zero plane.
  constexpr double Infinity = ShiftsPerPixel * EmitterDistance + (ZeroPlaneShift + 0.5) * ZeroPlanePixelSize;
  std::vector<uint16_t> table(MaxShift + 1, 0);
  for (int shift = 1; shift <= MaxShift; ++shift) {
    const double depth = ShiftTimesDepth * ZeroPlanePixelSize / (Infinity - ZeroPlanePixelSize * shift);
    // Shifts at or beyond infinity give no usable depth and keep the 0.
    if (depth > 0 && depth <= MaxDepth) table[shift] = static_cast<uint16_t>(std::lround(depth));
  }
  return table;
}

std::vector<uint16_t> DepthToShift() {
  std::vector<uint16_t> table(MaxDepth + 1);
  for (int depth = 0; depth <= MaxDepth; ++depth) {
    // The added 1 avoids a division by zero at depth 0. Near depths give negative shifts, which
    // are raised to 0 before they could wrap.
    const double shift =
        ShiftsPerPixel * EmitterDistance / ZeroPlanePixelSize + ZeroPlaneShift - ShiftTimesDepth / (depth + 1);
    table[depth] = static_cast<uint16_t>(std::max(0L, std::lround(shift)));
  }
  return table;
}

}  // namespace Simulation::Device
