#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

// Labels that turn out to mean the same region: union-find, by Rem's algorithm. The smallest label of a region stands
// for it; 0 is the background.
class EquivalenceTable {
public:
  // Starts with the background alone, and with room for this many labels.
  void Reset(std::size_t maxLabels) {
    if (m_entries.size() <= maxLabels) m_entries.resize(maxLabels + 1);
    m_entries[0] = 0;
    m_nCount = 1;
  }
  int LastLabel() const { return m_nCount - 1; }
  void AddLabelsUpTo(int label) {
    for (; m_nCount <= label; ++m_nCount)
      m_entries[m_nCount] = m_nCount;
  }

  // Follows both labels to their roots, always the one with the larger parent, and on the way moves what it passes
  // below the smaller parent of the other.
  void Unite(int a, int b) {
    int32_t* const parents = m_entries.data();
    while (parents[a] != parents[b]) {
      if (parents[a] < parents[b]) std::swap(a, b);
      const int parent = std::exchange(parents[a], parents[b]);
      if (parent == a) return;
      a = parent;
    }
  }

  // Numbers the regions in the order of their smallest labels, from the background's 0 to at most maxNumber; further
  // ones become background. Returns how many numbers there are.
  int Resolve(int maxNumber) {
    int count = 0;
    for (int label = 0; label < m_nCount; ++label) {
      const int parent = m_entries[label];
      m_entries[label] = count;  // stays if the label is its own parent
      m_entries[label] = m_entries[parent];
      count += parent == label;
    }
    if (count <= maxNumber + 1) return count;
    std::replace_if(
        m_entries.begin(), m_entries.begin() + m_nCount, [=](int number) { return number > maxNumber; }, 0);
    return maxNumber + 1;
  }
  // A label's parent, which is never larger than the label; after Resolve the number of its region.
  int operator[](int label) const { return m_entries[label]; }

private:
  std::vector<int32_t> m_entries;
  int m_nCount = 0;
};
