#pragma once

#include <XnCppWrapper.h>

#include <cstdint>

#include "HandAnalysis/Gestures/GestureTypes.h"
#include "HandAnalysis/HandSize.h"

// What the gesture engine tells its listeners: a gesture of a hand has a new status.
struct ZorGestureEventData {
  int64_t timestamp;  // microseconds
  GestureType type;
  GestureEventStatus status;
  XnPoint3D handPosition;     // mm; where the hand is now
  XnPoint3D gesturePosition;  // mm; where the gesture was made
  HandSize handSize;          // mm; as large as it was seen until now, within the limits of a hand
  uint32_t trajectoryId;      // different for every hand and after every recognised gesture
};
