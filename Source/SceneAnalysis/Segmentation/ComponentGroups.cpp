/*
 * Keeps a user's components in a forest in which a parent never stands after its child. Every
 * component starts as its own root, Join merges two trees under the earlier root, and Number then
 * turns the parents into group numbers and sums up the extents. Since Number overwrites the
 * parents, it must run once, after the last Join.
 */
#include "SceneAnalysis/Segmentation/ComponentGroups.h"

#include <algorithm>

ComponentGroups::ComponentGroups(const SceneUser& user, const ComponentTable& components)
    : m_user(user), m_components(components) {
  for (int i = 0; i < user.ccs.Count(); ++i) {
    m_parent[i] = static_cast<uint16_t>(i);
    m_position[user.ccs[i]] = static_cast<uint16_t>(i);
  }
}

int ComponentGroups::RootOf(int position) const {
  while (m_parent[position] < position)
    position = m_parent[position];
  return position;
}

void ComponentGroups::Join(int a, int b) {
  const auto root = static_cast<uint16_t>(std::min(RootOf(a), RootOf(b)));
  // Everything on both paths names the common root directly, which keeps later paths short.
  for (int position : {a, b}) {
    while (m_parent[position] < position) {
      const int next = m_parent[position];
      m_parent[position] = root;
      position = next;
    }
    m_parent[position] = root;
  }
}

void ComponentGroups::Number() {
  m_nGroupCount = 0;
  for (int i = 0; i < m_user.ccs.Count(); ++i) {
    if (m_parent[i] < i) {
      // The parent stands earlier and already holds its group number, even if it is no root:
      // parents 0, 1, 0, 2 become groups 0, 1, 0, 0.
      m_parent[i] = m_parent[m_parent[i]];
    } else {
      m_extents[m_nGroupCount] = {};
      m_parent[i] = static_cast<uint16_t>(m_nGroupCount++);
    }
    const Component& component = m_components[m_user.ccs[i]];
    m_extents[m_parent[i]].area += component.area;
    m_extents[m_parent[i]].box.Add(component.bounds);
  }
}

int ComponentGroups::Largest() const {
  const auto smaller = [](const Extent& a, const Extent& b) { return a.area < b.area; };
  return static_cast<int>(std::max_element(m_extents.begin(), m_extents.begin() + m_nGroupCount, smaller) -
                          m_extents.begin());
}
