#pragma once

#include <array>
#include <cstdint>

// The search's chance, the same in every run: Marsaglia's multiply-with-carry generator, and its first draws as a
// mask that picks one pixel in five.
class LbsRandom {
public:
  static constexpr int MaskSize = 2011;

  LbsRandom() {
    for (bool& picks : m_mask)
      picks = Next() % 5 == 0;
  }

  uint32_t Next() {
    Step();
    return (m_nZ << 16) + (m_nW & 0xffff);
  }
  void Discard(int count) {
    for (int i = 0; i < count; ++i)
      Step();
  }

  bool Picks(int place) const { return m_mask[place]; }
  // Where to go on when the mask is used up.
  int NextMaskStart() {
    Step();
    return static_cast<int>(((m_nZ << 16) + m_nW) % 95) + 3;
  }

private:
  void Step() {
    m_nZ = 36969 * (m_nZ & 0xffff) + (m_nZ >> 16);
    m_nW = 18000 * (m_nW & 0xffff) + (m_nW >> 16);
  }

  uint32_t m_nW = 521288629;
  uint32_t m_nZ = 362436069;
  std::array<bool, MaskSize> m_mask;
};
