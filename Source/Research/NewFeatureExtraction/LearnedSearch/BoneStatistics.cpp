#include "Research/NewFeatureExtraction/LearnedSearch/BoneStatistics.h"

#include "SensorUtilities/Geometry/FixedPoint.h"

namespace {

constexpr int UncheckedValues = 40;  // the first ones, whose mean says too little yet
constexpr float MinShareOfMean = 0.8f;
constexpr float MaxShareOfMean = 1.2f;
constexpr float MaxSideRatio = 50;      // a left bone that is longer than the right one by this factor is absurd
constexpr float UnknownLengthMm = 250;  // of a bone that was never seen

}  // namespace

bool IsAcceptableLength(float value, int count, float mean, uint32_t frameId, int outlierPeriod) {
  return count < UncheckedValues || (MinShareOfMean * mean < value && value < MaxShareOfMean * mean) ||
         (Truncate(value) + int64_t{frameId}) % outlierPeriod == 0;
}

void BoneStatistics::Observe(float length, bool isPlausible, float maxRelativeDeviation, uint32_t frameId) {
  const bool wasFull = m_lengths.IsFull();
  const bool rests = wasFull && IsStable(maxRelativeDeviation) && frameId % 2 == 1;
  if (isPlausible && !rests) m_lengths.Push(length);

  // Mean and deviation cost a pass over all lengths. The bones take turns, by whether a length is odd.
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
