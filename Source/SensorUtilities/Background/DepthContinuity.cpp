#include "SensorUtilities/Background/DepthContinuity.h"

#include <algorithm>

namespace {

constexpr int MaxStep = 29;  // mm

// The distance to the next shift, on either side, whose depth differs by more than MaxStep. Shift 0 is no depth.
int StepDistance(std::span<const uint16_t> depth, int shift) {
  const int last = static_cast<int>(depth.size()) - 1;
  const auto isStep = [&](int other) {
    return 1 <= other && other <= last && std::abs(depth[other] - depth[shift]) > MaxStep;
  };
  for (int distance = 1; distance <= last; ++distance)
    if (isStep(shift - distance) || isStep(shift + distance)) return distance;
  return 0;
}

}  // namespace

DepthContinuity::DepthContinuity(std::span<const uint16_t> shiftToDepth) {
  std::array<uint16_t, ShiftCount> depth{};
  std::copy_n(shiftToDepth.begin(), std::min<std::size_t>(shiftToDepth.size(), ShiftCount), depth.begin());
  for (m_nLimit = 1; m_nLimit < ShiftCount; ++m_nLimit) {
    const int distance = StepDistance(depth, m_nLimit);
    m_tolerance[m_nLimit] = static_cast<uint16_t>(distance);
    if (distance <= FarTolerance) break;
  }
}
