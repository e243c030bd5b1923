#include "SceneAnalysis/Segmentation/RegionOwner.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

#include "SceneAnalysis/Users/UserExtent.h"

namespace {

// Where some components are together, seen from above.
struct Place {
  Place() = default;
  template <class Labels>
  Place(const ComponentTable& components, const Labels& labels, int userId) {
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
bool IsPartOf(const Place& body, const Place& region) {
  constexpr int BesideMm = 300, InFrontMm = 250, BehindMm = 400;
  const int distance = region.z - body.z;
  return body.area != 0 && std::abs(region.x - body.x) < BesideMm && -InFrontMm < distance && distance < BehindMm;
}

// Does somebody nearer stand between the two, who together are no more than one body?
bool ShowOnBothSides(const PerUser<Place>& places, const SceneUser& user, const Place& region) {
  constexpr int ApartMm = 500;
  const Place& body = places[user.id];
  const int64_t maxBodyArea = int64_t{user.height} * user.height / 8;
  if (body.area == 0 || body.area + region.area > maxBodyArea || std::abs(region.x - body.x) > ApartMm ||
      std::abs(region.z - body.z) > ApartMm)
    return false;
  const auto [left, right] = std::minmax({body.Direction(), region.Direction()});
  return std::any_of(places.begin(), places.end(), [&, left = left, right = right](const Place& other) {
    return other.area != 0 && other.z + OccluderGap < std::min(body.z, region.z) && left < other.Direction() &&
           other.Direction() < right;
  });
}

// Is less than a leg left of the user, though nothing hides him? Either he was found a moment ago by a piece of
// himself, or he was there in the frame before and moved so fast that nothing of him is where he was.
bool HasLostHisPixels(const SceneUser& user, const Place& rest) {
  constexpr uint32_t MomentAgo = 30;  // updates
  const int64_t legArea = int64_t{user.height} * user.height / 30;
  if (user.isNew || rest.area >= legArea || (user.age > MomentAgo && user.area < legArea)) return false;
  const bool isHidden = std::ranges::count(user.occludedBy, true) > 0;
  return !isHidden && !user.occludedByLeftSide && !user.occludedByRightSide;
}

int64_t SquaredDistance(const Place& region, int x, int depth) {
  const int64_t sideways = region.x - x, away = region.depth - depth;
  return sideways * sideways + away * away;
}

}  // namespace

SceneUser* FindRegionOwner(const ComponentTable& components, SceneUsers& users, const ComponentList& region) {
  constexpr int64_t ReachMm = 700;  // from where somebody was who lost his pixels
  const Place place(components, region, 0);
  PerUser<Place> places;
  for (const SceneUser& user : users)
    if (user.alive) places[user.id] = Place(components, user.ccs, user.id);

  SceneUser* nearest = nullptr;
  int64_t shortest = std::numeric_limits<int64_t>::max();
  for (SceneUser& user : users) {
    if (!user.alive) continue;
    const Place& rest = places[user.id];
    const bool isLost = HasLostHisPixels(user, rest);
    const int64_t distance =
        isLost ? SquaredDistance(place, user.stableX, user.stableZ) : SquaredDistance(place, rest.x, rest.depth);
    const bool isWhereHeWas = isLost && distance < ReachMm * ReachMm;
    if (distance < shortest && (isWhereHeWas || IsPartOf(rest, place) || ShowOnBothSides(places, user, place))) {
      nearest = &user;
      shortest = distance;
    }
  }
  return nearest;
}
