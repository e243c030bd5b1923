#pragma once

#include <array>
#include <cstdint>
#include <cstdlib>
#include <span>

// Whether two neighbouring pixels can belong to one smooth surface: their shifts are at most 30 mm of depth apart, or
// less than 3 shifts, far away where that is more.
class DepthContinuity {
public:
  DepthContinuity() = default;
  explicit DepthContinuity(std::span<const uint16_t> shiftToDepth);

  bool Continues(int shift, int neighbour) const {
    return std::abs(neighbour - shift) <= (shift < m_nLimit ? m_tolerance[shift] : FarTolerance);
  }

private:
  static constexpr int ShiftCount = 1053;  // what is farther than these is far away
  static constexpr int FarTolerance = 2;   // shifts

  std::array<uint16_t, ShiftCount> m_tolerance{};  // shifts, by shift
  int m_nLimit = 0;                                // the first shift that is far away
};
