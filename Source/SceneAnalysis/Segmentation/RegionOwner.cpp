#include "SceneAnalysis/Segmentation/RegionOwner.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

#include "SceneAnalysis/Segmentation/BodyPlace.h"
#include "SceneAnalysis/Users/BodySize.h"
#include "SceneAnalysis/Users/UserExtent.h"

namespace {

// Does somebody nearer stand between the two, who together are no more than one body?
bool ShowOnBothSides(const PerUser<BodyPlace>& places, const SceneUser& user, const BodyPlace& region) {
  constexpr int ApartMm = 500;
  const BodyPlace& body = places[user.id];
  const int64_t maxBodyArea = int64_t{user.height} * user.height / 8;
  if (body.area == 0 || body.area + region.area > maxBodyArea || std::abs(region.x - body.x) > ApartMm ||
      std::abs(region.z - body.z) > ApartMm)
    return false;
  const auto [left, right] = std::minmax({body.Direction(), region.Direction()});
  return std::any_of(places.begin(), places.end(), [&, left = left, right = right](const BodyPlace& other) {
    return other.area != 0 && other.z + OccluderGap < std::min(body.z, region.z) && left < other.Direction() &&
           other.Direction() < right;
  });
}

// Is less than a leg left of the user, though nothing hides him? Either his pixels went to whoever touched him, or he
// was found a moment ago by a piece of himself, or he was there in the frame before and moved so fast that nothing of
// him is where he was.
bool HasLostHisPixels(const SceneUser& user, const BodyPlace& rest) {
  constexpr uint32_t MomentAgo = 30;  // updates
  const int64_t legArea = LegArea(user.height);
  if (user.isNew || rest.area >= legArea) return false;
  if (user.takenOverBy != 0) return true;
  if (user.age > MomentAgo && user.area < legArea) return false;
  const bool isHidden = std::ranges::count(user.occludedBy, true) > 0;
  return !isHidden && !user.occludedByLeftSide && !user.occludedByRightSide;
}

// Where to look for somebody who lost his pixels. He is still followed when they went to whoever touched him.
SceneUser::Place LastPlaceOf(const SceneUser& user) {
  return user.takenOverBy != 0 ? user.place : SceneUser::Place{user.stableX, user.stableZ};
}

}  // namespace

SceneUser* FindRegionOwner(const ComponentTable& components, SceneUsers& users, const ComponentList& region) {
  constexpr int64_t ReachMm = 700;  // from where somebody was who lost his pixels
  const BodyPlace place(components, region, 0);
  PerUser<BodyPlace> places;
  for (const SceneUser& user : users)
    if (user.alive) places[user.id] = BodyPlace(components, user.ccs, user.id);

  SceneUser* nearest = nullptr;
  int64_t shortest = std::numeric_limits<int64_t>::max();
  for (SceneUser& user : users) {
    if (!user.alive) continue;
    const BodyPlace& rest = places[user.id];
    const bool isLost = HasLostHisPixels(user, rest);
    const SceneUser::Place last = LastPlaceOf(user);
    const int64_t distance =
        isLost ? SquaredDistance(place, last.x, last.z) : SquaredDistance(place, rest.x, rest.depth);
    const bool isWhereHeWas = isLost && distance < ReachMm * ReachMm;
    if (distance < shortest && (isWhereHeWas || IsPartOf(rest, place) || ShowOnBothSides(places, user, place))) {
      nearest = &user;
      shortest = distance;
    }
  }
  return nearest;
}
