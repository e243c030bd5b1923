#pragma once

#include <algorithm>
#include <cstdint>

// Costs are negative logarithms of likelihoods, in whole 1024ths.
inline constexpr int64_t CostOneQ10 = 1024;

constexpr float CostToScore(int64_t costQ10) {
  return static_cast<float>(-costQ10) / CostOneQ10;
}

// Twice a variance from the settings as a whole number, however large it is there.
constexpr int64_t WholeSpread(float twiceTheVariance) {
  return static_cast<int64_t>(std::min(twiceTheVariance, 1e15f));
}
