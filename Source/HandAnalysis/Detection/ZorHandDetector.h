#pragma once

#include <XnCppWrapper.h>

#include <array>
#include <cstdint>
#include <string>

#include "HandAnalysis/Detection/ForearmFilter.h"
#include "HandAnalysis/Detection/HandEdgeMaps.h"
#include "HandAnalysis/Detection/ZoPointBox.h"
#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/ConnectedComponentDetector.h"
#include "SensorUtilities/Maps/Rect2D.h"

// Which pixels make a region, and which regions may be hands.
struct HandDetectorSettings {
  uint32_t maxDistanceForCC = 50;  // the largest step in depth (mm) between neighbouring pixels of one region
  // Only what is nearer (mm) can be a hand. For the isolation filter it is also the step to where there is no depth.
  uint32_t maxSupportedDepth = 4200;
  int32_t useDepthIsolationFilter = 0;  // not 0: a hand must stand free to its left, to its right and above
};

// Finds what may be a hand in a depth frame: regions close to a left, a right and an upper depth edge. The module has
// one, and the regions of a frame are searched once for all who ask.
class ZorHandDetector {
public:
  static ZorHandDetector& Instance();

  // Takes effect once; later calls do nothing.
  void Init(const std::string& configPath);

  // The hand candidates inside the region: no heads; with a motion map (of the frame's size) only what moves, that is,
  // has pixels of at least the threshold; with forearmFilter only what sits on a forearm. A motion map of another size
  // leaves the candidates as they are. Each test is made once for a frame and region: later calls get its results,
  // whatever motion map they bring.
  void FindHandCandidates(const ZoDepthMapContainer& frame, const Rect2D& region, const Array2D<uint16_t>* motionMap,
                          uint16_t motionThreshold, bool forearmFilter, ZoPointBox& candidates);

  // The heads, or all regions, of a frame that was searched already, wherever that was. If not, it is searched inside
  // the region when that is allowed, and the answer is false when it is not.
  bool FindHeadCandidates(const ZoDepthMapContainer& frame, const Rect2D& region, bool allowDetection,
                          ZoPointBox& candidates);
  bool GetComponents(const ZoDepthMapContainer& frame, const Rect2D& region, bool allowDetection,
                     ZoPointBox& candidates);

private:
  using Labels = std::array<bool, ZoPointBox::MaxLabels>;

  // Which frame the components belong to.
  struct SearchedFrame {
    XnNodeHandle node = nullptr;
    uint32_t frameId = 0;
    int64_t timestamp = 0;
    int resolution = NoResolution;
    bool operator==(const SearchedFrame&) const = default;
  };
  // What a filter has removed. It runs once for each set of components.
  struct FilterResults {
    bool known = false;
    Labels removed = {};
  };

  static SearchedFrame Identify(const ZoDepthMapContainer& frame) {
    return {frame.node, frame.frameId, frame.timestamp, frame.Resolution()};
  }
  void ReadConfig(const std::string& configPath);
  void DetectComponents(const ZoDepthMapContainer& frame, const Rect2D& region);
  void FilterComponents(const ZoDepthMapContainer& frame);
  void FindHeads(const ZoDepthMapContainer& frame);
  template <class Test>
  static void Filter(ZoPointBox& candidates, FilterResults& results, const Test& test);

  bool m_bInitialized = false;
  HandDetectorSettings m_settings;

  HandEdgeMaps m_edges;
  Array2D<uint16_t> m_edgeDistanceMap;  // the depth of what may be part of a hand
  ConnectedComponentDetector m_labeller;
  ForearmFilter m_forearmFilter;

  SearchedFrame m_searchedFrame;
  Rect2D m_searchedRegion;
  xn::SceneMetaData m_labels;
  ZoPointBox m_components;
  bool m_bHeadsKnown = false;
  Labels m_isHead = {};
  FilterResults m_withoutMotion;
  FilterResults m_withoutForearm;
};
