#pragma once

#include <algorithm>
#include <cstdint>

// Decisions in kernels as arithmetic on 16-bit values: a mask is 0 or all ones, so that masks combine with & | ~.
// Compilers vectorise it where a chain of conditions would become branches.

constexpr uint16_t MaskIf(bool condition) {
  return static_cast<uint16_t>(-static_cast<int>(condition));
}
constexpr uint16_t Select(uint16_t mask, uint16_t yes, uint16_t no) {
  return (yes & mask) | (no & ~mask);
}
// By how much a is larger than b, or 0.
constexpr uint16_t Excess(uint16_t a, uint16_t b) {
  return static_cast<uint16_t>(std::max(a, b) - b);
}
