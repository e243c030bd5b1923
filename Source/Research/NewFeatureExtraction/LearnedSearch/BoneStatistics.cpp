#include "Research/NewFeatureExtraction/LearnedSearch/BoneStatistics.h"

#include "SensorUtilities/Geometry/FixedPoint.h"

namespace {

constexpr int UncheckedValues = 40;
constexpr float MaxSideRatio = 50;
constexpr float UnknownLengthMm = 250;

}  // namespace

bool IsAcceptableLength(float value, int count, float mean, uint32_t frameId, int outlierPeriod) {
  return count < UncheckedValues || (0.8f * mean < value && value < 1.2f * mean) ||
         (Truncate(value) + int64_t{frameId}) % outlierPeriod == 0;
}

void BoneStatistics::Observe(float length, bool isPlausible, float maxRelativeDeviation, uint32_t frameId) {
  const bool wasFull = m_lengths.IsFull();
  const bool rests = wasFull && IsStable(maxRelativeDeviation) && frameId % 2 == 1;
  if (isPlausible && !rests) m_lengths.Push(length);

  const uint32_t refreshPeriod = 3 + (Truncate(length) & 1);
  if (wasFull && frameId - m_nRefreshFrame < refreshPeriod) return;
  m_fMean = m_lengths.Mean();
  m_fDeviation = m_lengths.Deviation();
  m_nRefreshFrame = frameId;
}

float PickLength(float left, float right) {
  if (left == 0 || right == 0) return left + right;
  const float longer = std::max(left, right);
  return longer >= MaxSideRatio * right ? right / 2 : longer;
}

float PairLength(const BoneStatistics& left, const BoneStatistics& right, float maxRelativeDeviation,
                 BonePairRule rule) {
  const bool trustsLeft = left.IsTrusted(maxRelativeDeviation), trustsRight = right.IsTrusted(maxRelativeDeviation);
  if (trustsLeft != trustsRight) return trustsLeft ? left.Mean() : right.Mean();
  if (trustsLeft && rule == BonePairRule::Longer) return PickLength(left.Mean(), right.Mean());
  const auto leftCount = static_cast<float>(left.Count()), rightCount = static_cast<float>(right.Count());
  if (leftCount + rightCount == 0) return UnknownLengthMm;
  return (leftCount * left.Mean() + rightCount * right.Mean()) / (leftCount + rightCount);
}
