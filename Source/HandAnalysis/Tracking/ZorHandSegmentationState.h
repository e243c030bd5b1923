#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "HandAnalysis/SearchRegion.h"
#include "HandAnalysis/Tracking/ZorHandBackgroundModel.h"
#include "HandAnalysis/Tracking/ZorHandPartition.h"
#include "HandAnalysis/ZoDepthMapContainer.h"
#include "HandAnalysis/ZoLinearMotionPredictor.h"
#include "SensorUtilities/Geometry/Box3D.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/ConnectedComponentDetector.h"
#include "SensorUtilities/Maps/Rect2D.h"

// How surely each pixel belongs to one hand: it is foreground, not part of another hand, and stands out in front of
// what is 150 mm around it. A tracker builds this for the part of the frame where it looks.
class ZorHandSegmentationState {
public:
  static constexpr int BoxFilterSize = 5;
  // The value of a pixel that is certain and has only such pixels around it.
  static constexpr int MaxCombined = 1000 * 1000 * BoxFilterSize * BoxFilterSize;

  // Makes the last frame's map the previous one.
  void BeginFrame();
  // What was built so far shows another hand.
  void Forget() { m_current.time = m_previous.time = NoTime; }

  // The steps that build a frame's map inside a box, in their order.

  // Starts with the foreground's probability (0 to 1000) and how much each pixel stands out.
  void Combine(const ZoDepthMapContainer& frame, const ZorHandBackgroundModel& background,
               const Array2D<uint16_t>& foreground, const Rect2D& box);
  // Clears the pixels of other hands.
  void KeepHand(const ZorHandPartition& partition, uint32_t handId, const Rect2D& box);
  // Clears the objects (mm) within these depths. One that meets the hand's own bounds is the hand, seen before anybody
  // followed it.
  void ExcludeBoxes(const ZoDepthMapContainer& frame, const Rect2D& box, const DepthRange& depths,
                    const Box3D<float>& handBounds, std::span<const Box3D<float>> objects);
  // Sums up the pixels around each one.
  void Smooth(const Rect2D& box);
  // Drops strong regions that are smaller than a hand at this depth, and all that is weak.
  void FilterOutSmallRegions(const ZoDepthMapContainer& frame, const Rect2D& box, float handDepth);

  // What the pixels at these depths add up to, in mm2 at the hand's depth.
  float ProbableArea(const ZoDepthMapContainer& frame, const Rect2D& box, const DepthRange& depths,
                     float handDepth) const;

  // The map of the current or the previous frame, 0 to MaxCombined, and 0 outside the box. None when it was not built.
  const Array2D<int32_t>* MapOf(const ZoDepthMapContainer& frame) const;

private:
  // The map of one frame.
  struct CombinedMap {
    Array2D<int32_t> values;
    Rect2D box;
    int64_t time = NoTime;  // of its frame
  };
  CombinedMap m_current;
  CombinedMap m_previous;

  // Work maps of Smooth and FilterOutSmallRegions.
  Array2D<int32_t> m_rowSums;
  Array2D<uint16_t> m_strongDepth;
  xn::SceneMetaData m_regions;
  ConnectedComponentDetector m_regionDetector;
  std::vector<int> m_regionPixels;  // by label
};
