#pragma once

#include <array>
#include <cstdint>

// Section "TorsoModel": the grid of distances that stands for the torso's surface.
struct TorsoModelSettings {
  std::array<int32_t, 3> maxImplicitSurfaceGridCellCount = {150, 150, 150};  // along x, y and z
};
