#include "SceneAnalysis/Segmentation/LabelPartition.h"

#include <algorithm>

#include "SceneAnalysis/Segmentation/ComponentGroups.h"
#include "SceneAnalysis/Segmentation/HandOver.h"
#include "SceneAnalysis/Users/BodySize.h"
#include "SceneAnalysis/Users/UserExtent.h"

namespace {

constexpr int NearInDepth = 1500;           // mm between parts of one body, exclusive
constexpr int64_t LooseArea = 5000;         // mm2; a larger component stays with a user whose foreground is uncertain
constexpr int64_t SolidForeground = 50000;  // mm2 of a user who can spare what is no foreground
constexpr int MinNeckGap = 150;             // mm; for a narrower gap the cut-off part must be wide at its top

// The cut that tracking proposes for a user: by column, or by depth.
class Cut {
public:
  Cut(const SceneUser& user, const RoomProjection& room) : m_bByColumn(user.splitColumn != -1) {
    const SceneUser::Point& predicted = user.predictedCenter;
    if (m_bByColumn) {
      m_nAt = user.splitColumn;
      m_nCenter = room.Column(predicted.x, predicted.z);
    } else {
      m_nAt = (user.splitFarDepth + user.splitNearDepth) / 2;
      m_nCenter = predicted.z;
    }
  }

  bool ByColumn() const { return m_bByColumn; }

  // Is the component beyond the cut, as seen from where the user should be?
  bool CutsOff(const Component& c) const {
    const int direction = m_nAt < m_nCenter ? 1 : -1;
    if (m_bByColumn)
      return (m_nCenter < c.bounds.minX || m_nCenter > c.bounds.maxX) && c.xCenter * direction < m_nAt * direction;
    return (m_nCenter < c.roomBounds.minZ || m_nCenter > c.roomBounds.maxZ) && direction == -1 && m_nAt < c.roomZ;
  }

private:
  bool m_bByColumn;
  int m_nAt;
  int m_nCenter;
};

// Are the top 50 mm of the component at least 100 mm wide somewhere? A hand's are not.
bool IsWideAtTop(const SegmentationFrame& frame, const Component& c, int label) {
  const WorldPointConverter& converter = frame.room.Converter();
  const int lastRow =
      std::min(c.bounds.maxY, c.bounds.minY + static_cast<int>(converter.PixelsPerMm(c.zCenter) * 50.0));
  int longest = 0;
  for (int y = c.bounds.minY; y <= lastRow; ++y) {
    const uint16_t* labels = frame.labels.Row(y);
    int length = 0;
    for (int x = c.bounds.minX; x <= c.bounds.maxX; ++x) {
      length = labels[x] == label ? length + 1 : 0;
      longest = std::max(longest, length);
    }
  }
  return RowsToMm(frame.room, longest, c.zCenter) >= 100;
}

// Joins the parts of one user that belong together across something that lies between them.
class GroupLinker {
public:
  GroupLinker(const SegmentationFrame& frame, ComponentTable& components, const SceneUser& user)
      : m_frame(frame), m_components(components), m_user(user) {
    for (int label = 0; label <= components.Count(); ++label)
      components[label].userMetric2.fill(0);
  }

  // Parts that touch with a small step in depth, or that lie behind the same nearer component.
  void LinkGroupsAcrossDepthSteps(ComponentGroups& groups) {
    ForEachBorderPixel([&](int pixel, int label) {
      const int depth = m_frame.depth[pixel];
      const auto limit = static_cast<uint16_t>(depth - OccluderGap);
      const auto linkBehind = [&](int neighbour) {
        const int other = m_frame.labels[neighbour];
        const int nearer = m_frame.depth[neighbour];
        if (nearer != 0 && nearer < limit) LinkAcross(groups, other, label, [](int, int) { return true; });
      };
      for (int neighbour : {pixel - 1, pixel - m_frame.width}) {
        const int other = m_frame.labels[neighbour];
        if (!IsOther(other, label)) continue;
        if (m_components[other].userId != m_user.id)
          linkBehind(neighbour);
        else if (std::abs(depth - m_frame.depth[neighbour]) < NearInDepth)
          groups.Join(groups.PositionOf(label), groups.PositionOf(other));
      }
      for (int neighbour : {pixel + 1, pixel + m_frame.width})
        if (IsOther(m_frame.labels[neighbour], label)) linkBehind(neighbour);
    });
  }

  // Parts that border the same patch without depth, within 100 mm of each other.
  void LinkGroupsAcrossNoDepth(ComponentGroups& groups) {
    const int z = m_user.Center().z;
    if (z == 0) return;
    const int reach = m_frame.room.Pixels(100, z);
    const auto areClose = [&](int a, int b) {
      const Box3D<int>& p = m_components[a].bounds;
      const Box3D<int>& c = m_components[b].bounds;
      return p.minX < c.maxX + reach && c.minX - reach < p.maxX && p.minY < c.maxY + reach && c.minY - reach < p.maxY;
    };
    ForEachBorderPixel([&](int pixel, int label) {
      for (int neighbour : {pixel - 1, pixel + 1, pixel - m_frame.width, pixel + m_frame.width})
        if (m_frame.depth[neighbour] == 0) LinkAcross(groups, m_frame.labels[neighbour], label, areClose);
    });
  }

private:
  static bool IsOther(int other, int label) { return other != label && other != 0 && other < ComponentTable::Capacity; }

  // The first part that meets a component is noted in it; later ones are joined to that part.
  template <class AreClose>
  void LinkAcross(ComponentGroups& groups, int across, int label, AreClose areClose) {
    if (across == 0 || across >= ComponentTable::Capacity) return;
    int& first = m_components[across].userMetric2[m_user.id];
    if (first == 0) {
      first = label;
      return;
    }
    if (first == label) return;
    const Box3D<int>& p = m_components[first].bounds;
    const Box3D<int>& c = m_components[label].bounds;
    if (c.minZ - NearInDepth < p.maxZ && p.minZ < c.maxZ + NearInDepth && areClose(first, label))
      groups.Join(groups.PositionOf(first), groups.PositionOf(label));
  }

  template <class Visit>
  void ForEachBorderPixel(Visit visit) {
    const Box3D<int> box = BoundsOf(m_user, m_components);
    for (int y = std::max(box.minY, 1); y <= std::min(box.maxY, m_frame.height - 2); ++y)
      for (int x = std::max(box.minX, 1); x <= std::min(box.maxX, m_frame.width - 2); ++x) {
        const int pixel = y * m_frame.width + x;
        const int label = m_frame.labels[pixel];
        if (m_frame.edges[pixel] && m_components.UserOf(label) == m_user.id) visit(pixel, label);
      }
  }

  const SegmentationFrame& m_frame;
  ComponentTable& m_components;
  const SceneUser& m_user;
};

void JoinOverlapping(const SceneUser& user, const ComponentTable& components, ComponentGroups& groups) {
  for (int i = 0; i < user.ccs.Count(); ++i)
    for (int j = i + 1; j < user.ccs.Count(); ++j) {
      if (groups.AreJoined(i, j)) continue;
      const Box3D<int>& a = components[user.ccs[i]].bounds;
      const Box3D<int>& b = components[user.ccs[j]].bounds;
      if (b.minZ <= a.maxZ && a.minZ <= b.maxZ && b.minX <= a.maxX && a.minX <= b.maxX) groups.Join(i, j);
    }
}

bool LooksLikeAPerson(const ComponentGroups::Extent& group, const RoomProjection& room) {
  const int height = room.Length(group.box.maxY - group.box.minY, group.box.maxZ);
  return height > MinPersonHeight && static_cast<float>(group.area) > MinBodyArea(height);
}

}  // namespace

void ExcludeBgCC(ComponentTable& components, SceneUsers& users, const TouchingPairs& pairs) {
  const auto isMostlyBackground = [](const Component& c) { return 10 * c.fgArea < c.area; };
  PerUser<int64_t> area{}, fgArea{};
  bool found = false;
  for (const SceneUser& user : users)
    for (int label : user.ccs) {
      area[user.id] += components[label].area;
      fgArea[user.id] += components[label].fgArea;
      found |= isMostlyBackground(components[label]);
    }
  if (!found) return;
  for (const TouchingPair& pair : pairs)
    for (PerUser<int64_t>* sum : {&area, &fgArea})
      (*sum)[pair.firstId] = (*sum)[pair.secondId] = std::max((*sum)[pair.firstId], (*sum)[pair.secondId]);

  for (SceneUser& user : users) {
    const int64_t userArea = area[user.id], userFgArea = fgArea[user.id];
    const bool isLoose = user.inContact || user.contactUserId != 0 || 4 * userFgArea < userArea;
    const auto isBackground = [&](const Component& c) {
      if (isLoose && c.area > LooseArea) return false;
      if (!isMostlyBackground(c)) return false;
      if (c.fgArea >= std::min(int64_t{user.height} * user.height / 3, userArea) / 4) return false;
      return userFgArea > 10 * c.fgArea ? userFgArea > SolidForeground : user.referenceLost;
    };
    for (int i = 0; i < user.ccs.Count();) {
      Component& c = components[user.ccs[i]];
      if (isBackground(c)) {
        c.m_feedbackToBg = true;
        c.userId = 0;
        user.ccs.RemoveAt(i);
      } else {
        ++i;
      }
    }
  }
}

void LabelPartition1(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                     ContactMatrix& contacts) {
  for (SceneUser& user : users) {
    if (!user.alive || user.ccs.Empty() || (user.splitColumn == -1 && user.splitFarDepth == -1)) continue;
    const Cut cut(user, frame.room);
    int largest = 0;
    int64_t area = 0;
    for (int label : user.ccs) {
      if (!cut.CutsOff(components[label])) continue;
      area += components[label].area;
      if (largest == 0 || components[label].area > components[largest].area) largest = label;
    }
    if (area == 0) continue;
    if (user.splitFarDepth - user.splitNearDepth < MinNeckGap && !IsWideAtTop(frame, components[largest], largest))
      continue;

    for (int label : user.ccs) {
      Component& c = components[label];
      if (!cut.CutsOff(c) || HandOver(components, users, contacts, label)) continue;
      c.m_forceDetection = !cut.ByColumn();
      c.m_feedbackToBg = false;
    }
    RemoveLostComponents(components, user);
  }
}

void LabelPartition2(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                     ContactMatrix& contacts) {
  for (SceneUser& user : users) {
    if (!user.alive || user.ccs.Count() < 2) continue;
    ComponentGroups groups(user, components);
    GroupLinker(frame, components, user).LinkGroupsAcrossDepthSteps(groups);
    JoinOverlapping(user, components, groups);
    ComponentGroups wider = groups;  // for the second look

    // Other people.
    groups.Number();
    const int mainGroup = groups.Largest();
    BoundedList<bool, SceneUser::MaxComponents> detached;  // by group
    for (int group = 0; group < groups.Count(); ++group)
      detached.Add(group != mainGroup && LooksLikeAPerson(groups[group], frame.room));
    const auto isDetached = [&](int position) { return detached[groups.GroupOf(position)]; };
    for (int i = 0; i < user.ccs.Count(); ++i) {
      if (!isDetached(i) || HandOver(components, users, contacts, user.ccs[i])) continue;
      components[user.ccs[i]].m_forceDetection = components[user.ccs[i]].m_feedbackToBg = false;
    }

    if (std::count(detached.begin(), detached.end(), false) > 1) {
      // What hangs together with nothing else of the user.
      GroupLinker(frame, components, user).LinkGroupsAcrossNoDepth(wider);
      wider.Number();
      const int body = wider.Largest();
      for (int i = 0; i < user.ccs.Count(); ++i) {
        if (isDetached(i) || wider.GroupOf(i) == body || HandOver(components, users, contacts, user.ccs[i])) continue;
        components[user.ccs[i]].m_forceDetection = false;
        components[user.ccs[i]].m_feedbackToBg = true;
      }
    }
    RemoveLostComponents(components, user);
  }
}
