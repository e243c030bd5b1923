#pragma once

#include <array>
#include <cmath>
#include <numbers>

#include "HandAnalysis/FrameLookup.h"

// Rays in the image, evenly spread over the full circle, on which hands and heads are looked at.
inline constexpr int HandRayCount = 32;
inline const std::array<ImagePoint, HandRayCount>& HandRayDirections() {
  static const std::array<ImagePoint, HandRayCount> directions = [] {
    std::array<ImagePoint, HandRayCount> rays;
    for (int i = 0; i < HandRayCount; ++i) {
      const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / HandRayCount;
      rays[i] = {std::cos(angle), std::sin(angle)};
    }
    return rays;
  }();
  return directions;
}
