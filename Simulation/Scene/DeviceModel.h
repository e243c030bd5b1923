#pragma once

#include <cstdint>
#include <vector>

// The device that the synthetic camera pretends to be. Its zero plane lies at 120 cm, where one pixel of 1280 covers
// 0.1042 cm; a shift of 1 is a quarter of such a pixel.
namespace Simulation::Device {

constexpr int ConstShift = 200;  // of the zero plane, in pixels
constexpr int MaxShift = 2047;
constexpr int ZeroPlaneDistance = 120;         // cm
constexpr double ZeroPlanePixelSize = 0.1042;  // cm
constexpr double EmitterDistance = 7.5;        // cm, from the lens to the light
constexpr int MinDepth = 500;                  // mm
constexpr int MaxDepth = 10000;                // mm
constexpr double HorizontalView = 1.01447;     // radians
constexpr double VerticalView = 0.78981;       // radians

// A surface's shift lies below that of infinity by this number divided by its depth in mm.
constexpr double ShiftTimesDepth = 40 * ZeroPlaneDistance * EmitterDistance / ZeroPlanePixelSize;

std::vector<uint16_t> ShiftToDepth();  // MaxShift + 1 entries
std::vector<uint16_t> DepthToShift();  // MaxDepth + 1 entries

}  // namespace Simulation::Device
