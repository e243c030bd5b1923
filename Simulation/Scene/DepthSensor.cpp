#include "Simulation/Scene/DepthSensor.h"

#include <algorithm>

#include "Simulation/Scene/DeviceModel.h"

namespace Simulation {
namespace {

// The light stands to the right of the lens, so it sees a near surface farther to the left. Whatever it sees left of
// something that the camera sees farther right is hidden by it.
void DropShadow(RayCaster& picture) {
  const float shift = static_cast<float>(10 * Device::EmitterDistance) / picture.pixelSize;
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

// About a normal distribution, the same for the same pixel, frame and seed.
float Noise(uint32_t pixel, uint32_t seed) {
  uint32_t h = (pixel + seed) * 0x9E3779B1u;
  h = (h ^ h >> 15) * 0x2C1B3C6Du;
  h = (h ^ h >> 12) * 0x297A2D39u;
  h ^= h >> 15;
  const int sum = static_cast<int>((h & 255) + (h >> 8 & 255) + (h >> 16 & 255) + (h >> 24));
  return static_cast<float>(sum - 510) * (1 / 147.8f);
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
