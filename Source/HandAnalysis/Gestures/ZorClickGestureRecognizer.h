#pragma once

#include "HandAnalysis/Gestures/ZorStraightLinesGestureRecognizer.h"

// Section "FocusRecognizer", for clicks by the direct method.
struct ClickSettings {
  XnPoint3D pointingLocation = {0, 0, 0};  // mm; what a push moves towards. The default is the camera
  int32_t movementLength = 160;            // mm; a push and its return are longer
};

// The hand pushes forward, rests for a moment and comes back.
class ZorClickGestureRecognizer : public ZorStraightLinesGestureRecognizer {
public:
  ZorClickGestureRecognizer() : ZorStraightLinesGestureRecognizer(FramesToScan) {}

  GestureType GetGestureType() const override { return GestureType::Click; }
  void ReadConfig(const std::string& path) override;
  GestureReport Run(ZorFocusGestureTrajectory& trajectory, uint32_t frameId, bool withForearm, bool useRobust) override;

private:
  static constexpr int FramesToScan = 25;

  GestureReport RunDirect(ZorFocusGestureTrajectory& trajectory) const;
  GestureReport RunRobust(ZorFocusGestureTrajectory& trajectory, uint32_t frameId) const;

  static bool CheckPushOrientation(const ZoTrajectory& trajectory, int pushStart);

  ClickSettings m_settings;
};
