#pragma once

#include <array>
#include <cstdint>

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Users/SceneUser.h"

// A user's components, joined to groups. Entries are positions in the user's list; an entry is the root of its group
// or names an earlier one.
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

  struct Extent {
    int64_t area = 0;  // mm2
    Box3D<int> box;
  };
  const Extent& operator[](int group) const { return m_extents[group]; }
  int Largest() const;  // the first of equals

private:
  int RootOf(int i) const;

  const SceneUser& m_user;
  const ComponentTable& m_components;
  std::array<uint16_t, ComponentTable::Capacity> m_position{};  // by label
  std::array<uint16_t, SceneUser::MaxComponents> m_parent;      // by position
  std::array<Extent, SceneUser::MaxComponents> m_extents;
  int m_nGroupCount = 0;
};
