#include "HandAnalysis/Gestures/PushGestureRecognizer.h"

#include <algorithm>
#include <cmath>

#include "HandAnalysis/Trajectories/MovementLine.h"

namespace {

constexpr float MinPush = 140.0f;  // mm, as all lengths
constexpr float MaxPush = 600.0f;
constexpr float MinReturn = 90.0f;
constexpr float MinProgress = 100.0f;
constexpr float MinGoodSteps = 0.85f;
constexpr float MinSightCos = 0.9f;
constexpr float Approaching = -1;
constexpr float Leaving = 1;

bool IsWithin(float value, float lowest, float highest) {
  return lowest <= value && value <= highest;
}

bool IsStraight(const MovementLine& movement) {
  constexpr float MaxWidth = 200.0f;
  return std::sqrt(movement.variances[1]) <= MaxWidth && movement.IsStraight(2, 7);
}

// The cosine between a movement and the ray from the sensor through it.
float LineOfSightCos(const MovementLine& movement) {
  return std::abs(Dot(Normalize3(movement.line.origin), movement.line.direction));
}

// Near the sensor a click may point past it.
bool PointsAtSensor(const MovementLine& movement, float restZ) {
  constexpr float NearZ = 2000.0f;
  constexpr float MaxDistanceFromSensor = 1200.0f;
  const float cosine = LineOfSightCos(movement);
  if (restZ < NearZ)
    if (const std::optional<XnPoint3D> target = IntersectSensorPlane(movement.line))
      return cosine >= 0.7f && Length(*target) <= MaxDistanceFromSensor;
  return cosine >= 0.8f;
}

}  // namespace

std::optional<XnPoint3D> PushGestureRecognizer::CheckPushStart() const {
  if (m_extrema.size() < 2) return {};
  const TrajectoryExtremum& far = m_extrema[m_extrema.size() - 2];
  const TrajectoryExtremum& near = m_extrema.back();
  if (!IsWithin(ElapsedSeconds(far.tEnd, near.tStart), 0.15f, 1.5f) || !IsWithin(near.Duration(), 0.06f, 1.0f) ||
      !IsWithin(far.position.Z - near.position.Z, MinPush, MaxPush))
    return {};

  const FittedMotion& motion = m_analysis.Motion();
  const MovementLine movement = FitLine(motion.Accumulate(far.tEnd, near.tStart));
  if (LineOfSightCos(movement) < MinSightCos || !IsStraight(movement) ||
      motion.ZStepFraction(far.tEnd, near.tStart, Approaching) < MinGoodSteps)
    return {};
  return near.position;
}

PushGestureRecognizer::Progress PushGestureRecognizer::TrackPush(bool isPush, float referenceZ) const {
  const std::size_t count = m_extrema.size();
  const std::size_t needed = isPush ? 2 : 3;
  if (count < needed) return {};
  const TrajectoryExtremum& start = m_extrema[count - needed];
  const TrajectoryExtremum& turn = m_extrema[count - 2];
  const float direction = isPush ? Approaching : Leaving;

  const float z = m_analysis.LastPosition().Z;
  const int64_t now = m_analysis.LastTimestamp();
  const float moved = (z - turn.position.Z) * direction;
  const bool isFar = moved >= MinProgress && (referenceZ == 0 || (z - referenceZ) * direction >= MinProgress);
  const bool isDeep = isPush && moved > MinPush;
  if (!isFar && !isDeep) return {};

  const FittedMotion& motion = m_analysis.Motion();
  const MovementLine movement = FitLine(motion.Accumulate(start.tEnd, now));
  if (LineOfSightCos(movement) < MinSightCos || !IsStraight(movement)) return {};
  const bool isSteady = isPush ? motion.ZStepFraction(start.tEnd, now, Approaching) >= MinGoodSteps
                               : motion.ZStepFraction(start.tEnd, turn.tStart, Approaching) >= MinGoodSteps &&
                                     motion.ZStepFraction(turn.tEnd, now, Leaving) >= MinGoodSteps;
  return {isFar && isSteady, isDeep && isSteady};
}

std::optional<XnPoint3D> PushGestureRecognizer::Detect() const {
  for (std::size_t last = m_extrema.size(); last-- > 2;)
    if (const std::optional<Interval> click = CheckClickAt(last))
      return m_analysis.Motion().PositionAt(click->end).value_or(m_analysis.LastPosition());
  return {};
}

std::optional<PushGestureRecognizer::Interval> PushGestureRecognizer::CheckClickAt(std::size_t last) const {
  constexpr float MaxFittedPush = 210.0f;  // of a longer push only the end has to be straight
  const TrajectoryExtremum& start = m_extrema[last - 2];
  const TrajectoryExtremum& rest = m_extrema[last - 1];
  const TrajectoryExtremum& end = m_extrema[last];
  if (!IsWithin(ElapsedSeconds(start.tEnd, end.tStart), 0.3f, 3.0f) || !IsWithin(rest.Duration(), 0.03f, 1.0f))
    return {};

  const float push = start.position.Z - rest.position.Z;
  const float back = end.position.Z - rest.position.Z;
  if (!IsWithin(push, MinPush, MaxPush) || !IsWithin(back, MinReturn, MaxPush)) return {};
  const float pushSpeed = push / ElapsedSeconds(start.tEnd, rest.tStart);
  const float backSpeed = back / ElapsedSeconds(rest.tEnd, end.tStart);
  if (backSpeed / pushSpeed > 1.4f || pushSpeed / backSpeed > 3.0f) return {};
  if (back < std::clamp(0.6f * push, MinReturn, MinPush)) return {};

  const FittedMotion& motion = m_analysis.Motion();
  const int64_t fitStart = push > MaxFittedPush
                               ? motion.FindDepthBelow(start.tEnd, rest.tStart, rest.position.Z + MaxFittedPush)
                               : start.tEnd;
  const MovementLine movement = FitLine(motion.Accumulate(fitStart, end.tStart));
  if (!PointsAtSensor(movement, rest.position.Z) || !IsStraight(movement)) return {};

  constexpr int MinInliers = 16;
  const FittedMotion::PointCount all = motion.CountPoints(start.tEnd, end.tStart);
  if (motion.CountPoints(start.tEnd, rest.tStart).OutlierShare() > 0.4f ||
      motion.CountPoints(rest.tEnd, end.tStart).OutlierShare() > 0.25f || all.total - all.outliers < MinInliers)
    return {};

  if (motion.ZStepFraction(start.tEnd, rest.tStart, Approaching) < MinGoodSteps ||
      motion.ZStepFraction(rest.tEnd, end.tStart, Leaving) < MinGoodSteps)
    return {};
  return Interval{start.tEnd, end.tStart};
}
