#pragma once

#include "HandAnalysis/Gestures/ZorStraightLinesGestureRecognizer.h"

// Section "FocusRecognizer", for swipes.
struct SwipeSettings {
  int32_t movementLength = 200;  // mm; a swipe is longer
};

// The hand rests, moves fast along a fixed direction and rests again.
class ZorSwipeGestureRecognizer : public ZorStraightLinesGestureRecognizer {
public:
  explicit ZorSwipeGestureRecognizer(const XnVector3D& direction)
      : ZorStraightLinesGestureRecognizer(FramesToScan), m_direction(direction) {}

  GestureType GetGestureType() const override;
  void ReadConfig(const std::string& path) override;
  GestureReport Run(ZorFocusGestureTrajectory& trajectory, uint32_t frameId, bool withForearm, bool useRobust) override;

private:
  static constexpr int FramesToScan = 60;

  SwipeSettings m_settings;
  XnVector3D m_direction;
};
