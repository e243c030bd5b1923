#pragma once

#include <cstdint>
#include <optional>

#include "Research/NewFeatureExtraction/Model/BodyParameters.h"
#include "SensorUtilities/Containers/CyclicHistory.h"

// What was measured in one frame; 0 is nothing.
struct CalibrationFrameRecord {
  float height = 0;
  bool heightFromShoulderWidth = false;  // the user is cut by the frame, and no floor is known
  float shoulderWidth = 0;
};

// The height and the shoulder width on which the last frames agree. An estimate changes only when the frames agree
// better than they ever did.
class BodyEstimate {
public:
  static constexpr int MaxHistoryLength = 100;

  explicit BodyEstimate(int historyLength);

  void AddFrame(const CalibrationFrameRecord& record) { m_history.Push(record); }
  void Update(uint32_t frameId);

  // Whether there has been a height for a whole history's length.
  bool IsMature(uint32_t frameId) const;
  bool HasConverged(float pixelSizeMm) const;

  // Only the height, the shoulder width and their spreads are estimated; each size is 0 until it is.
  BodyParameters& Body() { return m_body; }
  const BodyParameters& Body() const { return m_body; }

private:
  using MeasurementHistory = CyclicHistory<CalibrationFrameRecord, MaxHistoryLength>;

  // What most of the last frames agree on.
  struct Cluster {
    float mean;
    float spread;
    int valueCount;  // how many frames measured something, in the cluster or not
  };

  std::optional<Cluster> FindNarrowerCluster(float CalibrationFrameRecord::*measure, float spread) const;
  void UpdateHeightEstimate(uint32_t frameId);
  void UpdateShoulderWidthEstimate();

  int m_nHistoryLength;
  MeasurementHistory m_history;
  BodyParameters m_body;
  bool m_bMostlyFromShoulderWidths = false;
  std::optional<uint32_t> m_firstEstimateFrame;
};
