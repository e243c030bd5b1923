#pragma once

// The values that a measure of a gesture may have, both ends included.
struct AllowedRange {
  float lowest;
  float highest;

  constexpr bool Contains(float value) const { return lowest <= value && value <= highest; }
};
