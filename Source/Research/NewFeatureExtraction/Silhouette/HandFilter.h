#pragma once

#include "Research/NewFeatureExtraction/Model/HandFilterResult.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "Research/NewFeatureExtraction/Settings/HandFilterSettings.h"
#include "Research/NewFeatureExtraction/Silhouette/HandRegions.h"

// Finds the parts of a silhouette that are as thin as arms and legs, at the resolution of the frame's edge distances.
class HandFilter {
public:
  // The full mode is for when the extreme points are not to come from the medial axis. It also finds where the thin
  // parts end, and it looks at the whole picture, not only at the user.
  HandFilter(const HandFilterSettings& settings, bool fullMode) : m_settings(settings), m_bFullMode(fullMode) {}

  const HandFilterResult& Update(const TrackerFrame& frame);
  const HandFilterResult& Result() const { return m_result; }

private:
  void ComputeNarrowMask(const MultiResLevel& level, const TrackerFrame& frame);
  void ComputeEdgeMasks(const MultiResLevel& level, const EdgeDistances& edges);

  HandFilterSettings m_settings;
  bool m_bFullMode;

  Array2D<uint8_t> m_tipSides;  // TipSide flags
  HandRegions m_regions;
  HandFilterResult m_result;
};
