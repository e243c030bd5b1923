/*
 * Keeps users and the frame's components in step. Ownership is stored twice: a user's ccs list
 * names his labels, and a component's userId names its owner. AttachComponent writes both. A list
 * may still name a component that has gone to somebody else, so MoveComponents and Kill check
 * userId before they change it.
 */
#include "SceneAnalysis/Users/SceneUsers.h"

#include <algorithm>

namespace {

// The component that covers most of a user is his, though it is mostly new, when it covers more than this.
constexpr int64_t MinBestOverlapMm2 = 10000;

// The user of whom the component covers most.
int MostCoveredUser(const Component& component) {
  // Id 0 is skipped because it is nobody's. With no overlap at all the result is 1, so the caller
  // must check the overlap itself.
  const PerUser<int64_t>& overlap = component.userMetric1;
  return static_cast<int>(std::max_element(overlap.begin() + 1, overlap.end()) - overlap.begin());
}

}  // namespace

SceneUsers::SceneUsers() {
  for (int id = 0; id <= MaxUsers; ++id)
    m_users[id].id = id;
  for (int id = MaxUsers; id >= 1; --id)
    m_freeUserIds.push_back(id);
}

int SceneUsers::TakeFreeUserId() {
  // The list must not be empty here; ask HasFreeUserId first.
  const int id = m_freeUserIds.back();
  m_freeUserIds.pop_back();
  return id;
}

bool SceneUsers::AttachComponent(SceneUser& user, int label, ComponentTable& components) {
  if (!user.ccs.Add(label)) return false;
  components[label].userId = user.id;
  return true;
}

void SceneUsers::AssignComponentsByOverlap(ComponentTable& components) {
  PerUser<int64_t> bestOverlap;
  bestOverlap.fill(MinBestOverlapMm2);
  PerUser<int> bestComponent{};
  for (int label = 1; label <= components.Count(); ++label) {
    const Component& component = components[label];
    const int id = MostCoveredUser(component);
    const int64_t overlap = component.userMetric1[id];
    if (overlap == 0 || !m_users[id].alive) continue;
    // More than a third is enough: of 90000 mm2, an overlap of 30001 attaches and 30000 does not.
    if (overlap * 3 > component.area) AttachComponent(m_users[id], label, components);
    if (overlap > bestOverlap[id]) {
      bestOverlap[id] = overlap;
      bestComponent[id] = label;
    }
  }
  for (SceneUser& user : *this)
    if (const int best = bestComponent[user.id]; best != 0 && components[best].userId == 0)
      AttachComponent(user, best, components);
}

void SceneUsers::MoveComponents(SceneUser& target, SceneUser& source, ComponentTable& components) {
  for (int label : source.ccs)
    if (components[label].userId == source.id && !AttachComponent(target, label, components))
      components[label].userId = 0;
  source.ccs.Clear();
}

void SceneUsers::Kill(SceneUser& user, ComponentTable& components) {
  // Without this a second call would free the id twice, and two users could get it.
  if (!user.alive) return;
  user.alive = false;
  user.takenOverBy = 0;
  m_freeUserIds.push_back(user.id);
  for (int label : user.ccs)
    if (components[label].userId == user.id) components[label].userId = 0;
  user.ccs.Clear();
}
