#pragma once

#include <cstdint>

#include "HandAnalysis/Detection/HandEdgeMaps.h"
#include "HandAnalysis/Detection/ZoPointBox.h"
#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Maps/Array2D.h"

// Tells hands from other regions by the forearm: a long, narrow body below the wrist or behind it.
class ForearmFilter {
public:
  // Comes before the first candidate of a frame.
  void Begin(const ZoDepthMapContainer& frame);

  // Whether the candidate has a forearm; if not, it is removed, and the log says why. Only what has at least this
  // motion value belongs to a forearm, or everything when the motion map is empty. The edge maps are the frame's.
  bool HandsFilter4(const ZoDepthMapContainer& frame, HandEdgeMaps& edges, int maxDepth, const ConstMap& motion,
                    uint16_t motionThreshold, ZoPointBox& candidates, int label);

private:
  Array2D<uint16_t> m_jumpMap;  // the depth of what is narrow enough for a forearm, else 0
  Array2D<uint8_t> m_markMap;   // what the search for forearms took each pixel for
};
