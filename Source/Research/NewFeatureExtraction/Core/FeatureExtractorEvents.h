#pragma once

#include <XnTypes.h>

#include <cstdint>
#include <limits>

#include "SensorUtilities/Reports/ZoEventGenerator.h"

// Which depth frame something belongs to; by default none.
struct FrameStamp {
  uint32_t id = std::numeric_limits<int32_t>::max();
  uint64_t timestamp = std::numeric_limits<int64_t>::max();

  bool operator==(const FrameStamp&) const = default;
};

// What can happen to a user and his tracker.
enum class FeatureExtractorEventKind {
  UserAdded,
  UserRemoved,  // his tracker is still there
  CalibrationStarted,
  CalibrationInProgress,  // in every frame from the request until the torso is measured
  CalibrationEnded,
  PoseDetected,    // the pose for calibration
  PoseInProgress,  // in every frame in which it is looked for
  OutOfPose,
};

// What the trackers report, while they work on a frame or on a request. A listener may make any request meanwhile.
struct FeatureExtractorEventData {
  FeatureExtractorEventKind kind;
  XnUserID user;
  FrameStamp frame;
  uint32_t failureBits = 0;  // of CalibrationFailure
  bool success = false;      // of a calibration that has ended
};

using FeatureExtractorEvents = ZoEventGenerator<FeatureExtractorEventData>;
