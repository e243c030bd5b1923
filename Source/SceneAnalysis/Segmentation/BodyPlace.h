#pragma once

#include <cstdint>
#include <cstdlib>

#include "SceneAnalysis/Components/ComponentTable.h"

// Where some components are together, seen from above.
struct BodyPlace {
  BodyPlace() = default;
  template <class Labels>
  BodyPlace(const ComponentTable& components, const Labels& labels, int userId) {
    int64_t sumX = 0, sumZ = 0, sumDepth = 0;
    for (int label : labels) {
      const Component& component = components[label];
      if (component.userId != userId) continue;  // handed on meanwhile
      area += component.area;
      sumX += component.area * component.roomX;
      sumZ += component.area * component.roomZ;
      sumDepth += component.area * component.zCenter;
    }
    if (area == 0) return;
    x = static_cast<int>(sumX / area);
    z = static_cast<int>(sumZ / area);
    depth = static_cast<int>(sumDepth / area);
  }

  // The slope of the line of sight. There must be an area.
  int Direction() const { return x * 1000 / depth; }

  int64_t area = 0;  // mm2
  int x = 0, z = 0;  // mm, in the room: to a tilted camera the legs are farther than the head
  int depth = 0;     // mm, from the camera
};

// Are the two as close as parts of one body? Other people stand farther to the side, and a child in front of somebody
// is nearer to the camera than a limb of his.
inline bool IsPartOf(const BodyPlace& body, const BodyPlace& region) {
  constexpr int BesideMm = 300, InFrontMm = 250, BehindMm = 400;
  const int distance = region.z - body.z;
  return body.area != 0 && std::abs(region.x - body.x) < BesideMm && -InFrontMm < distance && distance < BehindMm;
}

inline int64_t SquaredDistance(const BodyPlace& region, int x, int depth) {
  const int64_t sideways = region.x - x, away = region.depth - depth;
  return sideways * sideways + away * away;
}
