/*
 * Decides pixel by pixel which of several close hands the foreground belongs to, and which hands
 * cannot be separated. GroupOverlappingHands finds the hands that compete for pixels; Update then
 * takes one group after another through labelling, division by forearm distance, correction by
 * whole components and a search for contacts. Labels and components are work data that the next
 * group overwrites, so these steps must run in this order and finish for one group before the next
 * begins. What remains for later queries is the owner map and the region in which it is valid.
 */
#include "HandAnalysis/Tracking/ZorHandPartition.h"

#include <algorithm>

#include "SensorUtilities/Geometry/Segment3D.h"
#include "SensorUtilities/Geometry/Vector3.h"

namespace {

using Groups = BoundedList<HandGroup, MaxHands>;

// Joins all groups that are connected through overlapping boxes. Larger boxes may then overlap others.
Groups JoinOverlapping(const Groups& groups) {
  // Holds the lowest index of each connected set. With 0 and 1 apart and 2 overlapping both, it
  // goes from {0, 1, 2} to {0, 1, 0} and then to {0, 0, 0}, because the second match renames 1
  // wherever it occurs.
  std::array<int, MaxHands> first;  // of the groups that a group is connected with
  for (int i = 0; i < groups.Count(); ++i) {
    first[i] = i;
    for (int j = 0; j < i; ++j) {
      if (groups[i].pixelBox.ClippedTo(groups[j].pixelBox).IsEmpty()) continue;
      // The braces make minmax return copies. References into the array would change while replace
      // writes to it.
      const auto [kept, replaced] = std::minmax({first[i], first[j]});
      std::replace(first.begin(), first.begin() + i + 1, replaced, kept);
    }
  }
  Groups joined;
  std::array<int, MaxHands> place;
  for (int i = 0; i < groups.Count(); ++i) {
    if (first[i] == i) {
      place[i] = joined.Count();
      joined.Add(groups[i]);
      continue;
    }
    // The lowest index of a set comes first in this loop, so its place is known by now.
    HandGroup& group = joined[place[first[i]]];
    group.pixelBox.Add(groups[i].pixelBox);
    for (const HandTrackerSummary& hand : groups[i].members)
      group.members.Add(hand);
  }
  return joined;
}

// The id has to be one of the group's; for another one the result is the member count, which is no
// valid index.
int IndexOf(const HandGroup& group, int32_t handId) {
  const auto hasId = [&](const HandTrackerSummary& hand) { return static_cast<int32_t>(hand.id) == handId; };
  return static_cast<int>(std::find_if(group.members.begin(), group.members.end(), hasId) - group.members.begin());
}

// What a number of pixels cover at a depth (mm).
float AreaMm2(const ZoDepthMapContainer& frame, int pixels, float depth) {
  const float pixelMm = frame.converter->PixelSizeFactor() * depth;
  return static_cast<float>(pixels) * (pixelMm * pixelMm);
}

}  // namespace

HandGroups GroupOverlappingHands(std::span<const HandTrackerSummary> hands) {
  Groups groups;
  for (const HandTrackerSummary& hand : hands) {
    HandGroup alone;
    alone.pixelBox = hand.pixelBox;
    alone.members.Add(hand);
    groups.Add(alone);
  }
  // A joined box can reach a hand that neither of its parts touched, so passes go on until one
  // joins nothing. Three boxes that become two and then one take three passes; without hands the
  // loop does not start.
  for (int before = 0; before != groups.Count();) {
    before = groups.Count();
    groups = JoinOverlapping(groups);
  }
  HandGroups several;
  for (const HandGroup& group : groups)
    if (group.members.Count() > 1) several.Add(group);
  return several;
}

void ZorHandPartition::Update(const ZoDepthMapContainer& frame, const HandGroups& groups,
                              const Array2D<uint16_t>& foreground, HandPairs& touching) {
  touching.clear();
  m_region = Rect2D();
  for (const HandGroup& group : groups)
    m_region.Add(group.pixelBox);
  if (m_region.IsEmpty()) return;

  m_owners.Resize(frame.Height(), frame.Width());
  // With two groups the region also covers pixels between them, which have to read as undecided. A
  // single group writes the whole region itself, so nothing old can remain.
  if (groups.Count() > 1) m_owners.Fill(m_region, -1);
  for (const HandGroup& group : groups)
    ExtractGroup(frame, group, foreground, touching);
}

void ZorHandPartition::ExtractGroup(const ZoDepthMapContainer& frame, const HandGroup& group,
                                    const Array2D<uint16_t>& foreground, HandPairs& touching) {
  FindComponents(frame, group.pixelBox, foreground);
  AssignPixels(frame, group);
  AssignWholeComponents(frame, group);
  FindTouchingHands(group, touching);
}

void ZorHandPartition::FindComponents(const ZoDepthMapContainer& frame, const Rect2D& box,
                                      const Array2D<uint16_t>& foreground) {
  constexpr int DepthStepMm = 50;
  constexpr float LargeAreaMm2 = 1000.0f;
  m_foregroundDepth.Resize(frame.Height(), frame.Width());
  // Pixels without foreground get depth 0 and so end up with label 0, the background.
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x)
      m_foregroundDepth(x, y) = foreground(x, y) != 0 ? frame.depth(x, y) : uint16_t{0};
  m_componentDetector.Run(m_foregroundDepth.Data(), frame.Width(), frame.Height(), box, m_labels, DepthStepMm);

  m_components.assign(m_componentDetector.LabelCount(), Component());
  const ConstMap labels = m_labels;
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x) {
      Component& component = m_components[labels(x, y)];
      ++component.pixels;
      component.depthSum += frame.depth(x, y);
    }
  for (std::size_t i = 1; i < m_components.size(); ++i) {
    Component& component = m_components[i];
    const float depth = static_cast<float>(component.depthSum) / static_cast<float>(component.pixels);
    // At 32 mm per pixel, one pixel covers 1024 mm2 and is already large.
    component.isLarge = AreaMm2(frame, component.pixels, depth) > LargeAreaMm2;
  }
}

// A pixel belongs to the hand whose forearm is nearest.
void ZorHandPartition::AssignPixels(const ZoDepthMapContainer& frame, const HandGroup& group) {
  constexpr float ForearmMm = 500.0f;
  constexpr float MaxDistanceMm = 150.0f;
  const int count = group.members.Count();
  std::array<Segment3D, MaxHands> forearms;
  for (int i = 0; i < count; ++i) {
    const HandTrackerSummary& hand = group.members[i];
    // Runs from the hand back along the arm, and is 500 mm long provided that the direction has
    // length 1.
    forearms[i] = {hand.position, hand.position - hand.direction * ForearmMm};
  }

  const ConstMap labels = m_labels;
  const Rect2D& box = group.pixelBox;
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x) {
      m_owners(x, y) = 0;
      if (labels(x, y) == 0) continue;
      const XnPoint3D point = frame.converter->PixelToWorld(x, y, frame.depth(x, y));
      int nearest = 0;
      float distance = forearms[0].DistanceSquaredToPoint(point);
      for (int i = 1; i < count; ++i) {
        const float other = forearms[i].DistanceSquaredToPoint(point);
        // At equal distance the earlier member keeps the pixel.
        if (other >= distance) continue;
        nearest = i;
        distance = other;
      }
      if (distance > MaxDistanceMm * MaxDistanceMm) continue;
      m_owners(x, y) = static_cast<int32_t>(group.members[nearest].id);
      Component& component = m_components[labels(x, y)];
      ++component.own[nearest];
      ++component.divided;
    }
}

// When every hand has a component of its own, each gets all of its one: depth tells the hands apart better than
// distance.
void ZorHandPartition::AssignWholeComponents(const ZoDepthMapContainer& frame, const HandGroup& group) {
  constexpr float MinAreaMm2 = 10000.0f;
  bool changesPixels = false;
  for (int i = 0; i < group.members.Count(); ++i) {
    Component* best = nullptr;
    for (Component& component : m_components)
      if (component.owner == 0 && component.own[i] > (best != nullptr ? best->own[i] : 0)) best = &component;
    // Members choose in turn among the components that are still free. One hand without a large
    // enough one ends this, and the division by distance stays for the whole group. At 32 mm per
    // pixel, 10 own pixels (10240 mm2) are enough and 9 are not.
    if (best == nullptr || AreaMm2(frame, best->own[i], group.members[i].position.Z) <= MinAreaMm2) return;
    best->owner = group.members[i].id;
    // True when pixels of this component went to another hand. If no chosen component has such
    // pixels, the owners are left alone, and pixels more than 150 mm from the forearms remain
    // nobody's.
    changesPixels |= best->divided > best->own[i];
  }
  if (!changesPixels) return;

  const ConstMap labels = m_labels;
  const Rect2D& box = group.pixelBox;
  // Also gives a hand the pixels of its component that were too far from its forearm. Components
  // that nobody chose keep their division.
  for (int y = box.minY; y <= box.maxY; ++y)
    for (int x = box.minX; x <= box.maxX; ++x)
      if (const uint32_t owner = m_components[labels(x, y)].owner; owner != 0)
        m_owners(x, y) = static_cast<int32_t>(owner);
}

// Hands touch where their pixels are neighbours without a step in depth.
void ZorHandPartition::FindTouchingHands(const HandGroup& group, HandPairs& touching) const {
  HandContacts contacts{};
  const ConstMap labels = m_labels;
  const Rect2D& box = group.pixelBox;
  // Starts one pixel inside, so that the left and upper neighbours are in the box too, where
  // owners are members of this group, as IndexOf requires.
  for (int y = box.minY + 1; y <= box.maxY; ++y)
    for (int x = box.minX + 1; x <= box.maxX; ++x) {
      if (m_owners(x, y) <= 0 || !m_components[labels(x, y)].isLarge) continue;
      AddContact(group, labels, {x, y}, {x - 1, y}, contacts);
      AddContact(group, labels, {x, y}, {x, y - 1}, contacts);
    }
  for (int i = 0; i < group.members.Count(); ++i)
    for (int j = i + 1; j < group.members.Count(); ++j)
      if (contacts[i][j] || contacts[j][i]) touching.emplace_back(group.members[i].id, group.members[j].id);
}

void ZorHandPartition::AddContact(const HandGroup& group, const ConstMap& labels, Pixel pixel, Pixel neighbour,
                                  HandContacts& contacts) const {
  const int32_t hand = m_owners(pixel.x, pixel.y);
  const int32_t other = m_owners(neighbour.x, neighbour.y);
  // Neighbours with different labels have a step in depth between them, so one hand is in front of
  // the other.
  if (other <= 0 || other == hand || labels(pixel.x, pixel.y) != labels(neighbour.x, neighbour.y)) return;
  contacts[IndexOf(group, hand)][IndexOf(group, other)] = true;
}
