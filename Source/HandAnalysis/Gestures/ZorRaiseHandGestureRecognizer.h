#pragma once

#include "HandAnalysis/Gestures/ZorGestureRecognizerBase.h"

// A hand that was found together with its forearm.
class ZorRaiseHandGestureRecognizer : public ZorGestureRecognizerBase {
public:
  GestureType GetGestureType() const override { return GestureType::RaiseHand; }
  bool NeedsForearmSearch() const override { return true; }
  GestureReport Run(ZorFocusGestureTrajectory& trajectory, uint32_t frameId, bool withForearm, bool useRobust) override;
};
