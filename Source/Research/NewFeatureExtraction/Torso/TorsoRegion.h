#pragma once

#include <cstdint>
#include <vector>

#include "Research/NewFeatureExtraction/Model/TorsoDetection.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "SensorUtilities/Geometry/LineFit.h"

// The pixels from which a torso model is measured: the rough torso without stray pixels, and without whatever stands
// behind the user and shares his label.
class TorsoRegion {
public:
  TorsoRegion(int resolution, bool fixIDSharing) : m_nResolution(resolution), m_bFixIDSharing(fixIDSharing) {}

  // False when the user's center of mass does not fall on his pixels. The box may come out empty.
  bool Find(const TrackerFrame& frame, const TorsoDetection& detection);

  // The rest needs a box that is not empty.

  // The moments of the user's outline to the left of the box, to its right and above it.
  LineFitAccumulator CollectOutlinePoints(const MultiResLevel& level) const;
  // Moves the box's top up through everything that has depth above this pixel, and takes the user's pixels in.
  void IncludeHead(const MultiResLevel& level, Pixel head);

  const Rect2D& Box() const { return m_box; }
  const Array2D<uint8_t>& TorsoMask() const { return m_torsoMask; }
  const Array2D<uint8_t>& UserMask() const { return m_userMask; }

private:
  void RemoveIsolatedPixels(const TorsoDetection& detection);
  int FindFarthestDepth(const TrackerFrame& frame);
  void KeepUserUpTo(int farthestDepthMm, const TrackerFrame& frame);
  void CountTorsoPixels(const Rect2D& detectorBox);
  void FindBox(Pixel center, const Rect2D& detectorBox);

  int m_nResolution;
  bool m_bFixIDSharing;

  Rect2D m_box;
  Array2D<uint8_t> m_torsoMask;
  Array2D<uint8_t> m_userMask;
  std::vector<int> m_shiftCounts, m_columnCounts, m_rowCounts;
};
