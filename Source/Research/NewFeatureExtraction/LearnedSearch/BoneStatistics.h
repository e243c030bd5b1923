#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "SensorUtilities/Containers/CyclicHistory.h"

// The last values of one measure. Mean and deviation are 0 while there are none.
template <int Capacity>
class RecentMeasures : public CyclicHistory<float, Capacity> {
public:
  bool IsFull() const { return this->Count() == Capacity; }
  float Mean() const {
    return static_cast<float>(MeanOf([](double value) { return value; }));
  }
  float Deviation() const {
    const double mean = MeanOf([](double value) { return value; });
    return static_cast<float>(
        std::sqrt(std::max(MeanOf([](double value) { return value * value; }) - mean * mean, 0.0)));
  }

private:
  template <class Term>
  double MeanOf(Term term) const {
    double sum = 0;
    for (int i = 0; i < this->Count(); ++i)
      sum += term((*this)[i]);
    return sum / std::max(this->Count(), 1);
  }
};

// The last lengths or heights, in millimetres.
using RecentLengths = RecentMeasures<60>;

// Whether a value may join others of this mean: any at first, then those near the mean, and of the rest one in
// outlierPeriod, so that a wrong mean is forgotten in time.
bool IsAcceptableLength(float value, int count, float mean, uint32_t frameId, int outlierPeriod);

// The lengths that one bone has been seen with.
class BoneStatistics {
public:
  static constexpr int MinSampleCount = 50;

  int Count() const { return m_lengths.Count(); }
  // The mean and the stability lag a few frames behind, once there are as many lengths as fit.
  float Mean() const { return m_fMean; }
  bool IsStable(float maxRelativeDeviation) const {
    return m_fMean > 0 && m_fDeviation / m_fMean < maxRelativeDeviation;
  }
  bool IsTrusted(float maxRelativeDeviation) const {
    return Count() >= MinSampleCount && IsStable(maxRelativeDeviation);
  }

  // A length that is not plausible is not kept, and a stable bone takes one only in every other frame.
  void Observe(float length, bool isPlausible, float maxRelativeDeviation, uint32_t frameId);

private:
  RecentLengths m_lengths;
  float m_fMean = 0;
  float m_fDeviation = 0;
  uint32_t m_nRefreshFrame = 0;
};

// The longer of a left and a right length, since a limb that is found wrongly is mostly too short. 0 is no length.
float PickLength(float left, float right);

// One length for a left and a right bone: of those that are trusted, or else of both.
enum class BonePairRule { Longer, Mean };
float PairLength(const BoneStatistics& left, const BoneStatistics& right, float maxRelativeDeviation,
                 BonePairRule rule);
