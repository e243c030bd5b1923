#pragma once

#include <algorithm>

#include "SensorUtilities/Maps/MapView.h"

// How far the background drops away around a pixel: the smallest of the depth steps (mm) to what lies the same number
// of pixels to its left, to its right and above it; 0 when one of them is nearer. Where there is no depth the given
// step counts.
inline int IsolationAt(const ConstMap& depth, int x, int y, int distance, int stepWithoutDepth) {
  const int here = depth(x, y);
  const auto stepTo = [&](int column, int row) {
    const int there = depth(column, row);
    return there != 0 ? there - here : stepWithoutDepth;
  };
  const int left = stepTo(x - distance < 0 ? 1 : x - distance, y);
  const int right = stepTo(x + distance >= depth.Width() ? depth.Width() - 1 : x + distance, y);
  const int above = stepTo(x, y - distance < 0 ? 1 : y - distance);
  return std::max(0, std::min({left, right, above}));
}
