#pragma once

#include "HandAnalysis/Gestures/ZorGestureRecognizerBase.h"

// For the direct method.
struct WaveSettings {
  int32_t minFlips = 4;             // "WaveMinNumberOfFlips"
  int32_t minLength = 50;           // "WaveMinLength" of a half cycle, mm
  int32_t maxLengthDeviation = 50;  // "WaveMaxDeviationFromMeanCycleLength", mm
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

  struct MeanCycle {
    float time = 0;    // seconds
    float length = 0;  // mm
  };
  // The half cycles between the flips, if they make a wave.
  std::optional<MeanCycle> CheckHalfCycles(const ZoTrajectory& trajectory, std::span<const int> flips) const;

  WaveSettings m_settings;
};
