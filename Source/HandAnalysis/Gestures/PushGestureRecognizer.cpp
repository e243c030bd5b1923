#include "HandAnalysis/Gestures/PushGestureRecognizer.h"

#include <algorithm>
#include <cmath>

#include "HandAnalysis/Gestures/AllowedRange.h"
#include "HandAnalysis/Trajectories/MovementLine.h"

namespace {

constexpr AllowedRange PushMm = {140.0f, 600.0f};
constexpr AllowedRange ReturnMm = {90.0f, 600.0f};
constexpr float MinProgressMm = 100.0f;    // of a push or return that is under way
constexpr float MinGoodStepShare = 0.85f;  // of the steps along z, in the movement's direction

// Directions along z, for FittedMotion::ZStepFraction.
constexpr float Approaching = -1;
constexpr float Leaving = 1;

bool IsStraight(const MovementLine& movement) {
  constexpr float MaxWidthMm = 200.0f;
  constexpr float MinLengthToWidth = 2;
  constexpr float MinLengthToThickness = 7;
  return std::sqrt(movement.variances[1]) <= MaxWidthMm && movement.IsStraight(MinLengthToWidth, MinLengthToThickness);
}

// The cosine between a movement and the ray from the sensor through it.
float LineOfSightCos(const MovementLine& movement) {
  return std::abs(Dot(Normalize3(movement.line.origin), movement.line.direction));
}

// A straight movement at the sensor or from it.
bool IsPushLine(const MovementLine& movement) {
  constexpr float MinSightCos = 0.9f;
  return LineOfSightCos(movement) >= MinSightCos && IsStraight(movement);
}

// A whole click may be more slanting than its stages. Near the sensor it may also point past it.
bool PointsAtSensor(const MovementLine& movement, float restZ) {
  constexpr float MinSightCos = 0.8f;
  constexpr float NearZMm = 2000.0f;
  constexpr float MinNearSightCos = 0.7f;
  constexpr float MaxDistanceFromSensorMm = 1200.0f;
  const float cosine = LineOfSightCos(movement);
  if (restZ < NearZMm)
    if (const std::optional<XnPoint3D> target = IntersectSensorPlane(movement.line))
      return cosine >= MinNearSightCos && Length(*target) <= MaxDistanceFromSensorMm;
  return cosine >= MinSightCos;
}

// The return is neither much faster nor much slower than the push, and long enough.
bool IsReturnFrom(float pushMm, float pushSpeed, float returnMm, float returnSpeed) {
  constexpr float MaxReturnToPushSpeed = 1.4f;
  constexpr float MaxPushToReturnSpeed = 3.0f;
  constexpr float MinReturnShare = 0.6f;  // of the push; but a return as long as the shortest push is always enough
  if (returnSpeed / pushSpeed > MaxReturnToPushSpeed || pushSpeed / returnSpeed > MaxPushToReturnSpeed) return false;
  return returnMm >= std::clamp(MinReturnShare * pushMm, ReturnMm.lowest, PushMm.lowest);
}

}  // namespace

std::optional<XnPoint3D> PushGestureRecognizer::CheckPushStart() const {
  constexpr AllowedRange PushSeconds = {0.15f, 1.5f};
  constexpr AllowedRange RestSeconds = {0.06f, 1.0f};
  if (m_extrema.size() < 2) return {};
  const TrajectoryExtremum& far = m_extrema[m_extrema.size() - 2];
  const TrajectoryExtremum& near = m_extrema.back();
  if (!PushSeconds.Contains(ElapsedSeconds(far.tEnd, near.tStart)) || !RestSeconds.Contains(near.Duration()) ||
      !PushMm.Contains(far.position.Z - near.position.Z))
    return {};

  const FittedMotion& motion = m_analysis.Motion();
  const MovementLine movement = FitLine(motion.Accumulate(far.tEnd, near.tStart));
  if (!IsPushLine(movement) || motion.ZStepFraction(far.tEnd, near.tStart, Approaching) < MinGoodStepShare) return {};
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
  const bool isFar = moved >= MinProgressMm && (referenceZ == 0 || (z - referenceZ) * direction >= MinProgressMm);
  const bool isDeep = isPush && moved > PushMm.lowest;
  if (!isFar && !isDeep) return {};

  const FittedMotion& motion = m_analysis.Motion();
  if (!IsPushLine(FitLine(motion.Accumulate(start.tEnd, now)))) return {};
  const bool isSteady = isPush ? motion.ZStepFraction(start.tEnd, now, Approaching) >= MinGoodStepShare
                               : motion.ZStepFraction(start.tEnd, turn.tStart, Approaching) >= MinGoodStepShare &&
                                     motion.ZStepFraction(turn.tEnd, now, Leaving) >= MinGoodStepShare;
  return {isFar && isSteady, isDeep && isSteady};
}

std::optional<XnPoint3D> PushGestureRecognizer::Detect() const {
  for (std::size_t last = m_extrema.size(); last-- > 2;)
    if (const std::optional<int64_t> end = CheckClickAt(last))
      return m_analysis.Motion().PositionAt(*end).value_or(m_analysis.LastPosition());
  return {};
}

std::optional<int64_t> PushGestureRecognizer::CheckClickAt(std::size_t last) const {
  constexpr float MinClickSeconds = 0.3f;
  constexpr float MaxClickSeconds = 3.0f;
  constexpr AllowedRange RestSeconds = {0.03f, 1.0f};
  const TrajectoryExtremum& start = m_extrema[last - 2];
  const TrajectoryExtremum& rest = m_extrema[last - 1];
  const TrajectoryExtremum& end = m_extrema[last];
  const float push = start.position.Z - rest.position.Z;
  const float back = end.position.Z - rest.position.Z;
  if (!RestSeconds.Contains(rest.Duration()) || !PushMm.Contains(push) || !ReturnMm.Contains(back)) return {};

  // A hand that points at things creeps forwards for seconds before it pushes. They need not count: the last part of
  // the movement is the push for sure.
  const int64_t lastPart = m_analysis.Motion().FindDepthBelow(start.tEnd, rest.tStart, rest.position.Z + PushMm.lowest);
  if (ElapsedSeconds(start.tEnd, end.tStart) < MinClickSeconds ||
      ElapsedSeconds(lastPart, end.tStart) > MaxClickSeconds)
    return {};
  const float pushSpeed = push / ElapsedSeconds(start.tEnd, rest.tStart);
  const float lastSpeed = std::max(pushSpeed, PushMm.lowest / ElapsedSeconds(lastPart, rest.tStart));
  const float returnSpeed = back / ElapsedSeconds(rest.tEnd, end.tStart);
  if (!IsReturnFrom(push, pushSpeed, back, returnSpeed) && !IsReturnFrom(push, lastSpeed, back, returnSpeed)) return {};

  if (!IsClickLine(start, rest, end) || !IsClickSupported(start, rest, end)) return {};
  return end.tStart;
}

// The hand has moved on a line at the sensor. Of a long push only the end has to be straight.
bool PushGestureRecognizer::IsClickLine(const TrajectoryExtremum& start, const TrajectoryExtremum& rest,
                                        const TrajectoryExtremum& end) const {
  constexpr float MaxFittedPushMm = 210.0f;
  const FittedMotion& motion = m_analysis.Motion();
  const int64_t fitStart = start.position.Z - rest.position.Z > MaxFittedPushMm
                               ? motion.FindDepthBelow(start.tEnd, rest.tStart, rest.position.Z + MaxFittedPushMm)
                               : start.tEnd;
  const MovementLine movement = FitLine(motion.Accumulate(fitStart, end.tStart));
  return PointsAtSensor(movement, rest.position.Z) && IsStraight(movement);
}

// The hand's positions agree with the movement that was fitted to them, and go there and back without turning round.
bool PushGestureRecognizer::IsClickSupported(const TrajectoryExtremum& start, const TrajectoryExtremum& rest,
                                             const TrajectoryExtremum& end) const {
  constexpr float MaxPushOutlierShare = 0.4f;
  constexpr float MaxReturnOutlierShare = 0.25f;
  constexpr int MinInliers = 16;
  const FittedMotion& motion = m_analysis.Motion();
  const FittedMotion::PointCount all = motion.CountPoints(start.tEnd, end.tStart);
  if (motion.CountPoints(start.tEnd, rest.tStart).OutlierShare() > MaxPushOutlierShare ||
      motion.CountPoints(rest.tEnd, end.tStart).OutlierShare() > MaxReturnOutlierShare ||
      all.total - all.outliers < MinInliers)
    return false;
  return motion.ZStepFraction(start.tEnd, rest.tStart, Approaching) >= MinGoodStepShare &&
         motion.ZStepFraction(rest.tEnd, end.tStart, Leaving) >= MinGoodStepShare;
}
