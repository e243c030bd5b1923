#include "SceneAnalysis/Segmentation/UserDetection.h"

#include <algorithm>

#include "SceneAnalysis/Components/ComponentMeasures.h"
#include "SceneAnalysis/Segmentation/BackgroundNeighbours.h"
#include "SceneAnalysis/Segmentation/GluingClusters.h"
#include "SceneAnalysis/Segmentation/RegionOwner.h"
#include "SceneAnalysis/Users/BodySize.h"
#include "SceneAnalysis/Users/UserExtent.h"

namespace {

constexpr int64_t MinSuspectArea = 100000;  // mm2

bool Contains(const Box3D<int>& box, const Component& c) {  // its centre, edges excluded
  return box.minX < c.xCenter && c.xCenter < box.maxX && box.minY < c.yCenter && c.yCenter < box.maxY &&
         box.minZ < c.zCenter && c.zCenter < box.maxZ;
}

bool Contains(const Box3D<int>& outer, const Box3D<int>& inner) {
  return inner.minX >= outer.minX && inner.maxX <= outer.maxX && inner.minY >= outer.minY && inner.maxY <= outer.maxY &&
         inner.minZ >= outer.minZ && inner.maxZ <= outer.maxZ;
}

int64_t ImageOverlap(const Box3D<int>& a, const Box3D<int>& b) {
  return int64_t{std::max(std::min(a.maxX, b.maxX) - std::max(a.minX, b.minX), 0)} *
         std::max(std::min(a.maxY, b.maxY) - std::max(a.minY, b.minY), 0);
}

// Do the users that are there account for what moves in the box?
bool IsSuspectExplained(const ComponentTable& components, const SceneUsers& users, const Box3D<int>& box) {
  int64_t overlap = 0, inside = 0;
  for (const SceneUser& user : users) {
    if (!user.alive || user.ccs.Empty()) continue;
    if (OverlapInPlan(BoundsOf(user, components), box)) return true;
    for (int label : user.ccs) {
      const Component& c = components[label];
      overlap += ImageOverlap(c.bounds, box);
      if (Contains(box, c)) inside += c.area;
    }
  }
  return 2 * overlap > ImageOverlap(box, box) || inside > MinSuspectArea;
}

// The loose components that make up what moves in the box; none when there is too little.
ComponentList CollectSuspect(const SegmentationFrame& frame, const ComponentTable& components, const Box3D<int>& box) {
  const WorldPointConverter& converter = frame.room.Converter();
  const int far = converter.ClampDepth(box.maxZ);
  const int margin = static_cast<int>(converter.PixelsPerMm(far) * 1000);
  const auto maxArea = static_cast<int64_t>(converter.PixelArea(far) * 1.5f * static_cast<float>(box.maxX - box.minX) *
                                            static_cast<float>(box.maxY - box.minY));
  const Box3D<int> around = {box.minX - margin, box.minY - margin / 2, box.minZ - 1000,
                             box.maxX + margin, box.maxY + margin / 2, box.maxZ + 500};
  ComponentList found;
  int64_t area = 0;
  for (int label = 1; label <= components.Count(); ++label) {
    const Component& c = components[label];
    if (c.noDepth || c.userId != 0 || !Contains(box, c) || !Contains(around, c.bounds) || area + c.area >= maxArea)
      continue;
    found.Add(label);
    area += c.area;
  }
  if (area < MinSuspectArea) found.Clear();
  return found;
}

// Foreground that may be a person, on the way to becoming a user.
class ForegroundPerson {
public:
  ForegroundPerson(const SegmentationFrame& frame, ComponentTable& components, const GluingClusters& clusters,
                   int cluster)
      : m_frame(frame),
        m_components(components),
        m_cluster(clusters.clusters[cluster]),
        m_bStrong(m_cluster.GetKind() == GluingClusters::Cluster::Strong),
        m_extent(m_cluster.box) {
    for (int i = 0; i < clusters.labels.Count(); ++i)
      if (clusters.clusterOf[i] == cluster) CheckBackground(clusters.labels[i]);
    m_nHeight = std::min(m_nHeight, m_cluster.box.maxY - m_cluster.box.minY);
  }

  // Adds the background that belongs to the body. Is the whole still like one?
  bool Complete() {
    if (m_bPartlyUnknown && !StandsOutEnough()) return false;
    for (int label : m_body)
      AddBackgroundNeighbours(m_components, label, m_neighbours);
    for (int label : m_body)
      MarkContactRows(m_frame, m_components, label, false);
    return KeepTouchingNeighbours() && (m_extent.maxY - m_extent.minY) * 8 <= m_nHeight * 10 &&
           IsOneBody(m_frame, m_components, m_neighbours, m_extent);
  }

  const Box3D<int>& Extent() const { return m_extent; }
  const ComponentList& Body() const { return m_body; }
  const ComponentList& Neighbours() const { return m_neighbours; }

private:
  // Only what stands in front of a known background counts.
  void CheckBackground(int label) {
    const Box3D<int>& bounds = m_components[label].bounds;
    const Array2D<uint16_t>& foreground = m_frame.background->GetForegroundMask();
    const Array2D<uint16_t>& background = m_frame.background->Background();
    for (int y = bounds.minY; y <= bounds.maxY; ++y)
      for (int x = bounds.minX; x <= bounds.maxX; ++x)
        if (m_frame.labels(x, y) == label && foreground(x, y) != 0 && background(x, y) != ZoFarfield::NoBackground) {
          m_body.Add(label);
          m_nHeight += bounds.maxY - bounds.minY + 1;
          return;
        }
    m_bPartlyUnknown = true;
  }

  bool StandsOutEnough() const {
    if (m_body.Empty()) return false;
    if (m_bStrong) return true;
    Box3D<int> box;
    for (int label : m_body)
      box.Add(m_components[label].bounds);
    return RowsToMm(m_frame.room, box.maxY - box.minY, box.maxZ) >= MinPersonHeight;
  }

  // False when the foreground turns out to be a part of something larger.
  bool KeepTouchingNeighbours() {
    for (int i = 0; i < m_neighbours.Count();) {
      const Component& c = m_components[m_neighbours[i]];
      bool keeps = c.lastContactRow >= 0;
      if (keeps && !TouchesAlongHeight(c)) {
        if (3 * (c.lastContactRow - c.firstContactRow) > m_nHeight) {
          if (!m_bStrong) return false;
          keeps = false;
        } else {
          const int common = std::min(c.bounds.maxX, m_extent.maxX) - std::max(c.bounds.minX, m_extent.minX);
          keeps = 2 * common >= std::min(c.bounds.maxX - c.bounds.minX, m_extent.maxX - m_extent.minX);
        }
      }
      if (!keeps || c.userId != 0) {
        m_neighbours.RemoveAt(i);
        continue;
      }
      m_extent.Add(c.bounds);
      ++i;
    }
    return true;
  }

  const SegmentationFrame& m_frame;
  ComponentTable& m_components;
  const GluingClusters::Cluster& m_cluster;
  const bool m_bStrong;
  ComponentList m_body;        // in front of a known background
  ComponentList m_neighbours;  // background that touches it
  Box3D<int> m_extent;
  int m_nHeight = 0;  // rows of the body's components, one above the other
  bool m_bPartlyUnknown = false;
};

// Is the new person rather somebody who is there already: next to him in depth, or hidden by an occluder in whose
// shadow the person appears?
bool IsNearHiddenUser(const SegmentationFrame& frame, const ComponentTable& components, const SceneUsers& users,
                      const Box3D<int>& person) {
  constexpr int Near = 700;  // columns and mm
  for (const SceneUser& user : users) {
    if (!user.alive || user.ccs.Empty()) continue;
    const Box3D<int> box = BoundsOf(user, components);
    if (box.maxZ > person.minZ && box.minZ < person.maxZ &&
        2 * (std::min(person.maxX, box.maxX) - std::max(person.minX, box.minX)) > person.maxX - person.minX)
      return true;
    if (!user.occluding || box.maxZ + OccluderGap > person.minZ) continue;
    if (!HiddenColumns(frame, box).Meet(person)) continue;
    for (const SceneUser& hidden : users) {
      if (!user.occludes[hidden.id]) continue;
      if (hidden.ccs.Empty()) return true;
      const Box3D<int> last = BoundsOf(hidden, components);
      if (last.maxX + Near > person.minX && last.minX - Near < person.maxX && last.maxZ + Near > person.minZ &&
          last.minZ - Near < person.maxZ)
        return true;
    }
  }
  return false;
}

}  // namespace

bool DetectBySuspects(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                      std::span<const Suspect> suspects) {
  if (!users.HasFreeUserId()) return false;
  BoundedList<const Suspect*, 100> open;
  for (const Suspect& suspect : suspects)
    if (suspect.confirmed && !IsSuspectExplained(components, users, suspect.Now().depthBox)) open.Add(&suspect);
  if (open.Empty()) return false;

  MeasureAllComponents(frame, components);
  bool found = false;
  for (const Suspect* suspect : open) {
    const ComponentList body = CollectSuspect(frame, components, suspect->Now().depthBox);
    if (body.Empty()) continue;
    SceneUser* user = FindRegionOwner(components, users, body);
    if (!user) {
      user = &users[users.TakeFreeUserId()];
      user->InitFromSuspect(*suspect, user->id, frame.room);
    }
    for (int label : body)
      if (users.AttachComponent(*user, label, components)) MeasureDepthAndRoomBox(frame, components, label);
    found = true;
    if (!users.HasFreeUserId()) break;
  }
  return found;
}

bool DetectByBg(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users) {
  if (!users.HasFreeUserId()) return false;
  const GluingClusters clusters = BuildGluingClusters(frame.room, components);
  bool found = false;
  for (int i = 0; i < clusters.clusters.Count() && users.HasFreeUserId(); ++i) {
    if (clusters.clusters[i].GetKind() == GluingClusters::Cluster::Nobody) continue;
    ForegroundPerson person(frame, components, clusters, i);
    if (!person.Complete() || IsNearHiddenUser(frame, components, users, person.Extent())) continue;
    SceneUser* user = FindRegionOwner(components, users, person.Body());
    if (!user) {
      user = &users[users.TakeFreeUserId()];
      user->InitFromBox(person.Extent(), user->id, frame.room);
    }
    for (const ComponentList* list : {&person.Body(), &person.Neighbours()})
      for (int label : *list)
        if (components[label].userId == 0 && users.AttachComponent(*user, label, components) &&
            !components[label].isPositive)
          MeasureComponent(frame, components, label);
    found = true;
  }
  return found;
}

void DetectAtScenePoints(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                         const ScenePoints& points) {
  for (const ScenePoint& point : points) {
    if (!users.HasFreeUserId()) return;
    if (!frame.depth.Bounds().Contains(point.x, point.y) || frame.depth(point.x, point.y) == 0) continue;
    const int label = frame.labels(point.x, point.y);
    if (!components.Contains(label)) continue;
    MeasureDepthAndRoomBox(frame, components, label);
    const Box3D<int>& bounds = components[label].bounds;
    const int height = RowsToMm(frame.room, bounds.maxY - bounds.minY, bounds.maxZ);
    if (height < MinPersonHeight) continue;
    MeasureArea(frame, components, label);
    if (height * height / 10 > components[label].area) continue;
    SceneUser& user = users[users.TakeFreeUserId()];
    user.InitFromBox(bounds, user.id, frame.room);
    if (users.AttachComponent(user, label, components)) MeasureComponent(frame, components, label);
  }
}
