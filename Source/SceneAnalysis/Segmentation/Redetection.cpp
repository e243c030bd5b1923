#include "SceneAnalysis/Segmentation/Redetection.h"

#include <algorithm>

#include "SceneAnalysis/Components/ComponentMeasures.h"
#include "SceneAnalysis/Segmentation/BackgroundNeighbours.h"
#include "SceneAnalysis/Users/BodySize.h"
#include "SceneAnalysis/Users/UserExtent.h"

namespace {

constexpr int NearUser = 700;                       // columns, and mm of depth, within which a user may show up again
constexpr int64_t MaxPlanDistance = 1'000'000'000;  // mm, squared

// What a component that showed up is compared with.
class HiddenUser {
public:
  HiddenUser(const SegmentationFrame& frame, const SceneUsers& users, const SceneUser& user)
      : m_frame(frame), m_users(users), m_user(user) {}

  bool IsFarFrom(const Box3D<int>& c) const {
    const Box3D<int>& box = m_user.box;
    return !m_user.occluded && (c.minX > int64_t{box.maxX} + NearUser || c.maxX < int64_t{box.minX} - NearUser ||
                                c.minZ > int64_t{box.maxZ} + NearUser || c.maxZ < int64_t{box.minZ} - NearUser);
  }

  bool MayShowAt(const Component& c) const {
    return ComesFromSide(c) || ComesFromBehindSomebody(c) || FillsHole(c) || PartsFromSomebody(c);
  }

private:
  bool ComesFromSide(const Component& c) const {
    const auto comesFrom = [](bool wasCutOff, int column, int sideColumn, int edge) {
      return wasCutOff && column == edge && sideColumn == edge;
    };
    return comesFrom(m_user.occludedByLeftSide, c.bounds.minX, m_user.leftSideX, m_frame.activeArea.minX) ||
           comesFrom(m_user.occludedByRightSide, c.bounds.maxX, m_user.rightSideX, m_frame.activeArea.maxX);
  }

  bool ComesFromBehindSomebody(const Component& c) const {
    return std::any_of(m_users.begin(), m_users.end(), [&](const SceneUser& occluder) {
      return occluder.alive && occluder.occludes[m_user.id] && c.planZ > occluder.Center().z + OccluderGap &&
             c.bounds.maxX >= occluder.shadowLeft && c.bounds.minX <= occluder.shadowRight &&
             c.bounds.maxY >= occluder.box.minY && c.bounds.minY <= occluder.box.maxY;
    });
  }

  bool FillsHole(const Component& c) const {
    return m_user.occludedByNoDepth && OverlapInPlan(c.bounds, m_user.stableBox);
  }

  // Both were one component while they touched.
  bool PartsFromSomebody(const Component& c) const {
    if (m_user.takenOverBy == 0) return false;
    const Box3D<int>& box = m_users[m_user.takenOverBy].box;
    return OverlapInImage(c.bounds, box) && c.bounds.maxZ >= box.minZ && c.bounds.minZ <= box.maxZ;
  }

  const SegmentationFrame& m_frame;
  const SceneUsers& m_users;
  const SceneUser& m_user;
};

// Does what shows up look like a body, or like one that is cut off above and below?
bool LooksLikeABody(const SegmentationFrame& frame, const Component& c) {
  const int height = RowsToMm(frame.room, c.bounds.maxY - c.bounds.minY, c.zCenter);
  if (static_cast<float>(c.area) < MinBodyArea(height)) return false;
  return height >= MinPersonHeight ||
         (c.bounds.minY == frame.activeArea.minY && c.bounds.maxY == frame.activeArea.maxY);
}

SceneUser* FindRedetectionCandidate(const SegmentationFrame& frame, SceneUsers& users, Component& c) {
  SceneUser* best = nullptr;
  int64_t bestDistance = MaxPlanDistance;
  for (SceneUser& user : users) {
    if (!user.alive || !user.partiallyOccluded) continue;
    const HiddenUser hidden(frame, users, user);
    if (hidden.IsFarFrom(c.bounds) || !hidden.MayShowAt(c)) continue;
    c.m_blockDetection = true;
    if (!c.m_forceDetection && !LooksLikeABody(frame, c)) return nullptr;
    const int64_t x = user.stableX - c.planX, z = user.stableZ - c.planZ;
    if (x * x + z * z >= bestDistance) continue;
    bestDistance = x * x + z * z;
    best = &user;
  }
  return best;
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
  for (int i = 0; i < neighbours.Count();) {
    const Component& c = components[neighbours[i]];
    if (c.lastContactRow >= 0 && TouchesAlongHeight(c) && c.userId == 0) {
      extent.Add(c.bounds);
      ++i;
    } else {
      neighbours.RemoveAt(i);
    }
  }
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
    for (int i = 0; i < m_found.Count();) {
      if (IsMostlyInPlace(m_found[i])) {
        kept.Add(m_components[m_found[i++]]);
      } else {
        m_found.RemoveAt(i);
      }
    }
    if (m_found.Empty()) return {};
    const int height = HeightOf(kept);
    const bool isBody = height > MinPersonHeight && static_cast<float>(kept.area) > MinBodyArea(height);
    return isBody ? m_found : ComponentList();
  }

private:
  struct Extent {
    int top = Box3D<int>::Highest, bottom = Box3D<int>::Lowest, farthest = Box3D<int>::Lowest;
    int64_t area = 0;
    void Add(const Component& c) {
      top = std::min(top, c.bounds.minY);
      bottom = std::max(bottom, c.bounds.maxY);
      farthest = std::max(farthest, c.bounds.maxZ);
      area += c.area;
    }
  };
  int HeightOf(const Extent& extent) const {
    return RowsToMm(m_frame.room, extent.bottom - extent.top, extent.farthest);
  }

  bool OverlapsInDepth(const Component& c) const {
    return c.bounds.maxZ >= m_place.minZ && c.bounds.minZ <= m_place.maxZ;
  }

  bool IsInPlace(int label) {
    Component& c = m_components[label];
    if (c.userId != 0 || c.noDepth || !OverlapInImage(c.bounds, m_place)) return false;
    if (c.isPositive && !OverlapsInDepth(c)) return false;
    if (m_user.referenceLost && !c.isFg) return false;
    const int common = std::min(c.bounds.maxX, m_place.maxX) - std::max(c.bounds.minX, m_place.minX);
    if (2 * common < c.bounds.maxX - c.bounds.minX) return false;
    if (c.isFg) c.m_blockDetection = true;
    if (c.isPositive) return true;
    MeasureDepthAndRoomBox(m_frame, m_components, label);
    return OverlapsInDepth(c);
  }

  bool IsMostlyInPlace(int label) {
    Component& c = m_components[label];
    if (!c.isPositive) CountPixels(m_frame, m_components, label);
    const int left = std::max({c.bounds.minX, m_place.minX, 0});
    const int right = std::min({c.bounds.maxX, m_place.maxX, m_frame.width - 1});
    int inside = 0;
    for (int y = c.bounds.minY; y <= c.bounds.maxY && inside <= c.pixelCount / 2; ++y) {
      const uint16_t* labels = m_frame.labels.Row(y);
      const uint16_t* depth = m_frame.depth.Row(y);
      for (int x = left; x <= right; ++x)
        inside += labels[x] == label && m_place.minZ <= depth[x] && depth[x] <= m_place.maxZ;
    }
    if (inside <= c.pixelCount / 2) return false;
    if (!c.isPositive) MeasureArea(m_frame, m_components, label);
    return true;
  }

  const SegmentationFrame& m_frame;
  ComponentTable& m_components;
  const SceneUser& m_user;
  const Box3D<int>& m_place;
  ComponentList m_found;
};

}  // namespace

bool RedetectByBG(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                  PerUser<bool>& redetected) {
  if (std::none_of(users.begin(), users.end(), [](const SceneUser& u) { return u.alive && u.partiallyOccluded; }))
    return false;
  bool found = false;
  for (int label = 1; label <= components.Count(); ++label) {
    Component& c = components[label];
    if (c.userId != 0 || !(c.isFg || c.m_forceDetection)) continue;
    SceneUser* user = FindRedetectionCandidate(frame, users, c);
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
