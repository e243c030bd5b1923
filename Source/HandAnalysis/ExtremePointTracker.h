#pragma once

#include <XnCppWrapper.h>

#include <string>

#include "Box3D.h"
#include "ZoDepthMapContainer.h"

// Follows one roughly round object, in practice a head, by the outline that rays from its middle find.
class ExtremePointTracker {
public:
  // Outlines with a radius outside these bounds (mm) end the tracking.
  ExtremePointTracker(int minRadius, int maxRadius);
  void ReadConfig(const std::string& configPath, bool verbose);

  void Start(const ZoDepthMapContainer& frame, const XnPoint3D& position, float searchDistance);
  void Update(const ZoDepthMapContainer& frame);
  void Reset();

  bool IsActive() const { return m_bActive; }
  float SearchDistance() const { return m_fSearchDistance; }  // mm; after a fit, the radius of the outline
  const XnPoint3D& Position() const { return m_position; }
  const Box3D<float>& Bounds() const { return m_bounds; }

private:
  int m_nMinRadius;
  int m_nMaxRadius;
  bool m_bActive = false;
  float m_fSearchDistance = 0;
  XnPoint3D m_position = {0, 0, 0};
  Box3D<float> m_bounds;
};
