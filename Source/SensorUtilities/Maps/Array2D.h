/*
 * Stores a map in one contiguous, aligned vector and reaches it by row, by (x, y) or by flat
 * index. The current rows and columns, not the vector's length, decide which part is in use, so
 * one object can serve maps of changing size. Growing can move the storage, so pointers and views
 * taken earlier must be fetched again after a Resize or Assign that needs more room.
 */
#pragma once

#include <algorithm>
#include <cstddef>
#include <new>
#include <vector>

#include "SensorUtilities/Maps/Rect2D.h"

// Memory that starts on a vector register's boundary.
template <class T>
struct AlignedAllocator {
  using value_type = T;
  static constexpr std::align_val_t Alignment{64};

  AlignedAllocator() = default;
  // Containers rebind their allocator to other types; there is no state to carry over.
  template <class U>
  AlignedAllocator(const AlignedAllocator<U>&) {}

  T* allocate(std::size_t count) { return static_cast<T*>(::operator new(count * sizeof(T), Alignment)); }
  // Has to name the same alignment as allocate, because aligned memory needs the matching form of
  // delete.
  void deallocate(T* data, std::size_t) { ::operator delete(data, Alignment); }
  bool operator==(const AlignedAllocator&) const = default;
};

template <class T>
using AlignedVector = std::vector<T, AlignedAllocator<T>>;

// A map of rows x columns values, row by row. Its storage grows and is never given back.
template <class T>
class Array2D {
public:
  using value_type = T;
  using iterator = T*;
  using const_iterator = const T*;

  Array2D() = default;
  Array2D(int rows, int columns, T value = T()) { Assign(rows, columns, value); }

  // Values are unspecified afterwards, unless the size stays as it was.
  void Resize(int rows, int columns) {
    m_nRows = rows;
    m_nColumns = columns;
    const std::size_t count = static_cast<std::size_t>(rows) * columns;
    // Going from 480 x 640 to 240 x 320 keeps all 307200 elements; the old values then lie in rows
    // of another length.
    if (m_storage.size() < count) m_storage.resize(count);
  }
  void Assign(int rows, int columns, T value) {
    Resize(rows, columns);
    Fill(value);
  }
  void Fill(T value) { std::fill(begin(), end(), value); }
  // The region's maxima are inclusive and nothing is clipped here, so the region must lie inside
  // the map.
  void Fill(const Rect2D& region, T value) {
    for (int y = region.minY; y <= region.maxY; ++y)
      std::fill_n(Row(y) + region.minX, region.Width(), value);
  }

  int Rows() const { return m_nRows; }
  int Columns() const { return m_nColumns; }
  int Count() const { return m_nRows * m_nColumns; }
  bool Empty() const { return Count() == 0; }

  T* Data() { return m_storage.data(); }
  const T* Data() const { return m_storage.data(); }
  T* Row(int y) { return Data() + static_cast<std::ptrdiff_t>(y) * m_nColumns; }
  const T* Row(int y) const { return Data() + static_cast<std::ptrdiff_t>(y) * m_nColumns; }
  T& operator()(int x, int y) { return Row(y)[x]; }
  const T& operator()(int x, int y) const { return Row(y)[x]; }
  T& operator[](int i) { return Data()[i]; }
  const T& operator[](int i) const { return Data()[i]; }

  T* begin() { return Data(); }
  // Ends at the current size, as the storage may be longer.
  T* end() { return Data() + Count(); }
  const T* begin() const { return Data(); }
  const T* end() const { return Data() + Count(); }

private:
  AlignedVector<T> m_storage;
  int m_nRows = 0;
  int m_nColumns = 0;
};
