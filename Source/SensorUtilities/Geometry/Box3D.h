#pragma once

#include <algorithm>
#include <limits>

// An axis-aligned box, bounds included. A default box is empty: it contains nothing and grows by what is added.
template <class T>
struct Box3D {
  static constexpr T Highest = std::numeric_limits<T>::max();
  static constexpr T Lowest = std::numeric_limits<T>::lowest();

  T minX = Highest, minY = Highest, minZ = Highest;
  T maxX = Lowest, maxY = Lowest, maxZ = Lowest;

  bool Contains(T x, T y, T z) const {
    return minX <= x && x <= maxX && minY <= y && y <= maxY && minZ <= z && z <= maxZ;
  }
  template <class Point>
  bool Contains(const Point& p) const {
    return Contains(p.X, p.Y, p.Z);
  }
  // Boxes that only touch overlap too.
  bool Overlaps(const Box3D& other) const {
    return maxX >= other.minX && minX <= other.maxX && maxY >= other.minY && minY <= other.maxY && maxZ >= other.minZ &&
           minZ <= other.maxZ;
  }
  bool IsEmpty() const { return !(minX <= maxX && minY <= maxY && minZ <= maxZ); }

  void Add(T x, T y, T z) {
    minX = std::min(minX, x);
    maxX = std::max(maxX, x);
    minY = std::min(minY, y);
    maxY = std::max(maxY, y);
    minZ = std::min(minZ, z);
    maxZ = std::max(maxZ, z);
  }
  void Add(const Box3D& other) {
    minX = std::min(minX, other.minX);
    maxX = std::max(maxX, other.maxX);
    minY = std::min(minY, other.minY);
    maxY = std::max(maxY, other.maxY);
    minZ = std::min(minZ, other.minZ);
    maxZ = std::max(maxZ, other.maxZ);
  }
  // The part that both boxes share; empty when they do not meet.
  Box3D ClippedTo(const Box3D& other) const {
    return {std::max(minX, other.minX), std::max(minY, other.minY), std::max(minZ, other.minZ),
            std::min(maxX, other.maxX), std::min(maxY, other.maxY), std::min(maxZ, other.maxZ)};
  }
  Box3D WidenedBy(T margin) const {
    return {minX - margin, minY - margin, minZ - margin, maxX + margin, maxY + margin, maxZ + margin};
  }
  bool operator==(const Box3D&) const = default;
};
