/*
 * Keeps pixel bounds that can be grown point by point, clipped and compared. Emptiness is
 * expressed by a minimum above its maximum, so no separate flag is needed.
 */
#pragma once

#include <algorithm>
#include <limits>

// A rectangle of pixels, bounds included. A default rectangle is empty.
struct Rect2D {
  // These extremes let the first Add set all four bounds.
  int minX = std::numeric_limits<int>::max();
  int minY = std::numeric_limits<int>::max();
  int maxX = std::numeric_limits<int>::min();
  int maxY = std::numeric_limits<int>::min();

  static constexpr Rect2D Whole(int width, int height) { return {0, 0, width - 1, height - 1}; }

  constexpr bool IsEmpty() const { return minX > maxX || minY > maxY; }
  constexpr bool Contains(int x, int y) const { return minX <= x && x <= maxX && minY <= y && y <= maxY; }
  constexpr bool Overlaps(const Rect2D& other) const {
    return minX <= other.maxX && other.minX <= maxX && minY <= other.maxY && other.minY <= maxY;
  }
  // Holds for rectangles with pixels only; on a default one the subtraction overflows.
  constexpr int Width() const { return maxX - minX + 1; }
  constexpr int Height() const { return maxY - minY + 1; }

  constexpr void Add(int x, int y) {
    minX = std::min(minX, x);
    maxX = std::max(maxX, x);
    minY = std::min(minY, y);
    maxY = std::max(maxY, y);
  }
  // A default rectangle changes nothing here, but one that became empty by clipping can still move
  // the bounds.
  constexpr void Add(const Rect2D& other) {
    minX = std::min(minX, other.minX);
    maxX = std::max(maxX, other.maxX);
    minY = std::min(minY, other.minY);
    maxY = std::max(maxY, other.maxY);
  }
  // Rectangles that share no pixel give crossed bounds, which IsEmpty reports.
  constexpr Rect2D ClippedTo(const Rect2D& other) const {
    return {std::max(minX, other.minX), std::max(minY, other.minY), std::min(maxX, other.maxX),
            std::min(maxY, other.maxY)};
  }
  constexpr Rect2D WidenedBy(int pixels) const { return {minX - pixels, minY - pixels, maxX + pixels, maxY + pixels}; }
  constexpr bool operator==(const Rect2D&) const = default;
};
