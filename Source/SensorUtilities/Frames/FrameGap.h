#pragma once

#include <cstdint>

// An application that loads something takes no frames for a while, and people walk on and turn round unseen. The time
// between two frames, in microseconds, when it was long enough for that; else 0, also when the time has gone back.
inline uint64_t GapBetween(uint64_t previousTimestamp, uint64_t timestamp) {
  constexpr uint64_t LongestAtWork = 500'000;
  return timestamp > previousTimestamp + LongestAtWork ? timestamp - previousTimestamp : 0;
}
