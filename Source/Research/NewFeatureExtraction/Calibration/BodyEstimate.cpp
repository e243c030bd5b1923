#include "Research/NewFeatureExtraction/Calibration/BodyEstimate.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "SensorUtilities/Containers/BoundedList.h"

namespace {

constexpr float FirstSpreadMm = 200;     // frames that agree less than this give no estimate
constexpr float ConvergedSpreadMm = 30;  // and a height is accepted below this

// The value that is nearest to the others, when no distance counts for more than the spread.
float CenterOf(std::span<const float> values, float spread) {
  return std::ranges::min(values, {}, [&](float center) {
    float sum = 0;
    for (const float value : values)
      sum += std::min(std::abs(value - center), spread);
    return sum;
  });
}

}  // namespace

BodyEstimate::BodyEstimate(int historyLength) : m_nHistoryLength(std::clamp(historyLength, 1, MaxHistoryLength)) {
  m_history.Push({});
  m_body.height = m_body.shoulderWidth = 0;
  m_body.heightStd = m_body.shoulderWidthStd = FirstSpreadMm;
  m_body.heightStdTolerance = ConvergedSpreadMm;
}

void BodyEstimate::Update(uint32_t frameId) {
  if (m_history.Count() < m_nHistoryLength) return;
  UpdateHeightEstimate(frameId);
  if (m_body.height != 0) UpdateShoulderWidthEstimate();
}

bool BodyEstimate::IsMature(uint32_t frameId) const {
  return m_firstEstimateFrame && int64_t{frameId} - *m_firstEstimateFrame >= m_nHistoryLength;
}

bool BodyEstimate::HasConverged(float pixelSizeMm) const {
  const float tolerance = std::max(2 * pixelSizeMm, m_body.heightStdTolerance);
  return m_body.heightStd < (m_bMostlyFromShoulderWidths ? 2 * tolerance : tolerance);
}

// The mean of the values that most frames agree on, if they agree better than "spread". Their own spread is the
// narrowest range that holds half of the frames and two more.
std::optional<BodyEstimate::Cluster> BodyEstimate::FindNarrowerCluster(float CalibrationFrameRecord::*measure,
                                                                       float spread) const {
  BoundedList<float, MaxHistoryLength> values;
  for (int back = 0; back < m_nHistoryLength; ++back)
    if (m_history[back].*measure != 0) values.Add(m_history[back].*measure);
  std::ranges::sort(values);

  float narrowest = spread;
  for (int low = 0, high = m_nHistoryLength / 2 + 1; high < values.Count(); ++low, ++high)
    narrowest = std::min(narrowest, values[high] - values[low]);
  if (narrowest >= spread) return std::nullopt;

  const float center = CenterOf(values, narrowest);
  float sum = 0;
  int memberCount = 0;
  for (const float value : values) {
    if (std::abs(value - center) > narrowest) continue;
    sum += value;
    ++memberCount;
  }
  if (memberCount <= m_nHistoryLength / 2) return std::nullopt;
  return Cluster{sum / static_cast<float>(memberCount), narrowest, values.Count()};
}

void BodyEstimate::UpdateHeightEstimate(uint32_t frameId) {
  const std::optional<Cluster> cluster = FindNarrowerCluster(&CalibrationFrameRecord::height, m_body.heightStd);
  if (!cluster) return;
  m_body.height = cluster->mean;
  m_body.heightStd = cluster->spread;
  if (!m_firstEstimateFrame) m_firstEstimateFrame = frameId;

  int fromShoulderWidths = 0;
  for (int back = 0; back < m_nHistoryLength; ++back)
    fromShoulderWidths += m_history[back].heightFromShoulderWidth;
  m_bMostlyFromShoulderWidths = 2 * fromShoulderWidths > cluster->valueCount;
}

void BodyEstimate::UpdateShoulderWidthEstimate() {
  const auto cluster = FindNarrowerCluster(&CalibrationFrameRecord::shoulderWidth, m_body.shoulderWidthStd);
  if (!cluster || cluster->mean == 0) return;
  m_body.shoulderWidth = cluster->mean;
  m_body.shoulderWidthStd = cluster->spread;
}
