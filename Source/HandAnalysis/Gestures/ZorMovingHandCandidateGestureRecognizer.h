#pragma once

#include "HandAnalysis/Gestures/ZorGestureRecognizerBase.h"

struct MovingHandSettings {
  int32_t minFrames = 15;   // "MinFrameForMotionGesture"
  int32_t maxFrames = 60;   // "MaxFrameForMotionGesture"
  float minSpread = 80.0f;  // "StdThresholdMotionGesture", mm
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
