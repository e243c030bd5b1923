#include "SceneAnalysis/Segmentation/Redetection.h"

#include <algorithm>
#include <utility>

#include "SceneAnalysis/Components/ComponentMeasures.h"
#include "SceneAnalysis/Segmentation/BackgroundNeighbours.h"
#include "SceneAnalysis/Segmentation/BodyPlace.h"
#include "SceneAnalysis/Segmentation/GluingClusters.h"
#include "SceneAnalysis/Users/BodySize.h"
#include "SceneAnalysis/Users/UserExtent.h"

namespace {

constexpr int64_t MaxSquaredPlanDistance = 1'000'000'000;  // mm2

// What a component that showed up is compared with.
class HiddenUser {
public:
  HiddenUser(const SegmentationFrame& frame, const SceneUsers& users, const SceneUser& user)
      : m_frame(frame), m_users(users), m_user(user) {}

  // Is the place too far from where the user was last seen? Somebody who is wholly hidden may be anywhere by now.
  bool IsFarFrom(const Box3D<int>& bounds) const {
    const Box3D<int>& box = m_user.box;
    return !m_user.occluded &&
           (bounds.minX > int64_t{box.maxX} + NearUser || bounds.maxX < int64_t{box.minX} - NearUser ||
            bounds.minZ > int64_t{box.maxZ} + NearUser || bounds.maxZ < int64_t{box.minZ} - NearUser);
  }

  bool MayShowAt(const Component& component) const {
    return ComesFromSide(component) || ComesFromBehindSomebody(component) || FillsHole(component) ||
           PartsFromSomebody(component);
  }

private:
  bool ComesFromSide(const Component& component) const {
    const auto comesFrom = [](bool wasCutOff, int column, int sideColumn, int edge) {
      return wasCutOff && column == edge && sideColumn == edge;
    };
    return comesFrom(m_user.occludedByLeftSide, component.bounds.minX, m_user.leftSideX, m_frame.activeArea.minX) ||
           comesFrom(m_user.occludedByRightSide, component.bounds.maxX, m_user.rightSideX, m_frame.activeArea.maxX);
  }

  bool ComesFromBehindSomebody(const Component& component) const {
    return std::any_of(m_users.begin(), m_users.end(), [&](const SceneUser& occluder) {
      return occluder.alive && occluder.occludes[m_user.id] && component.planZ > occluder.Center().z + OccluderGap &&
             component.bounds.maxX >= occluder.shadowLeft && component.bounds.minX <= occluder.shadowRight &&
             component.bounds.maxY >= occluder.box.minY && component.bounds.minY <= occluder.box.maxY;
    });
  }

  bool FillsHole(const Component& component) const {
    return m_user.occludedByNoDepth && OverlapInPlan(component.bounds, m_user.stableBox);
  }

  // Both were one component while they touched.
  bool PartsFromSomebody(const Component& component) const {
    if (m_user.takenOverBy == 0) return false;
    const Box3D<int>& box = m_users[m_user.takenOverBy].box;
    return OverlapInImage(component.bounds, box) && component.bounds.maxZ >= box.minZ &&
           component.bounds.minZ <= box.maxZ;
  }

  const SegmentationFrame& m_frame;
  const SceneUsers& m_users;
  const SceneUser& m_user;
};

// Does what shows up look like a body, or like one that is cut off above and below?
bool LooksLikeABody(const SegmentationFrame& frame, const Component& component) {
  const int height = RowsToMm(frame.room, component.bounds.maxY - component.bounds.minY, component.zCenter);
  if (static_cast<float>(component.area) < MinBodyArea(height)) return false;
  return height >= MinPersonHeight ||
         (component.bounds.minY == frame.activeArea.minY && component.bounds.maxY == frame.activeArea.maxY);
}

// The hidden user whom the component may show, the nearest one when there are several. None is new where one can be.
SceneUser* FindRedetectionCandidate(const SegmentationFrame& frame, SceneUsers& users, Component& component) {
  SceneUser* nearest = nullptr;
  int64_t shortestDistance = MaxSquaredPlanDistance;
  for (SceneUser& user : users) {
    if (!user.alive || !user.partiallyOccluded) continue;
    const HiddenUser hidden(frame, users, user);
    if (hidden.IsFarFrom(component.bounds) || !hidden.MayShowAt(component)) continue;
    component.m_blockDetection = true;
    if (!component.m_forceDetection && !LooksLikeABody(frame, component)) return nullptr;
    const int64_t x = user.stableX - component.planX;
    const int64_t z = user.stableZ - component.planZ;
    const int64_t distance = x * x + z * z;
    if (distance >= shortestDistance) continue;
    shortestDistance = distance;
    nearest = &user;
  }
  return nearest;
}

// The background that touches the component along most of its height is part of the same body.
void AttachBackgroundNeighbours(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                                SceneUser& user, int label) {
  ComponentList neighbours;
  AddBackgroundNeighbours(components, label, neighbours);
  if (neighbours.Empty()) return;
  MarkContactRows(frame, components, label, true);

  const Box3D<int>& bounds = components[label].bounds;
  Box3D<int> extent = bounds;
  neighbours.RemoveIf([&](int neighbour) {
    const Component& component = components[neighbour];
    if (component.lastContactRow < 0 || !TouchesAlongHeight(component) || component.userId != 0) return true;
    extent.Add(component.bounds);
    return false;
  });
  if (neighbours.Empty() || (extent.maxY - extent.minY) * 8 > (bounds.maxY - bounds.minY) * 10) return;
  if (!IsOneBody(frame, components, neighbours, extent)) return;
  for (int neighbour : neighbours)
    if (users.AttachComponent(user, neighbour, components) && !components[neighbour].isPositive)
      MeasureComponent(frame, components, neighbour);
}

// Looks for a user who has not left his place since the background was last learnt.
class SamePlace {
public:
  SamePlace(const SegmentationFrame& frame, ComponentTable& components, const SceneUser& user)
      : m_frame(frame), m_components(components), m_user(user), m_place(user.stableBox) {}

  // The components that make up a body there; none when they don't.
  ComponentList Find() {
    Extent whole;
    for (int label = 1; label <= m_components.Count(); ++label)
      if (IsInPlace(label)) {
        m_found.Add(label);
        whole.Add(m_components[label]);
      }
    if (m_found.Empty() || HeightOf(whole) < MinPersonHeight) return {};

    Extent kept;
    m_found.RemoveIf([&](int label) {
      if (!IsMostlyInPlace(label)) return true;
      kept.Add(m_components[label]);
      return false;
    });
    if (m_found.Empty()) return {};
    const int height = HeightOf(kept);
    const bool isBody = height > MinPersonHeight && static_cast<float>(kept.area) > MinBodyArea(height);
    return isBody ? m_found : ComponentList();
  }

private:
  // What some components cover together.
  struct Extent {
    int top = Box3D<int>::Highest, bottom = Box3D<int>::Lowest, farthest = Box3D<int>::Lowest;
    int64_t area = 0;
    void Add(const Component& component) {
      top = std::min(top, component.bounds.minY);
      bottom = std::max(bottom, component.bounds.maxY);
      farthest = std::max(farthest, component.bounds.maxZ);
      area += component.area;
    }
  };
  int HeightOf(const Extent& extent) const {
    return RowsToMm(m_frame.room, extent.bottom - extent.top, extent.farthest);
  }

  bool OverlapsInDepth(const Component& component) const {
    return component.bounds.maxZ >= m_place.minZ && component.bounds.minZ <= m_place.maxZ;
  }

  bool IsInPlace(int label) {
    Component& component = m_components[label];
    if (component.userId != 0 || component.noDepth || !OverlapInImage(component.bounds, m_place)) return false;
    if (component.isPositive && !OverlapsInDepth(component)) return false;
    if (m_user.referenceLost && !component.isFg) return false;
    if (2 * CommonColumns(component.bounds, m_place) < component.bounds.maxX - component.bounds.minX) return false;
    if (component.isFg) component.m_blockDetection = true;
    if (component.isPositive) return true;
    MeasureDepthAndRoomBox(m_frame, m_components, label);
    return OverlapsInDepth(component);
  }

  bool IsMostlyInPlace(int label) {
    Component& component = m_components[label];
    if (!component.isPositive) CountPixels(m_frame, m_components, label);
    const int left = std::max({component.bounds.minX, m_place.minX, 0});
    const int right = std::min({component.bounds.maxX, m_place.maxX, m_frame.width - 1});
    int inside = 0;
    for (int y = component.bounds.minY; y <= component.bounds.maxY && inside <= component.pixelCount / 2; ++y) {
      const uint16_t* labels = m_frame.labels.Row(y);
      const uint16_t* depth = m_frame.depth.Row(y);
      for (int x = left; x <= right; ++x)
        inside += labels[x] == label && m_place.minZ <= depth[x] && depth[x] <= m_place.maxZ;
    }
    if (inside <= component.pixelCount / 2) return false;
    if (!component.isPositive) MeasureArea(m_frame, m_components, label);
    return true;
  }

  const SegmentationFrame& m_frame;
  ComponentTable& m_components;
  const SceneUser& m_user;
  const Box3D<int>& m_place;
  ComponentList m_found;
};

// How far somebody walks in such a time (microseconds), mm. In a room nobody gets farther than the most.
int64_t ReachDuring(uint64_t gap) {
  constexpr uint64_t MmPerSecond = 1400, MostMm = 3000;
  return static_cast<int64_t>(std::min(gap * MmPerSecond / 1'000'000, MostMm));
}

using MissingUsers = BoundedList<SceneUser*, MaxUsers>;

// Those who were seen just before the gap and not since: they have been hidden for exactly as many updates as there
// were after it. Whoever touched somebody was there too, even if the other one had all pixels.
MissingUsers FindMissingUsers(const SegmentationFrame& frame, const ComponentTable& components, SceneUsers& users) {
  MissingUsers missing;
  for (SceneUser& user : users)
    if (user.alive &&
        (user.occlusionTime == frame.updatesSinceGap || (frame.updatesSinceGap == 0 && user.takenOverBy != 0)) &&
        BodyPlace(components, user.ccs, user.id).area < LegArea(user.height))
      missing.Add(&user);
  return missing;
}

// A body that is nobody's yet, where one of the missing users may stand now.
struct LooseBody {
  int cluster = 0;
  BodyPlace place;

  int64_t SquaredWayOf(const SceneUser& user) const { return SquaredDistance(place, user.place.x, user.place.z); }
};

constexpr int MaxLooseBodies = 50;  // more than a room has
using LooseBodies = BoundedList<LooseBody, MaxLooseBodies>;

LooseBodies FindLooseBodies(const GluingClusters& clusters, const ComponentTable& components) {
  LooseBodies bodies;
  for (int i = 0; i < clusters.clusters.Count(); ++i) {
    const GluingClusters::Cluster& cluster = clusters.clusters[i];
    if (cluster.GetKind() != GluingClusters::Cluster::Nobody && cluster.area >= LegArea(cluster.height))
      bodies.Add({i, BodyPlace(components, clusters.LabelsOf(i), 0)});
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

// Sorts both lists so that the first user gets the first body, the second one the second, and so on to the end of the
// shorter list. The user and the body that are nearest to each other come first, then the nearest of the rest. Two who
// walked the same way can come out exchanged by this: they are put right, if both can have come so far.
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

bool RedetectByBG(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                  PerUser<bool>& redetected) {
  if (std::none_of(users.begin(), users.end(),
                   [](const SceneUser& user) { return user.alive && user.partiallyOccluded; }))
    return false;
  bool found = false;
  for (int label = 1; label <= components.Count(); ++label) {
    Component& component = components[label];
    if (component.userId != 0 || !(component.isFg || component.m_forceDetection)) continue;
    SceneUser* user = FindRedetectionCandidate(frame, users, component);
    if (!user || !users.AttachComponent(*user, label, components)) continue;
    found = redetected[user->id] = user->isRedetected = true;
    AttachBackgroundNeighbours(frame, components, users, *user, label);
  }
  return found;
}

bool RedetectSamePlace(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                       PerUser<bool>& redetected) {
  bool found = false;
  for (SceneUser& user : users) {
    if (!user.alive || !user.referenceFresh) continue;
    for (int label : SamePlace(frame, components, user).Find()) {
      if (!users.AttachComponent(user, label, components)) continue;
      if (!redetected[user.id]) found = redetected[user.id] = user.isRedetected = true;
      if (!components[label].isPositive) MeasureComponent(frame, components, label);
    }
  }
  return found;
}
