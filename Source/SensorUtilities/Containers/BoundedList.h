#pragma once

#include <array>
#include <cstddef>

// A list with room for Capacity elements and no more: what does not fit is dropped.
template <class T, std::size_t Capacity>
class BoundedList {
public:
  bool Add(const T& value) {
    if (m_nCount == Capacity) return false;
    m_elements[m_nCount++] = value;
    return true;
  }
  void Clear() { m_nCount = 0; }
  // Removes the elements for which the condition holds. The last one takes the place of each and is looked at next.
  template <class Condition>
  void RemoveIf(const Condition& condition) {
    for (std::size_t i = 0; i < m_nCount;) {
      if (condition(m_elements[i]))
        m_elements[i] = m_elements[--m_nCount];
      else
        ++i;
    }
  }

  int Count() const { return static_cast<int>(m_nCount); }
  bool Empty() const { return m_nCount == 0; }
  T& operator[](std::size_t i) { return m_elements[i]; }
  const T& operator[](std::size_t i) const { return m_elements[i]; }
  T* begin() { return m_elements.data(); }
  T* end() { return m_elements.data() + m_nCount; }
  const T* begin() const { return m_elements.data(); }
  const T* end() const { return m_elements.data() + m_nCount; }

private:
  std::array<T, Capacity> m_elements{};
  std::size_t m_nCount = 0;
};
