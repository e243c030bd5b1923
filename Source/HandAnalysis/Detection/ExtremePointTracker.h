#pragma once

#include <XnCppWrapper.h>

#include <cstdint>
#include <optional>
#include <string>

#include "HandAnalysis/Detection/RayMarching.h"
#include "HandAnalysis/ZoDepthMapContainer.h"
#include "HandAnalysis/ZoLinearMotionPredictor.h"
#include "SensorUtilities/Geometry/Box3D.h"

// How an object's middle is found in a frame: by repeated steps towards it.
struct ExtremePointSettings {
  int32_t maxIterations = 5;          // steps at most; with 0 the position stays
  float convergenceDistance = 10.0f;  // mm; a step that is not longer is the last
};

// Follows one roughly round object, in practice a head, by the outline that rays from its middle find.
class ExtremePointTracker {
public:
  void ReadConfig(const std::string& configPath);

  // The position lies on the object, whose outline is looked for up to the search distance (mm) around it.
  void Start(const ZoDepthMapContainer& frame, const XnPoint3D& position, float searchDistance);
  void Update(const ZoDepthMapContainer& frame);
  void Reset();

  // Lets the first rays of every update, which go out from where the object was a frame ago, reach this many pixels
  // farther. Until the next start.
  void SetExtraRayLength(float pixels) { m_fExtraRayLength = pixels; }

  bool IsActive() const { return m_bActive; }
  uint32_t StartFrame() const { return m_nStartFrame; }
  float SearchDistance() const { return m_fSearchDistance; }  // mm; after a fit, the radius of the outline
  const XnPoint3D& Position() const { return m_position; }
  const Box3D<float>& Bounds() const { return m_bounds; }
  const ZoLinearMotionPredictor& Motion() const { return m_motion; }  // from the last two updates since the start

private:
  // Moves the position to the middle of the outline that rays from it find. Nothing when the object is not found.
  std::optional<RayMarching::Outline> Step(const ZoDepthMapContainer& frame, bool isFirst);

  ExtremePointSettings m_settings;
  bool m_bActive = false;
  uint32_t m_nStartFrame = 0;
  float m_fSearchDistance = 0;  // mm
  float m_fExtraRayLength = 0;  // pixels
  XnPoint3D m_position = {0, 0, 0};
  ZoLinearMotionPredictor m_motion;
  Box3D<float> m_bounds;
};
