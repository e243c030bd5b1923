#pragma once

#include <algorithm>

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/ShadowMask.h"
#include "SceneAnalysis/Users/SceneUser.h"

inline constexpr int OccluderGap = 100;  // mm that something in front of a user is nearer, at least
inline constexpr int NearUser = 700;  // columns, and mm of depth, around a hidden user within which he may show again

// The box around the user's components of this frame; empty when there are none.
inline Box3D<int> BoundsOf(const SceneUser& user, const ComponentTable& components) {
  Box3D<int> box;
  for (int label : user.ccs)
    box.Add(components[label].bounds);
  return box;
}

// The columns that a box hides: its own, and those in the projector's shadow beside it.
struct HiddenColumns {
  HiddenColumns(const SegmentationFrame& frame, const Box3D<int>& box) : left(box.minX), right(box.maxX) {
    const int shadow = (ShadowlessShift - frame.tables->DepthToShift(box.minZ)) / ShiftsPerShadowPixel(frame.width);
    (frame.isMirrored ? right : left) += frame.isMirrored ? shadow : -shadow;
  }
  bool Meet(const Box3D<int>& box) const { return left <= box.maxX && right >= box.minX; }

  int left, right;
};

// How far the boxes' columns overlap, from edge to edge; less than 0 when they are apart.
inline int CommonColumns(const Box3D<int>& a, const Box3D<int>& b) {
  return std::min(a.maxX, b.maxX) - std::max(a.minX, b.minX);
}

// Do the boxes share at least half of the narrower one's columns?
inline bool ShareHalfTheirColumns(const Box3D<int>& a, const Box3D<int>& b) {
  return 2 * CommonColumns(a, b) >= std::min(a.maxX - a.minX, b.maxX - b.minX);
}

// Do the boxes meet in the picture?
inline bool OverlapInImage(const Box3D<int>& a, const Box3D<int>& b) {
  return a.maxX >= b.minX && a.minX <= b.maxX && a.maxY >= b.minY && a.minY <= b.maxY;
}

// Seen from above, do the boxes share more than half of the smaller one?
inline bool OverlapInPlan(const Box3D<int>& a, const Box3D<int>& b) {
  const auto size = [](int minX, int minZ, int maxX, int maxZ) {
    return std::max<int64_t>(int64_t{maxX} - minX, 0) * std::max<int64_t>(int64_t{maxZ} - minZ, 0);
  };
  const int64_t common =
      size(std::max(a.minX, b.minX), std::max(a.minZ, b.minZ), std::min(a.maxX, b.maxX), std::min(a.maxZ, b.maxZ));
  return 2 * common > std::min(size(a.minX, a.minZ, a.maxX, a.maxZ), size(b.minX, b.minZ, b.maxX, b.maxZ));
}
