#include "SceneAnalysis/Segmentation/GluingContacts.h"

#include <algorithm>
#include <cstdlib>

#include "SceneAnalysis/Users/UserExtent.h"

namespace {

constexpr int MinPixels = 4;  // of a component that may continue behind an occluder

// How far a part may be from its user: between the centers seen from above, and in depth where the two touch. The
// larger limits are for a part in front of him.
constexpr int64_t PlanReachMm = 800, FrontPlanReachMm = 1500;
constexpr int ContactStepMm = 800, FrontContactStepMm = 1500;

// Measures how one loose component touches the users.
class ContactFinder {
public:
  ContactFinder(const SegmentationFrame& frame, ComponentTable& components, const PerUser<GluingUser>& gluing,
                int label)
      : m_frame(frame), m_components(components), m_gluing(gluing), m_nLabel(label), m_component(components[label]) {}

  void Measure() {
    if (m_component.glueTarget != 0)
      MeasureTarget(m_component.glueTarget);
    else
      MeasureAllUsers();
  }

private:
  void MeasureTarget(int target) {
    if (FindTargetContact(target) || m_component.pixelCount < MinPixels) return;
    const Rect2D userBox = ToRect(m_gluing[target].box).WidenedBy(1);
    for (int occluder : m_occluders)
      if (TouchesThrough(occluder, target, userBox)) return;
  }

  void MeasureAllUsers() {
    FindUserContacts();
    if (m_component.pixelCount < MinPixels) return;
    for (int occluder : m_occluders)
      for (int id = 1; id <= MaxUsers; ++id)
        if (m_component.userMetric2[id] == NoContact && m_gluing[id].hasComponents)
          TouchesThrough(occluder, id, ToRect(m_gluing[id].box));
  }

  bool FindTargetContact(int target) {
    return FindNeighbour([&](int pixel, int neighbour, int other) {
      const int step = m_frame.depth[pixel] - m_frame.depth[neighbour];
      const bool isTarget = m_components[other].userId == target;
      if (isTarget && -FrontContactStepMm < step && step < ContactStepMm) {
        m_component.userMetric2[target] = std::abs(step);
        return true;
      }
      // Below the component also the target's own legs may hide the rest of him.
      const bool isBelow = neighbour == pixel + 2 * m_frame.width;
      if (!isTarget || isBelow) NoteOccluder(pixel, neighbour, other);
      return false;
    });
  }

  void FindUserContacts() {
    FindNeighbour([&](int pixel, int neighbour, int other) {
      if (const int id = m_components[other].userId; id != 0) {
        int& smallestStep = m_component.userMetric2[id];
        smallestStep = std::min(smallestStep, std::abs(m_frame.depth[pixel] - m_frame.depth[neighbour]));
      }
      NoteOccluder(pixel, neighbour, other);
      return false;
    });
  }

  // Calls visit(pixel, neighbour, label of the neighbour) for the edge pixels and the pixels two steps away from them
  // that belong to other components, until it answers true; answers whether it did.
  template <class Visit>
  bool FindNeighbour(const Visit& visit) const {
    return m_frame.VisitEdge(m_nLabel, ToRect(m_component.bounds), 2, [&](int pixel, int) {
      for (int neighbour : m_frame.Neighbours(pixel, 2)) {
        const int other = m_frame.labels[neighbour];
        if (other != m_nLabel && m_components.Contains(other) && visit(pixel, neighbour, other)) return true;
      }
      return false;
    });
  }

  void NoteOccluder(int pixel, int neighbour, int other) {
    if (!m_components[other].noDepth && m_frame.depth[pixel] > m_frame.depth[neighbour] + OccluderGap &&
        std::find(m_occluders.begin(), m_occluders.end(), other) == m_occluders.end())
      m_occluders.Add(other);
  }

  // Does the occluder hide a part of the user, within the user's box, in the component's columns? Then that is a
  // contact.
  bool TouchesThrough(int occluder, int id, const Rect2D& userBox) {
    const Rect2D area = ToRect(m_components[occluder].bounds).ClippedTo(userBox);
    if (area.IsEmpty() || area.maxX < m_component.bounds.minX || area.minX > m_component.bounds.maxX) return false;
    const bool touches = m_frame.VisitEdge(occluder, area, 1, [&](int pixel, int) {
      for (int neighbour : m_frame.Neighbours(pixel)) {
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
  BoundedList<int, ComponentTable::Capacity> m_occluders;  // labels of what is nearer beside the component
};

int64_t SquaredPlanDistance(const GluingUser& user, const Component& component) {
  const int64_t x = user.planX - component.planX;
  const int64_t z = user.planZ - component.planZ;
  return x * x + z * z;
}

bool OverlapInColumnsAndDepth(const Box3D<int>& a, const Box3D<int>& b) {
  return a.maxX >= b.minX && a.minX <= b.maxX && a.maxZ >= b.minZ && a.minZ <= b.maxZ;
}

// Whom a loose component is given to.
struct GluingChoice {
  int userId = 0;              // 0 for nobody
  bool isOnlyContact = false;  // the two touch, but their centers are not near each other
};

GluingChoice ChooseUser(const Component& component, const PerUser<GluingUser>& gluing) {
  int nearest = 0, closest = 0;
  int64_t shortestDistance = FrontPlanReachMm * FrontPlanReachMm;
  int smallestStep = FrontContactStepMm;
  for (int id = 1; id <= MaxUsers; ++id) {
    const int step = component.userMetric2[id];
    if ((component.glueTarget != 0 && id != component.glueTarget) || step == NoContact) continue;
    const GluingUser& user = gluing[id];
    const int64_t distance = SquaredPlanDistance(user, component);
    const bool isInFront = component.planZ < user.planZ;
    const int64_t planReach = isInFront ? FrontPlanReachMm : PlanReachMm;
    if (OverlapInColumnsAndDepth(component.bounds, user.box) && distance < planReach * planReach) {
      if (distance < shortestDistance) {
        shortestDistance = distance;
        nearest = id;
      }
    } else if (step < (isInFront ? FrontContactStepMm : ContactStepMm) && step < smallestStep) {
      smallestStep = step;
      closest = id;
    }
  }
  return nearest != 0 ? GluingChoice{nearest, false} : GluingChoice{closest, true};
}

// Is the component behind somebody who hides another user, and may it be that one's?
bool MayBelongToHiddenUser(const Component& component, const SceneUser& occluder, const PerUser<GluingUser>& gluing) {
  if (!occluder.occluding || component.planZ <= gluing[occluder.id].planZ) return false;
  for (int id = 1; id <= MaxUsers; ++id) {
    if (!occluder.occludes[id]) continue;
    const GluingUser& hidden = gluing[id];
    if (!hidden.hasComponents) return true;
    if (component.userMetric2[id] > FrontContactStepMm &&
        SquaredPlanDistance(hidden, component) < FrontPlanReachMm * FrontPlanReachMm)
      return true;
  }
  return false;
}

// Does the component end at a side of the picture, while the user does not? Then it comes in from there.
bool ComesFromSide(const Component& component, const SceneUser& user, const Rect2D& picture) {
  const auto endsAtSide = [&](const Box3D<int>& box) { return box.minX == picture.minX || box.maxX == picture.maxX; };
  return endsAtSide(component.bounds) && !endsAtSide(user.box);
}

}  // namespace

GluingUser::GluingUser(const RoomProjection& room, const ComponentTable& components, const SceneUser& user)
    : hasComponents(true) {
  int64_t sumX = 0, sumZ = 0;
  for (int label : user.ccs) {
    const Component& component = components[label];
    box.Add(component.bounds);
    roomBox.Add(component.roomBounds);
    area += component.area;
    sumX += component.area * component.xCenter;
    sumZ += component.area * component.zCenter;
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
  const Component& component = components[label];
  const GluingChoice choice = ChooseUser(component, gluing);
  if (choice.userId == 0) return;
  SceneUser& user = users[choice.userId];
  if (MayBelongToHiddenUser(component, user, gluing)) return;
  if (choice.isOnlyContact && ComesFromSide(component, user, frame.activeArea)) return;
  users.AttachComponent(user, label, components);
}
