#include "SceneAnalysis/Users/SceneUsers.h"

SceneUsers::SceneUsers() {
  for (int id = 0; id <= MaxUsers; ++id)
    m_users[id].id = id;
  for (int id = MaxUsers; id >= 1; --id)
    m_freeUserIds.push_back(id);
}

int SceneUsers::TakeFreeUserId() {
  const int id = m_freeUserIds.back();
  m_freeUserIds.pop_back();
  return id;
}

bool SceneUsers::AttachComponent(SceneUser& user, int label, ComponentTable& components) {
  if (!user.ccs.Add(label)) return false;
  components[label].userId = user.id;
  return true;
}

void SceneUsers::MoveComponents(SceneUser& target, SceneUser& source, ComponentTable& components) {
  for (int label : source.ccs)
    if (components[label].userId == source.id && !AttachComponent(target, label, components))
      components[label].userId = 0;
  source.ccs.Clear();
}

void SceneUsers::Kill(SceneUser& user, ComponentTable& components) {
  if (!user.alive) return;
  user.alive = false;
  m_freeUserIds.push_back(user.id);
  for (int label : user.ccs)
    if (components[label].userId == user.id) components[label].userId = 0;
  user.ccs.Clear();
}
