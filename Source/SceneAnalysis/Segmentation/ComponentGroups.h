#pragma once

#include <array>
#include <cstdint>

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Users/SceneUser.h"

// A user's components, joined to groups by the union-find method. A component is named by its position in the user's
// list. Its parent is an earlier component of the same group, or itself when it is the first, the group's root.
class ComponentGroups {
public:
  ComponentGroups(const SceneUser& user, const ComponentTable& components);

  int PositionOf(int label) const { return m_position[label]; }
  void Join(int a, int b);
  bool AreJoined(int a, int b) const { return m_parent[a] == m_parent[b]; }

  // After Number, groups are numbered in the order of their first components, and joining has ended.
  void Number();
  int Count() const { return m_nGroupCount; }
  int GroupOf(int position) const { return m_parent[position]; }

  // What the components of a group cover together.
  struct Extent {
    int64_t area = 0;  // mm2
    Box3D<int> box;    // columns, rows, depth (mm)
  };
  const Extent& operator[](int group) const { return m_extents[group]; }
  int Largest() const;  // the first of equals

private:
  int RootOf(int position) const;

  const SceneUser& m_user;
  const ComponentTable& m_components;
  std::array<uint16_t, ComponentTable::Capacity> m_position{};  // by label
  std::array<uint16_t, SceneUser::MaxComponents> m_parent;      // by position; after Number the group
  std::array<Extent, SceneUser::MaxComponents> m_extents;
  int m_nGroupCount = 0;
};
