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
      const Component& c = components[label];
      if (c.userId != userId) continue;  // handed on meanwhile
      area += c.area;
      sumX += c.area * c.roomX;
      sumZ += c.area * c.roomZ;
      sumDepth += c.area * c.zCenter;
    }
    if (area == 0) return;
    x = static_cast<int>(sumX / area);
    z = static_cast<int>(sumZ / area);
    depth = static_cast<int>(sumDepth / area);
  }

  int Direction() const { return x * 1000 / depth; }  // as seen from the camera; only with an area

  int64_t area = 0;  // mm2
  int x = 0, z = 0;  // mm, in the room: to a tilted camera the legs are farther than the head
  int depth = 0;     // mm, from the camera
};

// Are the two as close as parts of one body? Other people stand farther to the side, and a child in front of somebody
// is nearer to the camera than a limb of his.
bool IsPartOf(const Place& body, const Place& region) {
  constexpr int Beside = 300, InFront = 250, Behind = 400;  // mm
  const int distance = region.z - body.z;
  return body.area != 0 && std::abs(region.x - body.x) < Beside && -InFront < distance && distance < Behind;
}

// Does somebody nearer stand between the two, who together are no more than one body?
bool ShowOnBothSides(const PerUser<Place>& places, const SceneUser& user, const Place& region) {
  constexpr int Apart = 500;  // mm
  const Place& body = places[user.id];
  if (body.area == 0 || 8 * (body.area + region.area) > int64_t{user.height} * user.height ||
      std::abs(region.x - body.x) > Apart || std::abs(region.z - body.z) > Apart)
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
  constexpr uint32_t MaxAge = 30;  // updates
  const int64_t leg = int64_t{user.height} * user.height / 30;
  return !user.isNew && (user.age <= MaxAge || user.area >= leg) && rest.area < leg && !user.occludedByLeftSide &&
         !user.occludedByRightSide && std::count(user.occludedBy.begin(), user.occludedBy.end(), true) == 0;
}

int64_t SquaredDistance(const Place& region, int toX, int toDepth) {
  const int64_t x = region.x - toX, z = region.depth - toDepth;
  return x * x + z * z;
}

}  // namespace

SceneUser* FindRegionOwner(const ComponentTable& components, SceneUsers& users, const ComponentList& region) {
  constexpr int64_t Reach = 700;  // mm, of somebody who lost his pixels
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
    const bool isHis =
        (isLost && distance < Reach * Reach) || IsPartOf(rest, place) || ShowOnBothSides(places, user, place);
    if (!isHis || distance >= shortest) continue;
    nearest = &user;
    shortest = distance;
  }
  return nearest;
}
