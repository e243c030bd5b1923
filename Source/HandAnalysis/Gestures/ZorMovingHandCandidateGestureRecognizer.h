#pragma once

#include "HandAnalysis/Gestures/ZorGestureRecognizerBase.h"

// Section "FocusRecognizer", for moving hands.
struct MovingHandSettings {
  int32_t minFrames = 15;   // a hand must have been seen in so many
  int32_t maxFrames = 60;   // older positions do not count
  float minSpread = 80.0f;  // mm; the standard deviation of the positions must be larger
};

// A hand with its forearm that has moved about.
class ZorMovingHandCandidateGestureRecognizer : public ZorGestureRecognizerBase {
public:
  GestureType GetGestureType() const override { return GestureType::MovingHand; }
  bool NeedsForearmSearch() const override { return true; }
  void ReadConfig(const std::string& path) override;
  GestureReport Run(ZorFocusGestureTrajectory& trajectory, uint32_t frameId, bool withForearm, bool useRobust) override;

private:
  MovingHandSettings m_settings;
};
