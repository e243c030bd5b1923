#pragma once

#include <array>

// The last N values, the newest first: history[0] is this frame's, history[k] the one k frames earlier.
template <class T, int N>
class CyclicHistory {
public:
  int Count() const { return m_nCount; }
  void Clear() { m_nCount = 0; }
  void Push(T value) {
    m_nNewest = (m_nNewest + 1) % N;
    if (m_nCount < N) ++m_nCount;
    m_values[m_nNewest] = value;
  }
  T& operator[](int framesBack) { return m_values[(m_nNewest - framesBack + N) % N]; }
  const T& operator[](int framesBack) const { return m_values[(m_nNewest - framesBack + N) % N]; }

private:
  std::array<T, N> m_values{};
  int m_nNewest = 0;
  int m_nCount = 0;
};
