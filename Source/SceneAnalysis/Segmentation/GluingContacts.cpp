#include "SceneAnalysis/Segmentation/GluingContacts.h"

#include <algorithm>
#include <cstdlib>

#include "SceneAnalysis/Users/UserExtent.h"

namespace {

constexpr int MinPixels = 4;                                    // of a component that may continue behind an occluder
constexpr int64_t NearPlan = 800 * 800, FarPlan = 1500 * 1500;  // mm, squared
constexpr int NearContact = 800, FarContact = 1500;             // mm

class ContactFinder {
public:
  ContactFinder(const SegmentationFrame& frame, ComponentTable& components, const PerUser<GluingUser>& gluing,
                int label)
      : m_frame(frame), m_components(components), m_gluing(gluing), m_nLabel(label), m_component(components[label]) {}

  void Measure() {
    const int target = m_component.glueTarget;
    if (target != 0 ? MeasureTargetContact(target) : MeasureUserContacts()) return;
    if (m_component.pixelCount < MinPixels) return;
    for (int occluder : m_occluders) {
      if (target != 0) {
        if (TouchesThrough(occluder, target, ToRect(m_gluing[target].box).WidenedBy(1))) return;
      } else {
        for (int id = 1; id <= MaxUsers; ++id)
          if (m_component.userMetric2[id] == NoContact && m_gluing[id].hasComponents)
            TouchesThrough(occluder, id, ToRect(m_gluing[id].box));
      }
    }
  }

private:
  // Calls visit(pixel, neighbour, label of the neighbour, is it below) for the edge pixels and the pixels two steps
  // away from them that belong to other components, until it answers true.
  template <class Visit>
  bool FindNeighbour(Visit visit) {
    const int twoRows = 2 * m_frame.width;
    return m_frame.VisitEdge(m_nLabel, ToRect(m_component.bounds), 2, [&](int pixel, int) {
      for (int neighbour : {pixel - 2, pixel + 2, pixel - twoRows, pixel + twoRows}) {
        const int other = m_frame.labels[neighbour];
        if (other != m_nLabel && m_components.Contains(other) &&
            visit(pixel, neighbour, other, neighbour == pixel + twoRows))
          return true;
      }
      return false;
    });
  }

  void NoteOccluder(int pixel, int neighbour, int other) {
    if (!m_components[other].noDepth && m_frame.depth[pixel] > m_frame.depth[neighbour] + OccluderGap &&
        std::find(m_occluders.begin(), m_occluders.end(), other) == m_occluders.end())
      m_occluders.Add(other);
  }

  bool MeasureUserContacts() {
    return FindNeighbour([&](int pixel, int neighbour, int other, bool) {
      if (const int id = m_components[other].userId; id != 0) {
        int& metric = m_component.userMetric2[id];
        metric = std::min(metric, std::abs(m_frame.depth[pixel] - m_frame.depth[neighbour]));
      }
      NoteOccluder(pixel, neighbour, other);
      return false;
    });
  }

  bool MeasureTargetContact(int target) {
    return FindNeighbour([&](int pixel, int neighbour, int other, bool isBelow) {
      const int difference = m_frame.depth[pixel] - m_frame.depth[neighbour];
      const bool isTarget = m_components[other].userId == target;
      if (isTarget && -FarContact < difference && difference < NearContact) {
        m_component.userMetric2[target] = std::abs(difference);
        return true;
      }
      // Below the component also the target's own legs may hide the rest of him.
      if (!isTarget || isBelow) NoteOccluder(pixel, neighbour, other);
      return false;
    });
  }

  // Does the occluder hide a part of the user, within the user's box, in the component's columns?
  bool TouchesThrough(int occluder, int id, const Rect2D& userBox) {
    const Rect2D area = ToRect(m_components[occluder].bounds).ClippedTo(userBox);
    if (area.IsEmpty() || area.maxX < m_component.bounds.minX || area.minX > m_component.bounds.maxX) return false;
    const bool touches = m_frame.VisitEdge(occluder, area, 1, [&](int pixel, int) {
      for (int neighbour : {pixel - 1, pixel + 1, pixel - m_frame.width, pixel + m_frame.width}) {
        const int other = m_frame.labels[neighbour];
        if (other != occluder && m_components.UserOf(other) == id &&
            m_frame.depth[neighbour] > m_frame.depth[pixel] + OccluderGap)
          return true;
      }
      return false;
    });
    if (touches) m_component.userMetric2[id] = ContactThroughOccluder;
    return touches;
  }

  const SegmentationFrame& m_frame;
  ComponentTable& m_components;
  const PerUser<GluingUser>& m_gluing;
  const int m_nLabel;
  Component& m_component;
  BoundedList<int, ComponentTable::Capacity> m_occluders;
};

int64_t SquaredPlanDistance(const GluingUser& user, const Component& c) {
  const int64_t x = user.planX - c.planX, z = user.planZ - c.planZ;
  return x * x + z * z;
}

bool OverlapInColumnsAndDepth(const Box3D<int>& a, const Box3D<int>& b) {
  return a.maxX >= b.minX && a.minX <= b.maxX && a.maxZ >= b.minZ && a.minZ <= b.maxZ;
}

}  // namespace

GluingUser::GluingUser(const RoomProjection& room, const ComponentTable& components, const SceneUser& user)
    : hasComponents(true) {
  int64_t sumX = 0, sumZ = 0;
  for (int label : user.ccs) {
    const Component& c = components[label];
    box.Add(c.bounds);
    roomBox.Add(c.roomBounds);
    area += c.area;
    sumX += c.area * c.xCenter;
    sumZ += c.area * c.zCenter;
  }
  if (area == 0) return;
  planZ = static_cast<int>(sumZ / area);
  planX = room.WorldX(static_cast<int>(sumX / area), planZ);
}

void MeasureGluingContacts(const SegmentationFrame& frame, ComponentTable& components,
                           const PerUser<GluingUser>& gluing, int label) {
  ContactFinder(frame, components, gluing, label).Measure();
}

void AssignGluedComponent(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                          const PerUser<GluingUser>& gluing, int label) {
  const Component& c = components[label];
  int nearest = 0, closest = 0;
  int64_t bestDistance = FarPlan;
  int bestContact = FarContact;
  for (int id = 1; id <= MaxUsers; ++id) {
    const int contact = c.userMetric2[id];
    if ((c.glueTarget != 0 && id != c.glueTarget) || contact == NoContact) continue;
    const GluingUser& user = gluing[id];
    const int64_t distance = SquaredPlanDistance(user, c);
    if (OverlapInColumnsAndDepth(c.bounds, user.box) &&
        (distance < NearPlan || (user.planZ > c.planZ && distance < FarPlan))) {
      if (distance < bestDistance) {
        bestDistance = distance;
        nearest = id;
      }
    } else if (contact < NearContact || (c.planZ < user.planZ && contact < FarContact)) {
      if (contact < bestContact) {
        bestContact = contact;
        closest = id;
      }
    }
  }
  const int chosen = nearest != 0 ? nearest : closest;
  if (chosen == 0) return;

  // Behind somebody who hides another user it may be that one's.
  SceneUser& user = users[chosen];
  if (c.planZ > gluing[chosen].planZ && user.occluding)
    for (int id = 1; id <= MaxUsers; ++id)
      if (user.occludes[id] && (!gluing[id].hasComponents ||
                                (c.userMetric2[id] > FarContact && SquaredPlanDistance(gluing[id], c) < FarPlan)))
        return;

  const Rect2D& active = frame.activeArea;
  if (nearest == 0 && (c.bounds.minX == active.minX || c.bounds.maxX == active.maxX) && user.box.minX != active.minX &&
      user.box.maxX != active.maxX)
    return;
  users.AttachComponent(user, label, components);
}
