#pragma once

#include <vector>

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Users/SceneUser.h"

// The records of all users by id, and the ids that are free.
class SceneUsers {
public:
  SceneUsers();

  SceneUser& operator[](int id) { return m_users[id]; }
  const SceneUser& operator[](int id) const { return m_users[id]; }

  // Ids 1 to 10 in order; the record of id 0 is nobody's.
  SceneUser* begin() { return m_users.data() + 1; }
  SceneUser* end() { return m_users.data() + m_users.size(); }
  const SceneUser* begin() const { return m_users.data() + 1; }
  const SceneUser* end() const { return m_users.data() + m_users.size(); }

  // The id that was given back last comes out first; a fresh analyzer starts with 1.
  bool HasFreeUserId() const { return !m_freeUserIds.empty(); }
  int TakeFreeUserId();

  // Gives the component to the user; false when the user's list is full, and nothing changes.
  bool AttachComponent(SceneUser& user, int label, ComponentTable& components);

  // Gives each component to the user who was there in the frame before, when it covers enough of him or he of it.
  void AssignComponentsByOverlap(ComponentTable& components);

  // Gives all components of one user to another; those that do not fit are nobody's.
  void MoveComponents(SceneUser& target, SceneUser& source, ComponentTable& components);

  // Lets a living user go: the id is free again and the components are nobody's. Of a dead one nothing is left to do.
  void Kill(SceneUser& user, ComponentTable& components);

private:
  PerUser<SceneUser> m_users;
  std::vector<int> m_freeUserIds;
};
