/*
 * Joins a user's components into groups when they are likely parts of one body that the picture
 * shows in pieces. One function walks the edge pixels for direct neighbours and for parts behind
 * the same nearer component, one for parts around the same patch without depth, and the last
 * compares boxes only. The first two share userMetric2 as their notebook and clear it at the
 * start, so values left there by earlier steps are lost. The links add up in the same groups, and
 * must be made before these are numbered.
 */
#include "SceneAnalysis/Segmentation/GroupLinking.h"

#include <algorithm>
#include <cstdlib>

#include "SceneAnalysis/Users/UserExtent.h"

namespace {

constexpr int BodyDepthMm = 1500;  // between parts of one body, exclusive
constexpr int HoleReachMm = 100;   // between parts that border the same patch without depth

bool IsOther(int other, int label) {
  return other != label && other != 0 && other < ComponentTable::Capacity;
}

// Calls visit(pixel, label) for the pixels along the edges of the user's components.
template <class Visit>
void ForEachBorderPixel(const SegmentationFrame& frame, const ComponentTable& components, const SceneUser& user,
                        const Visit& visit) {
  const Box3D<int> box = BoundsOf(user, components);
  // The outermost rows and columns of the picture are left out, so that the pixels beside, above
  // and below can be read without a check.
  for (int y = std::max(box.minY, 1); y <= std::min(box.maxY, frame.height - 2); ++y)
    for (int x = std::max(box.minX, 1); x <= std::min(box.maxX, frame.width - 2); ++x) {
      const int pixel = y * frame.width + x;
      const int label = frame.labels[pixel];
      if (frame.edges[pixel] && components.UserOf(label) == user.id) visit(pixel, label);
    }
}

// Joins the user's components that meet the same other component. The first one that does is noted in that one's
// userMetric2; later ones are joined to it.
class LinkThroughOthers {
public:
  LinkThroughOthers(ComponentTable& components, const SceneUser& user, ComponentGroups& groups)
      : m_components(components), m_groups(groups), m_nUserId(user.id) {
    // Label 0 is no component, so 0 can stand for "nobody noted yet".
    for (int label = 0; label <= components.Count(); ++label)
      components[label].userMetric2.fill(0);
  }

  // The user's component "label" meets the component "other". Only what areClose(box, box) holds for is joined.
  template <class AreClose>
  void Meet(int other, int label, const AreClose& areClose) {
    if (other == 0 || other >= ComponentTable::Capacity) return;
    int& first = m_components[other].userMetric2[m_nUserId];
    if (first == 0) {
      first = label;
      return;
    }
    if (first == label) return;
    const Box3D<int>& firstBox = m_components[first].bounds;
    const Box3D<int>& box = m_components[label].bounds;
    // The gap in depth must be under 1500 mm: a box ending at 1200 mm goes with one starting at
    // 2699 mm, but not with one starting at 2700 mm.
    const bool areOneBodyDeep = box.minZ - BodyDepthMm < firstBox.maxZ && firstBox.minZ < box.maxZ + BodyDepthMm;
    if (areOneBodyDeep && areClose(firstBox, box))
      m_groups.Join(m_groups.PositionOf(first), m_groups.PositionOf(label));
  }

private:
  ComponentTable& m_components;
  ComponentGroups& m_groups;
  const int m_nUserId;
};

}  // namespace

void LinkGroupsAcrossDepthSteps(const SegmentationFrame& frame, ComponentTable& components, const SceneUser& user,
                                ComponentGroups& groups) {
  LinkThroughOthers links(components, user, groups);
  const auto isAnywhere = [](const Box3D<int>&, const Box3D<int>&) { return true; };
  ForEachBorderPixel(frame, components, user, [&](int pixel, int label) {
    const int depth = frame.depth[pixel];
    // Wraps for a pixel without depth: that is behind everything.
    const auto occluderEnd = static_cast<uint16_t>(depth - OccluderGap);
    const auto linkBehind = [&](int neighbour) {
      const int nearer = frame.depth[neighbour];
      // A neighbour without depth hides nothing here; such patches are left to
      // LinkGroupsAcrossNoDepth.
      if (nearer != 0 && nearer < occluderEnd) links.Meet(frame.labels[neighbour], label, isAnywhere);
    };
    // The user's own components are joined directly only towards the left and above, since a pair
    // of adjacent pixels needs to be looked at from one side only. An occluder may lie on any
    // side, so the loop below looks to the right and down as well.
    for (int neighbour : {pixel - 1, pixel - frame.width}) {
      const int other = frame.labels[neighbour];
      if (!IsOther(other, label)) continue;
      if (components[other].userId != user.id)
        linkBehind(neighbour);
      else if (std::abs(depth - frame.depth[neighbour]) < BodyDepthMm)
        groups.Join(groups.PositionOf(label), groups.PositionOf(other));
    }
    for (int neighbour : {pixel + 1, pixel + frame.width})
      if (IsOther(frame.labels[neighbour], label)) linkBehind(neighbour);
  });
}

void LinkGroupsAcrossNoDepth(const SegmentationFrame& frame, ComponentTable& components, const SceneUser& user,
                             ComponentGroups& groups) {
  LinkThroughOthers links(components, user, groups);
  const int userDepth = user.Center().z;
  // Without a depth for the user, the reach in mm cannot be turned into pixels.
  if (userDepth == 0) return;
  const int reach = frame.room.Pixels(HoleReachMm, userDepth);
  const auto areClose = [&](const Box3D<int>& a, const Box3D<int>& b) {
    // The boxes must come nearer than the reach in both columns and rows. With a reach of 5
    // pixels, a box ending at column 20 is close to one starting at 24, but not to one starting at
    // 25.
    return a.minX < b.maxX + reach && b.minX - reach < a.maxX && a.minY < b.maxY + reach && b.minY - reach < a.maxY;
  };
  ForEachBorderPixel(frame, components, user, [&](int pixel, int label) {
    for (int neighbour : frame.Neighbours(pixel))
      if (frame.depth[neighbour] == 0) links.Meet(frame.labels[neighbour], label, areClose);
  });
}

void LinkOverlappingGroups(const SceneUser& user, const ComponentTable& components, ComponentGroups& groups) {
  for (int i = 0; i < user.ccs.Count(); ++i)
    for (int j = i + 1; j < user.ccs.Count(); ++j) {
      // Only saves work: AreJoined compares parents, not roots, so it may answer false within one
      // group, and joining such a pair again does no harm.
      if (groups.AreJoined(i, j)) continue;
      const Box3D<int>& a = components[user.ccs[i]].bounds;
      const Box3D<int>& b = components[user.ccs[j]].bounds;
      // Rows are ignored on purpose of the test: parts one above the other are joined however far
      // apart they are, if their columns and depths overlap or just meet, as columns 10 to 20 and
      // 20 to 30 do.
      if (b.minZ <= a.maxZ && a.minZ <= b.maxZ && b.minX <= a.maxX && a.minX <= b.maxX) groups.Join(i, j);
    }
}
