#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/Model/PoseWithOrientations.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "SensorUtilities/Containers/CyclicHistory.h"

// The user's height, from the top of the head to the floor or the soles, in millimetres. None unless the skeleton
// stands upright, the top of its head is seen and no hand is near it.
std::optional<float> MeasureHeight(const TrackerFrame& frame, const PoseWithOrientations& skeleton);

// The heights of the last frames in which a user could be measured.
class CalibrationHistory {
public:
  void AddLbsHeightMeasurement(const TrackerFrame& frame, const PoseWithOrientations& skeleton);
  void Clear() { m_heights.Clear(); }

  // The mean of these heights, once there are enough.
  std::optional<float> Height() const;

private:
  CyclicHistory<float, 30> m_heights;
};
