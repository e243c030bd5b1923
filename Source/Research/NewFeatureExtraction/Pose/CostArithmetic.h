#pragma once

#include <algorithm>
#include <cstdint>

// Costs are negative logarithms of likelihoods, in whole 1024ths.
inline constexpr int64_t CostOneQ10 = 1024;

constexpr float CostToScore(int64_t costQ10) {
  return static_cast<float>(-costQ10) / CostOneQ10;
}

// Of a numerator that is not negative and a positive divisor; halves go up.
constexpr int64_t DivideRounded(int64_t numerator, int64_t divisor) {
  return (numerator + divisor / 2) / divisor;
}

// Twice a variance from the settings as a whole number, however large it is there.
constexpr int64_t WholeSpread(float twiceTheVariance) {
  return static_cast<int64_t>(std::min(twiceTheVariance, 1e15f));
}
