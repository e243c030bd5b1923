#pragma once

#include "Research/NewFeatureExtraction/Model/BodyLabels.h"
#include "SensorUtilities/Maps/MapView.h"

// Brings body labels to a finer resolution: a fine pixel takes the label of the coarse pixel around it that is nearest
// in depth, and stays "Unknown" when none is near.
class ZoDepthBasedUpscaler {
public:
  // Depth and user ids are those of the fine resolution. Where that is the coarser one, the fine box becomes empty.
  void Upscale(const BodyLabelMap& coarse, ConstMap depth, ConstMap userIds, int userId, BodyLabelMap& fine);

private:
  void PrepareInputs(ConstMap depth, ConstMap userIds, int userId, BodyLabelMap& fine);

  Array2D<uint16_t> m_maskedDepth;  // 0 where it is not the user's
  bool m_bInvalidDataReported = false;
};
