#pragma once

#include <XnCppWrapper.h>

#include <cstdint>
#include <vector>

#include "SensorUtilities/Frames/MultiResContainer.h"
#include "SensorUtilities/Maps/ConnectedComponentDetector.h"

// Flags of a pixel near the end of something that sticks out to this side of the picture.
enum TipSide : uint8_t { LeftTip = 1, RightTip = 2, TopTip = 4, BottomTip = 8 };

// Flagged pixels that hang together.
struct HandRegion {
  int pixelCount = 0;
  int64_t depthSum = 0;
  Rect2D box;
};

// Turns the flagged pixels of a picture into regions, and finds the points where these end.
class HandRegions {
public:
  // Replaces the tips. Neighbours whose depths differ by at most the step belong to one region.
  void FindTips(const MultiResLevel& level, MapView<const uint8_t> tipSides, int maxDepthStepMm,
                std::vector<XnPoint3D>& tips);

private:
  void FindRegions(ConstMap depth, MapView<const uint8_t> tipSides, int maxDepthStepMm);

  Array2D<uint16_t> m_maskedDepth;
  ConnectedComponentDetector m_detector;
  xn::SceneMetaData m_labels;
  std::vector<HandRegion> m_regions;  // by label
};
