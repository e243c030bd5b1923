#pragma once

#include <XnTypes.h>

#include <cstdint>

#include "Array2D.h"
#include "MapView.h"
#include "ScenePoint.h"

// Finds the floor as a plane in the background and keeps it from frame to frame.
class FloorDetector {
public:
  void Init(int resolution, bool useSSE);

  // One frame. The background (in shift units) was learnt anew in this frame when backgroundReset is set; three and
  // more scene points bound the part of the picture in which the floor is searched.
  void Update(ConstMap background, bool backgroundReset, const ScenePoints& points);

  bool IsValid() const { return m_valid; }
  const XnPoint3D& Point() const { return m_point; }     // on the floor, mm
  const XnVector3D& Normal() const { return m_normal; }  // up, of length 1
  ConstMap Mask() const { return m_mask; }               // not 0 on this frame's pixels of the floor

private:
  bool m_valid = false;
  XnPoint3D m_point{};
  XnVector3D m_normal{};
  Array2D<uint16_t> m_mask;
};
