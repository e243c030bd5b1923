#pragma once

#include <XnCppWrapper.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <type_traits>

#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/Rect2D.h"

// A map that somebody else owns, whether in an Array2D or in the framework's metadata. Copy it freely; it is valid as
// long as its owner does not fill or resize the map.
template <class T>
class MapView {
public:
  MapView() = default;
  MapView(T* data, int width, int height) : m_pData(data), m_nWidth(width), m_nHeight(height) {}
  template <class U>
  MapView(const MapView<U>& map) : MapView(map.Data(), map.Width(), map.Height()) {}
  template <class U>
  MapView(Array2D<U>& map) : MapView(map.Data(), map.Columns(), map.Rows()) {}
  template <class U>
  MapView(const Array2D<U>& map) : MapView(map.Data(), map.Columns(), map.Rows()) {}
  MapView(const xn::DepthMetaData& map)
      : MapView(map.Data(), static_cast<int>(map.XRes()), static_cast<int>(map.YRes())) {}
  MapView(const xn::SceneMetaData& map)
      : MapView(map.Data(), static_cast<int>(map.XRes()), static_cast<int>(map.YRes())) {}

  int Width() const { return m_nWidth; }
  int Height() const { return m_nHeight; }
  int Count() const { return m_nWidth * m_nHeight; }
  Rect2D Bounds() const { return Rect2D::Whole(m_nWidth, m_nHeight); }
  bool Contains(int x, int y) const { return 0 <= x && x < m_nWidth && 0 <= y && y < m_nHeight; }
  bool Empty() const { return m_pData == nullptr || Count() == 0; }

  T* Data() const { return m_pData; }
  T* Row(int y) const { return m_pData + static_cast<std::ptrdiff_t>(y) * m_nWidth; }
  T& operator()(int x, int y) const { return Row(y)[x]; }
  // 0 outside the map.
  std::remove_const_t<T> ValueOrZero(int x, int y) const { return Contains(x, y) ? (*this)(x, y) : T{}; }
  T& operator[](int i) const { return m_pData[i]; }

private:
  T* m_pData = nullptr;
  int m_nWidth = 0;
  int m_nHeight = 0;
};

// Depth, shift and label maps.
using ConstMap = MapView<const uint16_t>;

// The box around all values of a map that are not 0; (0, 0, 0, 0) when there are none.
inline Rect2D FindValidBox(ConstMap map) {
  const auto isValid = [](uint16_t value) { return value != 0; };
  Rect2D box;
  for (int y = 0; y < map.Height(); ++y) {
    const uint16_t* row = map.Row(y);
    const uint16_t* end = row + map.Width();
    const uint16_t* first = std::find_if(row, end, isValid);
    if (first == end) continue;
    const uint16_t* last = end - 1;
    while (!isValid(*last))
      --last;
    box.Add(static_cast<int>(first - row), y);
    box.Add(static_cast<int>(last - row), y);
  }
  return box.IsEmpty() ? Rect2D{0, 0, 0, 0} : box;
}
