#pragma once

#include <cstdint>

// Marsaglia's multiply-with-carry generator of random numbers: two 16-bit sequences, each with its carry in the upper
// half. The same seed gives the same numbers in every run.
class MultiplyWithCarry {
public:
  MultiplyWithCarry() = default;
  explicit MultiplyWithCarry(uint32_t w) : m_nW(w) {}

  uint32_t Next() {
    Step();
    return (m_nZ << 16) + (m_nW & 0xFFFF);
  }
  // Like Next, but the carry of the lower half is added to the upper one.
  uint32_t NextWithCarry() {
    Step();
    return (m_nZ << 16) + m_nW;
  }
  void Discard(int count) {
    for (int i = 0; i < count; ++i)
      Step();
  }

private:
  void Step() {
    m_nZ = 36969 * (m_nZ & 0xFFFF) + (m_nZ >> 16);
    m_nW = 18000 * (m_nW & 0xFFFF) + (m_nW >> 16);
  }

  uint32_t m_nW = 521288629;
  uint32_t m_nZ = 362436069;
};
