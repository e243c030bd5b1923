#pragma once

#include <cstdint>
#include <string>

#include "Array2D.h"
#include "Rect2D.h"
#include "ZoDepthMapContainer.h"
#include "ZoPointBox.h"

// Finds what may be a hand in a depth frame: regions close to a left, a right and an upper depth edge. The module has
// one, and the regions of a frame are searched once for all who ask.
class ZorHandDetector {
public:
  static ZorHandDetector& Instance();

  // Takes effect once; later calls do nothing.
  void Init(const std::string& configPath, bool verbose);

  // The hand candidates inside the region: no heads; with a motion map (of the frame's size) only what moves, that is,
  // has pixels of at least the threshold; with forearmFilter only what sits on a forearm. A motion map of another size
  // leaves the candidates as they are.
  void FindHandCandidates(const ZoDepthMapContainer& frame, const Rect2D& region, const Array2D<uint16_t>* motionMap,
                          uint16_t motionThreshold, bool forearmFilter, ZoPointBox& candidates);

  // The heads, or all regions, of a frame that was searched already. False when it was not.
  bool FindHeadCandidates(const ZoDepthMapContainer& frame, ZoPointBox& candidates);
  bool GetComponents(const ZoDepthMapContainer& frame, ZoPointBox& candidates);
};
