#pragma once

#include <XnCppWrapper.h>

#include <cstddef>
#include <cstdint>

#include "Array2D.h"
#include "Rect2D.h"

// A map that somebody else owns, whether in an Array2D or in the framework's metadata. Copy it freely; it is valid as
// long as its owner does not fill or resize the map.
template <class T>
class MapView {
public:
  MapView() = default;
  MapView(T* data, int width, int height) : m_data(data), m_width(width), m_height(height) {}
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

  int Width() const { return m_width; }
  int Height() const { return m_height; }
  int Count() const { return m_width * m_height; }
  Rect2D Bounds() const { return Rect2D::Whole(m_width, m_height); }
  bool Empty() const { return m_data == nullptr || Count() == 0; }

  T* Data() const { return m_data; }
  T* Row(int y) const { return m_data + static_cast<std::ptrdiff_t>(y) * m_width; }
  T& operator()(int x, int y) const { return Row(y)[x]; }
  T& operator[](int i) const { return m_data[i]; }

private:
  T* m_data = nullptr;
  int m_width = 0;
  int m_height = 0;
};

// Depth, shift and label maps.
using ConstMap = MapView<const uint16_t>;
