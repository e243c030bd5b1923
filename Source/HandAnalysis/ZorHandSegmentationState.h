#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "Array2D.h"
#include "Box3D.h"
#include "ConnectedComponentDetector.h"
#include "Rect2D.h"
#include "SearchRegion.h"
#include "ZoDepthMapContainer.h"
#include "ZorHandBackgroundModel.h"
#include "ZorHandPartition.h"

// How surely each pixel belongs to a hand. The trackers of a manager share these maps: one after the other builds them
// for the part of the frame where it looks. A pixel is likely when it is foreground and stands out in front of what is
// 150 mm around it.
class ZorHandSegmentationState {
public:
  static constexpr int BoxFilterSize = 5;
  // A pixel that is certain, as all pixels around it.
  static constexpr int MaxCombined = 1000 * 1000 * BoxFilterSize * BoxFilterSize;

  void SetResolution(int resolution);

  // Forgets the hands of the frame that these maps were last used for.
  void BeginFrame();
  // Keeps the combined map for the next frame.
  void KeepAsPrevious();

  // The foreground map, for a step that knows it for several hands at once.
  Array2D<uint16_t>& Foreground() { return m_foreground; }

  // The steps that build the combined map inside a box, in their order. The foreground map comes first.
  void Combine(const ZoDepthMapContainer& frame, const ZorHandBackgroundModel& background, const Rect2D& box);
  void KeepHand(const ZorHandPartition& partition, uint32_t handId, const Rect2D& box);
  void ExcludeBoxes(const ZoDepthMapContainer& frame, const Rect2D& box, const DepthRange& depths,
                    std::span<const Box3D<float>> excluded);
  void Smooth(const Rect2D& box);
  // Drops strong regions that are smaller than a hand at this depth, and all that is weak.
  void FilterOutSmallRegions(const ZoDepthMapContainer& frame, const Rect2D& box, float handDepth);

  // What the pixels at these depths add up to, in mm2 at the hand's depth.
  float ProbableArea(const ZoDepthMapContainer& frame, const Rect2D& box, const DepthRange& depths,
                     float handDepth) const;

  // 0 to MaxCombined, 0 outside the boxes.
  const Array2D<int32_t>& Combined() const { return m_combined; }
  const Array2D<int32_t>& PreviousCombined() const { return m_previousCombined; }

private:
  Array2D<uint16_t> m_foreground;  // 0 to 1000
  Array2D<int32_t> m_combined;
  Array2D<int32_t> m_previousCombined;
  Rect2D m_combinedBounds;  // where the maps may differ from 0
  Rect2D m_previousBounds;

  Array2D<int32_t> m_rowSums;
  Array2D<uint16_t> m_strongDepth;
  xn::SceneMetaData m_regions;
  ConnectedComponentDetector m_regionDetector;
  std::vector<int> m_regionPixels;
};
