#pragma once

#include <array>

#include "SensorUtilities/Geometry/MultiplyWithCarry.h"

// The search's chance, the same in every run: a random generator, and its first draws as a mask that picks one pixel
// in five.
class LbsRandom : public MultiplyWithCarry {
public:
  static constexpr int MaskSize = 2011;

  LbsRandom() {
    for (bool& picks : m_mask)
      picks = Next() % 5 == 0;
  }

  bool Picks(int place) const { return m_mask[place]; }
  // Where to go on when the mask is used up.
  int NextMaskStart() { return static_cast<int>(NextWithCarry() % 95) + 3; }

private:
  std::array<bool, MaskSize> m_mask;
};
