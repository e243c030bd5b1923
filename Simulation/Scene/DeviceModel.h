#pragma once

#include <cstdint>
#include <vector>

// The device that the synthetic camera pretends to be. Its zero plane lies at 120 cm, where one pixel of 1280 covers
// 0.1042 cm; a shift of 1 is a quarter of such a pixel.
namespace Simulation::Device {

constexpr int ConstShift = 200;
constexpr int MaxShift = 2047;
constexpr int ZeroPlaneDistance = 120;
constexpr double ZeroPlanePixelSize = 0.1042;
constexpr double EmitterDistance = 7.5;
constexpr int MinDepth = 500;
constexpr int MaxDepth = 10000;
constexpr double HorizontalView = 1.01447;  // radians
constexpr double VerticalView = 0.78981;

// The depth at which a shift is one step coarse is this many mm, and shifts fall with 1 / depth.
constexpr double ShiftTimesDepth = 40 * ZeroPlaneDistance * EmitterDistance / ZeroPlanePixelSize;

std::vector<uint16_t> ShiftToDepth();  // MaxShift + 1 entries
std::vector<uint16_t> DepthToShift();  // MaxDepth + 1 entries

}  // namespace Simulation::Device
