#pragma once

#include <algorithm>

// 0 up to "from", 1 from "to" on, and a straight line between.
constexpr float Rise(float value, float from, float to) {
  return std::clamp((value - from) / (to - from), 0.0f, 1.0f);
}

constexpr float Fall(float value, float from, float to) {
  return 1 - Rise(value, from, to);
}
