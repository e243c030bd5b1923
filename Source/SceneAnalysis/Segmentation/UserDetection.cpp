#include "SceneAnalysis/Segmentation/UserDetection.h"

#include <algorithm>

#include "SceneAnalysis/Components/ComponentMeasures.h"
#include "SceneAnalysis/Segmentation/BackgroundNeighbours.h"
#include "SceneAnalysis/Segmentation/ForegroundPerson.h"
#include "SceneAnalysis/Segmentation/GluingClusters.h"
#include "SceneAnalysis/Segmentation/RegionOwner.h"
#include "SceneAnalysis/Users/BodySize.h"
#include "SceneAnalysis/Users/UserExtent.h"

namespace {

constexpr int64_t MinSuspectAreaMm2 = 100000;
constexpr float MaxSuspectFill = 1.5f;  // of the area of what moved, in the components that make it up
constexpr int SuspectMarginMm = 1000;   // to both sides of what moved and in front of it; half of that above and below
constexpr int SuspectMarginBehindMm = 500;
constexpr int MaxSuspects = 100;  // in one frame

// Is the component's center in the box? On its edges it is not.
bool ContainsCenter(const Box3D<int>& box, const Component& component) {
  return box.minX < component.xCenter && component.xCenter < box.maxX && box.minY < component.yCenter &&
         component.yCenter < box.maxY && box.minZ < component.zCenter && component.zCenter < box.maxZ;
}

bool Contains(const Box3D<int>& outer, const Box3D<int>& inner) {
  return inner.minX >= outer.minX && inner.maxX <= outer.maxX && inner.minY >= outer.minY && inner.maxY <= outer.maxY &&
         inner.minZ >= outer.minZ && inner.maxZ <= outer.maxZ;
}

int64_t ImageOverlap(const Box3D<int>& a, const Box3D<int>& b) {
  return int64_t{std::max(CommonColumns(a, b), 0)} * std::max(std::min(a.maxY, b.maxY) - std::max(a.minY, b.minY), 0);
}

// Do the users that are there account for what moves in the box?
bool IsSuspectExplained(const ComponentTable& components, const SceneUsers& users, const Box3D<int>& box) {
  int64_t overlap = 0, areaInside = 0;
  for (const SceneUser& user : users) {
    if (!user.alive || user.ccs.Empty()) continue;
    if (OverlapInPlan(BoundsOf(user, components), box)) return true;
    for (int label : user.ccs) {
      const Component& component = components[label];
      overlap += ImageOverlap(component.bounds, box);
      if (ContainsCenter(box, component)) areaInside += component.area;
    }
  }
  return 2 * overlap > ImageOverlap(box, box) || areaInside > MinSuspectAreaMm2;
}

// The loose components that make up what moves in the box; none when there is too little.
ComponentList CollectSuspect(const SegmentationFrame& frame, const ComponentTable& components, const Box3D<int>& box) {
  const WorldPointConverter& converter = frame.room.Converter();
  const int far = converter.ClampDepth(box.maxZ);
  const int margin = static_cast<int>(converter.PixelsPerMm(far) * SuspectMarginMm);
  const Box3D<int> around = {box.minX - margin, box.minY - margin / 2, box.minZ - SuspectMarginMm,
                             box.maxX + margin, box.maxY + margin / 2, box.maxZ + SuspectMarginBehindMm};
  const auto maxArea =
      static_cast<int64_t>(converter.PixelArea(far) * MaxSuspectFill * static_cast<float>(box.maxX - box.minX) *
                           static_cast<float>(box.maxY - box.minY));
  ComponentList found;
  int64_t area = 0;
  for (int label = 1; label <= components.Count(); ++label) {
    const Component& component = components[label];
    if (component.noDepth || component.userId != 0 || !ContainsCenter(box, component) ||
        !Contains(around, component.bounds) || area + component.area >= maxArea)
      continue;
    found.Add(label);
    area += component.area;
  }
  if (area < MinSuspectAreaMm2) found.Clear();
  return found;
}

// Does the new person share depths with the user, and more than half of the person's columns?
bool IsAtUser(const Box3D<int>& person, const Box3D<int>& user) {
  return user.maxZ > person.minZ && user.minZ < person.maxZ &&
         2 * CommonColumns(person, user) > person.maxX - person.minX;
}

// Is the new person so far behind the occluder, and in his shadow, that he can have hidden the person?
bool MayHide(const SegmentationFrame& frame, const Box3D<int>& occluder, const Box3D<int>& person) {
  return occluder.maxZ + OccluderGap <= person.minZ && HiddenColumns(frame, occluder).Meet(person);
}

// Is the new person where the hidden user can be? Of whom nothing is seen, he can be anywhere.
bool IsWhereHidden(const ComponentTable& components, const SceneUser& hidden, const Box3D<int>& person) {
  if (hidden.ccs.Empty()) return true;
  const Box3D<int> box = BoundsOf(hidden, components);
  return box.maxX + NearUser > person.minX && box.minX - NearUser < person.maxX && box.maxZ + NearUser > person.minZ &&
         box.minZ - NearUser < person.maxZ;
}

// Is the new person rather somebody who is there already: in the same place, or hidden by an occluder in whose shadow
// the person appears?
bool IsNearHiddenUser(const SegmentationFrame& frame, const ComponentTable& components, const SceneUsers& users,
                      const Box3D<int>& person) {
  for (const SceneUser& user : users) {
    if (!user.alive || user.ccs.Empty()) continue;
    const Box3D<int> box = BoundsOf(user, components);
    if (IsAtUser(person, box)) return true;
    if (!user.occluding || !MayHide(frame, box, person)) continue;
    for (const SceneUser& hidden : users)
      if (user.occludes[hidden.id] && IsWhereHidden(components, hidden, person)) return true;
  }
  return false;
}

}  // namespace

bool DetectBySuspects(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                      std::span<const Suspect> suspects) {
  if (!users.HasFreeUserId()) return false;
  BoundedList<const Suspect*, MaxSuspects> open;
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
    const auto attachTo = [&](SceneUser& user, const ComponentList& list) {
      for (int label : list)
        if (components[label].userId == 0 && users.AttachComponent(user, label, components) &&
            !components[label].isPositive)
          MeasureComponent(frame, components, label);
    };
    if (SceneUser* owner = FindRegionOwner(components, users, person.Body())) {
      attachTo(*owner, person.Body());  // he has his share of the background already
    } else {
      SceneUser& user = users[users.TakeFreeUserId()];
      user.InitFromBox(person.Extent(), user.id, frame.room);
      attachTo(user, person.Body());
      attachTo(user, person.Neighbours());
    }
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
    const bool isPole = height * height / 10 > components[label].area;
    if (isPole) continue;
    SceneUser& user = users[users.TakeFreeUserId()];
    user.InitFromBox(bounds, user.id, frame.room);
    if (users.AttachComponent(user, label, components)) MeasureComponent(frame, components, label);
  }
}
