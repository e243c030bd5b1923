#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>

constexpr float ToRadians(float degrees) {
  return degrees * (std::numbers::pi_v<float> / 180);
}
constexpr float ToDegrees(float radians) {
  return radians * (180 / std::numbers::pi_v<float>);
}

// The angle of a cosine that rounding may have carried beyond 1.
inline float ClampedAcos(float cosine) {
  return std::acos(std::clamp(cosine, -1.0f, 1.0f));
}
