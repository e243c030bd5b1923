#pragma once

#include <array>

#include "Research/NewFeatureExtraction/LearnedSearch/ValidationMeasures.h"
#include "SensorUtilities/Containers/CyclicHistory.h"

// The measures of the skeletons that the last second has published, and what follows from them. Less is asked while
// the newest is seen from the side.
class LbsValidationHistory {
public:
  void Update(const TrackerFrame& frame, const PoseWithOrientations& output);
  void Clear() {
    m_measures.Clear();
    m_torsos.Clear();
  }

  // Nearly all were a person's. False while they are too few to tell.
  bool IsConsistentlyValid() const;
  // Some were plausible, so that the output may be shown. True while they are too few to tell.
  bool IsRecentOutputValid() const;

private:
  static constexpr int SmoothnessFrames = 7;
  using TorsoCorners = std::array<XnPoint3D, 4>;

  float ScoreSmoothness() const;
  int CountAboveThreshold(float (LbsValidationMeasures::*score)() const) const;

  CyclicHistory<LbsValidationMeasures, 32> m_measures;
  CyclicHistory<TorsoCorners, SmoothnessFrames> m_torsos;
  float m_fFacingScore = 0;
};
