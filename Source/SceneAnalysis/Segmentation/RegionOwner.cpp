#include "SceneAnalysis/Segmentation/RegionOwner.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <utility>

#include "SceneAnalysis/Segmentation/GluingClusters.h"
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

// The area of a leg (mm2) of somebody this tall. Of whom less shows, he is not there.
int64_t LegArea(int height) {
  return int64_t{height} * height / 30;
}

// Is less than a leg left of the user, though nothing hides him? Either his pixels went to whoever touched him, or he
// was found a moment ago by a piece of himself, or he was there in the frame before and moved so fast that nothing of
// him is where he was.
bool HasLostHisPixels(const SceneUser& user, const Place& rest) {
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

int64_t SquaredDistance(const Place& region, int x, int depth) {
  const int64_t sideways = region.x - x, away = region.depth - depth;
  return sideways * sideways + away * away;
}

// How far somebody walks in such a time (microseconds), mm. In a room nobody gets farther than the most.
int64_t ReachDuring(uint64_t gap) {
  constexpr uint64_t MmPerSecond = 1400, MostMm = 3000;
  return static_cast<int64_t>(std::min(gap * MmPerSecond / 1'000'000, MostMm));
}

using MissingUsers = BoundedList<SceneUser*, MaxUsers>;

// Those who were there before the gap and have not been seen since. Whoever touched somebody was there also when the
// other one had all pixels.
MissingUsers FindMissingUsers(const SegmentationFrame& frame, const ComponentTable& components, SceneUsers& users) {
  MissingUsers missing;
  for (SceneUser& user : users)
    if (user.alive &&
        (user.occlusionTime == frame.updatesSinceGap || (frame.updatesSinceGap == 0 && user.takenOverBy != 0)) &&
        Place(components, user.ccs, user.id).area < LegArea(user.height))
      missing.Add(&user);
  return missing;
}

// A body that is nobody's yet.
struct LooseBody {
  int cluster = 0;
  Place place;

  int64_t SquaredWayOf(const SceneUser& user) const { return SquaredDistance(place, user.place.x, user.place.z); }
};

constexpr int MaxLooseBodies = 50;  // more than a room has
using LooseBodies = BoundedList<LooseBody, MaxLooseBodies>;

LooseBodies FindLooseBodies(const GluingClusters& clusters, const ComponentTable& components) {
  LooseBodies bodies;
  for (int i = 0; i < clusters.clusters.Count(); ++i) {
    const GluingClusters::Cluster& cluster = clusters.clusters[i];
    if (cluster.GetKind() != GluingClusters::Cluster::Nobody && cluster.area >= LegArea(cluster.height))
      bodies.Add({i, Place(components, clusters.LabelsOf(i), 0)});
  }
  // A leg that comes off a walker is no second person. DetectByBg gives it to whoever gets the rest.
  const LooseBodies all = bodies;
  bodies.RemoveIf([&](const LooseBody& limb) {
    return std::ranges::any_of(all, [&](const LooseBody& body) {
      return body.place.area > limb.place.area && IsPartOf(body.place, limb.place);
    });
  });
  return bodies;
}

// Puts both lists into an order in which each user stands where his body does, as far as the shorter one goes: the
// nearest first. But two who went the same way have not changed places, if both can have come so far.
void MatchNearestFirst(MissingUsers& users, LooseBodies& bodies, int64_t squaredReach) {
  const int count = std::min(users.Count(), bodies.Count());
  for (int i = 0; i < count; ++i) {
    int nearestUser = i, nearestBody = i;
    for (int u = i; u < users.Count(); ++u)
      for (int b = i; b < bodies.Count(); ++b)
        if (bodies[b].SquaredWayOf(*users[u]) < bodies[nearestBody].SquaredWayOf(*users[nearestUser])) {
          nearestUser = u;
          nearestBody = b;
        }
    std::swap(users[i], users[nearestUser]);
    std::swap(bodies[i], bodies[nearestBody]);
  }
  for (int i = 0; i < count; ++i)
    for (int j = 0; j < i; ++j) {
      const int64_t wayOfJ = bodies[i].SquaredWayOf(*users[j]), wayOfI = bodies[j].SquaredWayOf(*users[i]);
      if (std::max(wayOfI, wayOfJ) < squaredReach &&
          wayOfI + wayOfJ < bodies[i].SquaredWayOf(*users[i]) + bodies[j].SquaredWayOf(*users[j]))
        std::swap(bodies[i], bodies[j]);
    }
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

bool RedetectAfterGap(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users) {
  if (frame.gap == 0) return false;
  const GluingClusters clusters = BuildGluingClusters(frame.room, components);
  MissingUsers missing = FindMissingUsers(frame, components, users);
  LooseBodies bodies = FindLooseBodies(clusters, components);
  const int64_t reach = ReachDuring(frame.gap);
  MatchNearestFirst(missing, bodies, reach * reach);
  bool found = false;
  for (int i = 0; i < std::min(missing.Count(), bodies.Count()); ++i) {
    if (bodies[i].SquaredWayOf(*missing[i]) >= reach * reach) continue;
    for (int label : clusters.LabelsOf(bodies[i].cluster))
      users.AttachComponent(*missing[i], label, components);
    missing[i]->robustCenter = {};  // his way is not that of one frame
    found = true;
  }
  return found;
}
