#include "SceneAnalysis/Segmentation/LabelPartition.h"

#include <algorithm>
#include <array>

#include "SceneAnalysis/Segmentation/ComponentGroups.h"
#include "SceneAnalysis/Segmentation/GroupLinking.h"
#include "SceneAnalysis/Segmentation/HandOver.h"
#include "SceneAnalysis/Users/BodySize.h"
#include "SceneAnalysis/Users/PartingUsers.h"

namespace {

constexpr int64_t LooseAreaMm2 = 5000;         // a larger component stays with a user whose foreground is uncertain
constexpr int64_t SolidForegroundMm2 = 50000;  // of a user who can spare what is no foreground
constexpr int MinNeckGapMm = 150;              // for a narrower gap the cut-off part must be wide at its top
constexpr int TopHeightMm = 50, MinTopWidthMm = 100;  // a hand's top is narrower

// A user's components of this frame.
struct VisibleArea {
  int64_t whole = 0;       // mm2
  int64_t foreground = 0;  // mm2, in front of the background
};

PerUser<VisibleArea> SumAreas(const ComponentTable& components, const SceneUsers& users) {
  PerUser<VisibleArea> areas;
  for (const SceneUser& user : users)
    for (int label : user.ccs) {
      areas[user.id].whole += components[label].area;
      areas[user.id].foreground += components[label].fgArea;
    }
  return areas;
}

// When two users touch, one may have the components of both: each counts as much as the larger one.
void ShareAreas(const TouchingPairs& pairs, PerUser<VisibleArea>& areas) {
  for (const TouchingPair& pair : pairs) {
    VisibleArea& first = areas[pair.firstId];
    VisibleArea& second = areas[pair.secondId];
    first.whole = second.whole = std::max(first.whole, second.whole);
    first.foreground = second.foreground = std::max(first.foreground, second.foreground);
  }
}

// Does the user's component look like background, and can he do without it?
bool IsBackground(const Component& component, const SceneUser& user, const VisibleArea& visible) {
  const bool isUncertain = user.inContact || user.contactUserId != 0 || 4 * visible.foreground < visible.whole;
  if (isUncertain && component.area > LooseAreaMm2) return false;
  if (10 * component.fgArea >= component.area) return false;
  if (component.fgArea >= std::min(int64_t{user.height} * user.height / 3, visible.whole) / 4) return false;
  return visible.foreground > 10 * component.fgArea ? visible.foreground > SolidForegroundMm2 : user.referenceLost;
}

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
  bool CutsOff(const Component& component) const {
    const Box3D<int>& bounds = component.bounds;
    const Box3D<int>& roomBounds = component.roomBounds;
    const int direction = m_nAt < m_nCenter ? 1 : -1;
    if (m_bByColumn)
      return (m_nCenter < bounds.minX || m_nCenter > bounds.maxX) && component.xCenter * direction < m_nAt * direction;
    return (m_nCenter < roomBounds.minZ || m_nCenter > roomBounds.maxZ) && direction == -1 && m_nAt < component.roomZ;
  }

private:
  bool m_bByColumn;
  int m_nAt;      // a column, or a depth in the room (mm)
  int m_nCenter;  // where the user should be, in the same unit
};

// The largest component beyond the cut; 0 when there is nothing.
int LargestCutOff(const Cut& cut, const SceneUser& user, const ComponentTable& components) {
  int largest = 0;
  int64_t area = 0;
  for (int label : user.ccs) {
    if (!cut.CutsOff(components[label]) || components[label].area <= area) continue;
    largest = label;
    area = components[label].area;
  }
  return largest;
}

// Is the component's top wide somewhere? A hand's is not.
bool IsWideAtTop(const SegmentationFrame& frame, const Component& component, int label) {
  const Box3D<int>& bounds = component.bounds;
  const double rowsPerMm = frame.room.Converter().PixelsPerMm(component.zCenter);
  const int lastRow = std::min(bounds.maxY, bounds.minY + static_cast<int>(rowsPerMm * TopHeightMm));
  int longest = 0;
  for (int y = bounds.minY; y <= lastRow; ++y) {
    const uint16_t* labels = frame.labels.Row(y);
    int length = 0;
    for (int x = bounds.minX; x <= bounds.maxX; ++x) {
      length = labels[x] == label ? length + 1 : 0;
      longest = std::max(longest, length);
    }
  }
  return RowsToMm(frame.room, longest, component.zCenter) >= MinTopWidthMm;
}

void HandOverCutOff(const Cut& cut, const SceneUser& user, ComponentTable& components, SceneUsers& users,
                    ContactMatrix& contacts) {
  for (int label : user.ccs) {
    Component& component = components[label];
    if (!cut.CutsOff(component) || HandOver(components, users, contacts, label)) continue;
    component.m_forceDetection = !cut.ByColumn();
    component.m_feedbackToBg = false;
  }
}

bool LooksLikeAPerson(const ComponentGroups::Extent& group, const RoomProjection& room) {
  const int height = room.Length(group.box.maxY - group.box.minY, group.box.maxZ);
  return height > MinPersonHeight && static_cast<float>(group.area) > MinBodyArea(height);
}

// The groups of a user's components that look like a person of their own, apart from the largest one.
class OtherPeople {
public:
  OtherPeople(const ComponentGroups& groups, const RoomProjection& room) : m_groups(groups) {
    const int largest = groups.Largest();
    for (int group = 0; group < groups.Count(); ++group) {
      m_arePeople[group] = group != largest && LooksLikeAPerson(groups[group], room);
      if (!m_arePeople[group]) ++m_nRest;
    }
  }

  // Is the component at this position of the user's list one of theirs?
  bool Include(int position) const { return m_arePeople[m_groups.GroupOf(position)]; }
  int RestCount() const { return m_nRest; }  // groups that are left for the user

private:
  const ComponentGroups& m_groups;
  std::array<bool, SceneUser::MaxComponents> m_arePeople{};  // by group
  int m_nRest = 0;
};

void HandOverPeople(const OtherPeople& people, const SceneUser& user, ComponentTable& components, SceneUsers& users,
                    ContactMatrix& contacts) {
  for (int i = 0; i < user.ccs.Count(); ++i) {
    const int label = user.ccs[i];
    if (!people.Include(i) || HandOver(components, users, contacts, label)) continue;
    components[label].m_forceDetection = false;
    components[label].m_feedbackToBg = false;
    if (SceneUser* parted = FindTakenOver(user, components[label], users))
      users.AttachComponent(*parted, label, components);
  }
}

// Hands over what hangs together neither with other people nor with the largest group, the user's body.
void HandOverLooseParts(const OtherPeople& people, const ComponentGroups& groups, const SceneUser& user,
                        ComponentTable& components, SceneUsers& users, ContactMatrix& contacts) {
  const int body = groups.Largest();
  for (int i = 0; i < user.ccs.Count(); ++i) {
    const int label = user.ccs[i];
    if (people.Include(i) || groups.GroupOf(i) == body || HandOver(components, users, contacts, label)) continue;
    components[label].m_forceDetection = false;
    components[label].m_feedbackToBg = true;
  }
}

}  // namespace

void ExcludeBgCC(ComponentTable& components, SceneUsers& users, const TouchingPairs& pairs) {
  PerUser<VisibleArea> areas = SumAreas(components, users);
  ShareAreas(pairs, areas);
  for (SceneUser& user : users)
    user.ccs.RemoveIf([&](int label) {
      Component& component = components[label];
      if (!IsBackground(component, user, areas[user.id])) return false;
      component.m_feedbackToBg = true;
      component.userId = 0;
      return true;
    });
}

void LabelPartition1(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                     ContactMatrix& contacts) {
  for (SceneUser& user : users) {
    const bool isSplit = user.splitColumn != -1 || user.splitFarDepth != -1;
    if (!user.alive || user.ccs.Empty() || !isSplit) continue;
    const Cut cut(user, frame.room);
    const int largest = LargestCutOff(cut, user, components);
    if (largest == 0) continue;
    const bool isNarrowGap = user.splitFarDepth - user.splitNearDepth < MinNeckGapMm;
    if (isNarrowGap && !IsWideAtTop(frame, components[largest], largest)) continue;
    HandOverCutOff(cut, user, components, users, contacts);
    RemoveLostComponents(components, user);
  }
}

void LabelPartition2(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users,
                     ContactMatrix& contacts) {
  for (SceneUser& user : users) {
    if (!user.alive || user.ccs.Count() < 2) continue;
    ComponentGroups groups(user, components);
    LinkGroupsAcrossDepthSteps(frame, components, user, groups);
    LinkOverlappingGroups(user, components, groups);
    ComponentGroups widerGroups = groups;

    groups.Number();
    const OtherPeople people(groups, frame.room);
    HandOverPeople(people, user, components, users, contacts);
    if (people.RestCount() > 1) {
      LinkGroupsAcrossNoDepth(frame, components, user, widerGroups);
      widerGroups.Number();
      HandOverLooseParts(people, widerGroups, user, components, users, contacts);
    }
    RemoveLostComponents(components, user);
  }
}
