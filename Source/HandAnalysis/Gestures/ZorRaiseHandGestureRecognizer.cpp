/*
 * Reports a raised hand in each frame in which the trajectory was updated and a forearm was found.
 */
#include "HandAnalysis/Gestures/ZorRaiseHandGestureRecognizer.h"

GestureReport ZorRaiseHandGestureRecognizer::Run(ZorFocusGestureTrajectory& trajectory, uint32_t frameId,
                                                 bool withForearm, bool) {
  if (!withForearm || frameId != trajectory.LastFrame()) return {};
  return {GestureEventStatus::Recognized, trajectory.Newest().position};
}
