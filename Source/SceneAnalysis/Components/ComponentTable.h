#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <vector>

#include "SensorUtilities/Geometry/Box3D.h"

inline constexpr int MaxUsers = 10;  // ids 1 to 10; 0 is nobody

template <class T>
using PerUser = std::array<T, MaxUsers + 1>;  // by user id

// A connected region of the depth map, with what the steps of user segmentation know about it in this frame. A measure
// that is 0, and a box that is empty, has not been taken yet: ComponentMeasures.h takes it when it is needed.
struct Component {
  int pixelCount = 0;
  int64_t area = 0;                           // mm2
  int64_t fgArea = 0;                         // of the pixels in front of the background
  int64_t trackedArea = 0;                    // of the pixels that were there in the frame before
  Box3D<int> bounds;                          // columns, rows, depth (mm)
  Box3D<int> roomBounds;                      // mm
  int xCenter = 0, yCenter = 0, zCenter = 0;  // mean column, row and depth (mm)
  int planX = 0, planZ = 0;                   // the center seen from above: world x and depth (mm)
  int roomX = 0, roomY = 0, roomZ = 0;        // the center in the room (mm)

  int userId = 0;
  PerUser<int64_t> userMetric1{};  // area that did not change and was this user's in the frame before (mm2)
  PerUser<int> userMetric2{};      // each step that needs it fills it anew: how the component touches this user
  int firstContactRow = std::numeric_limits<int>::max();  // where it touches the component that a step looks at
  int lastContactRow = std::numeric_limits<int>::min();

  bool isPositive = false;        // measured whole by the labelling steps
  bool noDepth = false;           // a hole in the depth map
  bool isFg = false;              // mostly in front of the background
  bool isTrakced = false;         // mostly there in the frame before
  bool isForGluing = false;       // may be a loose part of a user
  int glueTarget = 0;             // the only user whose part it may be; 0 when there are several
  bool m_feedbackToBg = false;    // to be learnt as background
  bool m_blockDetection = false;  // makes no new user in this frame
  bool m_forceDetection = false;  // was cut off a user, so probably is another
};

// The components of a frame, by their label: 1 to Count().
class ComponentTable {
public:
  static constexpr int Capacity = 2000;

  ComponentTable() : m_components(Capacity) {}

  // For a frame with this many components; more than the table holds are no components.
  void Reset(int count) {
    m_nCount = std::min(count, Capacity - 1);
    std::fill_n(m_components.begin(), m_nCount + 1, Component());
  }

  // One more component, as long as there is room.
  void Append(const Component& component) {
    if (m_nCount + 1 < Capacity) m_components[++m_nCount] = component;
  }

  int Count() const { return m_nCount; }
  bool Contains(int label) const { return 1 <= label && label <= m_nCount; }
  Component& operator[](int label) { return m_components[label]; }
  const Component& operator[](int label) const { return m_components[label]; }

  // The user whose pixel this is, 0 for nobody and for labels that are no components.
  int UserOf(int label) const { return label < Capacity ? m_components[label].userId : 0; }

private:
  std::vector<Component> m_components;
  int m_nCount = 0;
};
