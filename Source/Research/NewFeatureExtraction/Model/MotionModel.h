#pragma once

#include <cstdint>
#include <limits>
#include <optional>

#include "Research/NewFeatureExtraction/Model/MotionModelSettings.h"
#include "Research/NewFeatureExtraction/Model/SkeletonPose.h"
#include "SensorUtilities/Geometry/LimbSegment.h"

// The seconds since something that never happened.
inline constexpr float NoInterval = std::numeric_limits<float>::max();

// The last two times that something was seen.
template <class T>
struct Observations {
  T previous{}, current{};
  std::optional<uint64_t> previousTime, currentTime;

  void Add(const T& value, uint64_t timestamp) { *this = {current, value, currentTime, timestamp}; }
};

// Where a joint was, and where it is now if it went on as it did.
struct JointMotion {
  Observations<XnPoint3D> history;

  float dt = NoInterval;  // seconds since the last observation
  int frameRate = 0;      // 1 / dt, rounded; 0 unless time has passed
  LimbSegment segment;    // from the last observation to the prediction
  Vector3DFP startFP;     // the last observation in whole millimetres

  void Predict(uint64_t timestamp);
};

// The motion of an arm's or a leg's three joints.
struct LimbMotion {
  JointMotion root, middle, end;

  void ClearHistory() { root.history = middle.history = end.history = {}; }
};

// Where the torso was and how it was turned, and where it is now if it went on moving and turning as it did.
struct TorsoMotion {
  Observations<Frame3D> history;

  float dt = NoInterval;
  Frame3D predicted;
  // 1 + 2 cos of the largest angle by which it can have turned since: the trace of such a rotation.
  int32_t rotationLimitQ12 = 3 * Frame3DFP::One;

  void Predict(uint64_t timestamp, float maxAngularSpeedRad);
};

// Predicts every part of a user at constant speed from the last two poses that had it.
struct MotionModel {
  MotionModelSettings settings;

  TorsoMotion torso;
  JointMotion head;
  PerSide<LimbMotion> arms;
  PerSide<LimbMotion> legs;

  // Forgets all observations; the predictions stay until the next are made.
  void Reset();
  // To be called at the start of a frame.
  void Predict(uint64_t timestamp);
  // To be called at its end, with the chosen pose. Parts that the pose lacks keep their last observations.
  void AddObservation(const SkeletonPose& pose, uint64_t timestamp);

  // Whether the torso can have turned like this since it was last seen.
  bool IsRotationWithinLimit(const Frame3D& frame) const;
};
