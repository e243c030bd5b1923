#pragma once

#include "HandAnalysis/Gestures/ZorGestureRecognizerBase.h"

// Section "FocusRecognizer", for waves by the direct method.
struct WaveSettings {
  int32_t minFlips = 4;             // how often the hand must turn round
  int32_t minLength = 50;           // mm between two turns; few may be shorter
  int32_t maxLengthDeviation = 50;  // mm by which each of these lengths may differ from their mean
};

// The hand swings left and right at a steady rhythm.
class ZorWaveGestureRecognizer : public ZorGestureRecognizerBase {
public:
  GestureType GetGestureType() const override { return GestureType::Wave; }
  void ReadConfig(const std::string& path) override;
  GestureReport Run(ZorFocusGestureTrajectory& trajectory, uint32_t frameId, bool withForearm, bool useRobust) override;

private:
  GestureReport RunDirect(ZorFocusGestureTrajectory& trajectory) const;
  GestureReport RunRobust(ZorFocusGestureTrajectory& trajectory, uint32_t frameId) const;

  // The half cycles of a wave on average.
  struct MeanCycle {
    float time = 0;    // seconds
    float length = 0;  // mm
  };
  // Measures the half cycles between the flips; nothing when they make no wave.
  std::optional<MeanCycle> CheckHalfCycles(const ZoTrajectory& trajectory, std::span<const int> flips) const;

  WaveSettings m_settings;
};
