#pragma once

#include <algorithm>

// The values between which a score changes, in a straight line.
struct ScoreRamp {
  float from;
  float to;
};

// 0 before the ramp, 1 after it.
constexpr float Rise(float value, const ScoreRamp& ramp) {
  return std::clamp((value - ramp.from) / (ramp.to - ramp.from), 0.0f, 1.0f);
}

// 1 before the ramp, 0 after it.
constexpr float Fall(float value, const ScoreRamp& ramp) {
  return 1 - Rise(value, ramp);
}
