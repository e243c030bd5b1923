/*
 * Carries torso, head and limb joints forward from their last two observations, and bounds how far
 * the torso can have turned since it was seen. A frame starts with Predict, which reads the
 * histories, and ends with AddObservation, which shifts the chosen pose into them. Parts keep
 * separate histories, so a hidden arm holds its old times while the torso's move on.
 */
#include "Research/NewFeatureExtraction/Model/MotionModel.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "SensorUtilities/Geometry/Angles.h"
#include "SensorUtilities/Geometry/Quaternion.h"

namespace {

constexpr float SecondsPerMicrosecond = 1e-6f;

// The difference is made signed before it becomes a float, so a timestamp before the observation
// gives a small negative time and not a huge one.
float SecondsBetween(std::optional<uint64_t> from, uint64_t to) {
  return from ? static_cast<float>(static_cast<int64_t>(to - *from)) * SecondsPerMicrosecond : NoInterval;
}

// Between the two observations; none unless there are two, made at different times.
template <class T>
std::optional<float> ObservedSeconds(const Observations<T>& history) {
  // Equal times would make Extrapolate and ComputeAngularVelocity divide by zero.
  if (!history.previousTime || !history.currentTime || history.previousTime == history.currentTime) return {};
  return SecondsBetween(history.previousTime, *history.currentTime);
}

XnPoint3D Extrapolate(const XnPoint3D& previous, const XnPoint3D& current, float observedSeconds, float dt) {
  return current + (current - previous) / observedSeconds * dt;
}

struct AngularVelocity {
  XnVector3D axis{1, 0, 0};  // in the torso's own frame
  float speedRad = 0;
};

// The turn is taken relative to the previous orientation, and its w is the cosine of half the
// angle. Without a turn, or when rounding lifts w to 1, the axis would be divided by zero; the
// default of speed 0 is returned instead.
AngularVelocity ComputeAngularVelocity(const XnMatrix3X3& previous, const XnMatrix3X3& current, float seconds) {
  const Quaternion turn = MatrixToQuaternion(Transpose(previous) * current);
  if (turn.w * turn.w >= 1) return {};
  return {turn.xyz / std::sqrt(1 - turn.w * turn.w), 2 * std::acos(turn.w) / seconds};
}

void Observe(LimbMotion& motion, const LimbPose& limb, uint64_t timestamp) {
  if (!limb.present) return;
  motion.root.history.Add(limb.root, timestamp);
  motion.middle.history.Add(limb.middle, timestamp);
  motion.end.history.Add(limb.end, timestamp);
}

}  // namespace

void JointMotion::Predict(uint64_t timestamp) {
  dt = SecondsBetween(history.currentTime, timestamp);
  frameRate = dt > 0 ? ToFixedPoint(1 / dt, 0) : 0;
  const std::optional<float> seconds = ObservedSeconds(history);
  // Without a speed the segment has no length. That also keeps a dt of NoInterval out of the
  // multiplication.
  segment = {history.current, seconds ? Extrapolate(history.previous, history.current, *seconds, dt) : history.current};
  startFP = ToFixedPoint(history.current, 0);
}

void TorsoMotion::Predict(uint64_t timestamp, float maxAngularSpeedRad) {
  dt = SecondsBetween(history.currentTime, timestamp);
  predicted = history.current;
  if (const std::optional<float> seconds = ObservedSeconds(history)) {
    predicted.origin = Extrapolate(history.previous.origin, history.current.origin, *seconds, dt);
    const AngularVelocity turning =
        ComputeAngularVelocity(history.previous.orientation, history.current.orientation, *seconds);
    // Multiplied from the right because the axis is in the torso's own frame. From 0.1 to 0.3 rad
    // within 40 ms is 5 rad/s, so 80 ms later the angle is 0.7.
    predicted.orientation = history.current.orientation * RotationAboutAxis(turning.axis, turning.speedRad * dt);
  }
  // Beyond half a turn the trace grows again.
  constexpr float HalfTurn = std::numbers::pi_v<float>;
  // At the default speed 40 ms allow 1.047 rad, or 60 degrees, and a trace of 1 + 2 * 0.5 = 2.
  const float angle = dt == NoInterval ? 2 * HalfTurn : std::clamp(dt * maxAngularSpeedRad, -HalfTurn, HalfTurn);
  rotationLimitQ12 = ToFixedPoint(1 + 2 * std::cos(angle), Frame3DFP::OrientationBits);
}

// Clears no dt, so Predict has to run before IsRotationWithinLimit is asked again.
void MotionModel::Reset() {
  torso.history = {};
  head.history = {};
  for (int side : BothSides) {
    arms[side].ClearHistory();
    legs[side].ClearHistory();
  }
}

void MotionModel::Predict(uint64_t timestamp) {
  torso.Predict(timestamp, settings.MaxTorsoAngularSpeedRad);
  head.Predict(timestamp);
  for (int side : BothSides)
    for (LimbMotion* limb : {&arms[side], &legs[side]})
      for (JointMotion* joint : {&limb->root, &limb->middle, &limb->end})
        joint->Predict(timestamp);
}

void MotionModel::AddObservation(const SkeletonPose& pose, uint64_t timestamp) {
  if (pose.hasTorso) torso.history.Add(pose.torso, timestamp);
  if (pose.hasHead) head.history.Add(pose.head, timestamp);
  for (int side : BothSides) {
    Observe(arms[side], pose.arms[side], timestamp);
    Observe(legs[side], pose.legs[side], timestamp);
  }
}

bool MotionModel::IsRotationWithinLimit(const Frame3D& frame) const {
  if (torso.dt == NoInterval) return true;
  // The trace of a rotation is 1 + 2 cos of its angle. The turn is measured from the last
  // observation, not from the prediction.
  const float cosine = (Trace(Transpose(torso.history.current.orientation) * frame.orientation) - 1) / 2;
  return ClampedAcos(cosine) <= settings.MaxTorsoAngularSpeedRad * torso.dt;
}
