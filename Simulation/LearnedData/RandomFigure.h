#pragma once

#include <random>

#include "Simulation/Scene/SyntheticScene.h"

namespace Simulation {

// A random generator with the same draws with every compiler and library, which the standard's distributions do not
// promise. Never draw twice in the arguments of one call: their order is open.
class FigureDice {
public:
  uint32_t Bits() { return static_cast<uint32_t>(m_generator()); }
  float Uniform(float lowest, float highest) {
    return lowest + (highest - lowest) * (static_cast<float>(Bits() >> 8) / (1 << 24));
  }
  bool Chance(float share) { return Uniform(0, 1) < share; }

private:
  std::mt19937 m_generator;
};

inline constexpr int FigureFrame = 1;

// A room at 160x120 with one person of any size, place and pose, which he has in FigureFrame.
Scene RandomFigure(FigureDice& dice);

}  // namespace Simulation
