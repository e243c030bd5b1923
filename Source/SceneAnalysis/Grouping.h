#pragma once

#include <algorithm>
#include <span>

// Union-find: puts elements that are related, also through others, into one group. areRelated(i, j) tells it of two of
// them. Groups are numbered in the order of their first elements. Fills in each element's group and returns how many
// there are.
template <class AreRelated>
int FindGroups(std::span<int> groups, AreRelated areRelated) {
  // Until the end an element names an earlier one of its group, or itself.
  const int size = static_cast<int>(groups.size());
  for (int i = 0; i < size; ++i)
    groups[i] = i;
  const auto rootOf = [&](int i) {
    while (groups[i] < i)
      i = groups[i];
    return i;
  };
  for (int i = 0; i < size; ++i)
    for (int j = i + 1; j < size; ++j) {
      if (!areRelated(i, j)) continue;
      const auto [first, second] = std::minmax({rootOf(i), rootOf(j)});
      groups[second] = first;
    }
  int count = 0;
  for (int i = 0; i < size; ++i)
    groups[i] = groups[i] < i ? groups[groups[i]] : count++;
  return count;
}
