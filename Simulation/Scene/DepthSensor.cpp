#include "Simulation/Scene/DepthSensor.h"

#include <algorithm>

#include "Simulation/Scene/DeviceModel.h"

namespace Simulation {
namespace {

// The light stands to the right of the lens, so it sees a near surface farther to the left. Whatever it sees left of
// something that the camera sees farther right is hidden by it.
void DropShadow(RayCaster& picture) {
  constexpr int MmPerCm = 10;
  const float shift = static_cast<float>(MmPerCm * Device::EmitterDistance) / picture.pixelSize;  // at 1 mm
  for (int y = 0; y < picture.height; ++y) {
    float* row = &picture.nearness[static_cast<size_t>(y) * picture.width];
    float leftmost = static_cast<float>(picture.width);
    for (int x = picture.width - 1; x >= 0; --x) {
      const float seenAt = static_cast<float>(x) - shift * row[x];
      if (seenAt > leftmost) row[x] = 0;
      leftmost = std::min(leftmost, seenAt);
    }
  }
}

// About a normal distribution with a deviation of 1, the same for the same pixel, frame and seed: the sum of the four
// bytes of a hash.
float Noise(uint32_t pixel, uint32_t seed) {
  constexpr int MeanSum = 510;
  constexpr float SumDeviation = 147.8f;
  uint32_t hash = (pixel + seed) * 0x9E3779B1u;
  hash = (hash ^ hash >> 15) * 0x2C1B3C6Du;
  hash = (hash ^ hash >> 12) * 0x297A2D39u;
  hash ^= hash >> 15;
  const int sum = static_cast<int>((hash & 255) + (hash >> 8 & 255) + (hash >> 16 & 255) + (hash >> 24));
  return static_cast<float>(sum - MeanSum) * (1 / SumDeviation);
}

// The depths as they come back from the device's own tables.
std::vector<uint16_t> QuantisedDepths() {
  const std::vector<uint16_t> toDepth = Device::ShiftToDepth();
  std::vector<uint16_t> depths = Device::DepthToShift();
  for (uint16_t& value : depths)
    value = toDepth[value];
  return depths;
}

}  // namespace

void Sense(RayCaster& picture, const Sensor& sensor, Frame& frame) {
  if (sensor.shadow) DropShadow(picture);

  static const std::vector<uint16_t> quantised = QuantisedDepths();
  const float noise = sensor.noise / static_cast<float>(Device::ShiftTimesDepth);
  const uint32_t seed = sensor.seed * 0x85EBCA6Bu + frame.id * 0xC2B2AE35u;
  frame.depth.resize(picture.nearness.size());
  for (size_t i = 0; i < frame.depth.size(); ++i) {
    float near = picture.nearness[i];
    if (noise != 0) near += noise * Noise(static_cast<uint32_t>(i), seed);
    const float depth = near > 1.0f / (Device::MaxDepth + 1) ? 1 / near + 0.5f : 0;
    const int whole = depth >= Device::MinDepth && depth < Device::MaxDepth + 1 ? static_cast<int>(depth) : 0;
    frame.depth[i] = sensor.quantise ? quantised[whole] : static_cast<uint16_t>(whole);
    if (frame.depth[i] == 0) frame.labels[i] = 0;
  }
}

}  // namespace Simulation
