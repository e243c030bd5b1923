#include "HandAnalysis/Gestures/WaveGestureRecognizer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "HandAnalysis/Gestures/AllowedRange.h"

namespace {

constexpr AllowedRange AmplitudeMm = {45.0f, 650.0f};  // how far the hand goes in a half cycle

// The shortest half cycles. The first and the last one of a wave may be cut.
constexpr float MinHalfCycleSeconds = 0.1f;
constexpr float MinOuterHalfCycleSeconds = 0.07f;

// A measure of each half cycle of a wave, with weights that favour those in the middle.
using HalfCycles = std::array<float, 4>;
constexpr HalfCycles Weights = {0.2f, 1.0f, 1.0f, 0.5f};

float Amplitude(const TrajectoryExtremum& a, const TrajectoryExtremum& b) {
  return std::abs(b.position.X - a.position.X);
}

// Neither too short nor too slow or too fast.
bool IsHalfCycle(float amplitude, float seconds, float minSeconds) {
  constexpr AllowedRange MmPerSecond = {100.0f, 2000.0f};
  return seconds >= minSeconds && MmPerSecond.Contains(amplitude / seconds);
}

// The hand stays at the turning point for a moment, but does not rest there.
bool IsTurn(const TrajectoryExtremum& extremum) {
  constexpr AllowedRange TurnSeconds = {0.035f, 0.5f};
  return TurnSeconds.Contains(extremum.Duration());
}

float WeightedMean(const HalfCycles& values) {
  return std::inner_product(values.begin(), values.end(), Weights.begin(), 0.0f) /
         std::accumulate(Weights.begin(), Weights.end(), 0.0f);
}

// Whether the spread is no more than a share of the mean.
bool IsSteady(HalfCycles values, float maxShare) {
  const float mean = WeightedMean(values);
  for (float& value : values)
    value = (value - mean) * (value - mean);
  return std::sqrt(WeightedMean(values)) <= maxShare * mean;
}

// Half cycles have a rhythm in their times or their lengths, and one speed.
bool HaveRhythm(const HalfCycles& seconds, const HalfCycles& amplitudes, const HalfCycles& speeds) {
  constexpr float MaxTimeSpread = 0.2f;  // shares of the mean
  constexpr float MaxAmplitudeSpread = 0.25f;
  constexpr float MaxSpeedSpread = 0.25f;
  return (IsSteady(seconds, MaxTimeSpread) || IsSteady(amplitudes, MaxAmplitudeSpread)) &&
         IsSteady(speeds, MaxSpeedSpread);
}

// The hand stays at all turning points for about the same time.
bool AreTurnsAlike(const std::array<float, 4>& seconds) {
  constexpr float MaxSpread = 0.5f;  // of the mean
  const float mean = std::accumulate(seconds.begin(), seconds.end(), 0.0f) / 4;
  float squares = 0;
  for (const float turn : seconds)
    squares += (turn - mean) * (turn - mean);
  return std::sqrt(squares / 4) <= MaxSpread * mean;
}

}  // namespace

bool WaveGestureRecognizer::IsWaveCandidate() const {
  if (m_extrema.size() < 3) return false;
  const auto turns = m_extrema.last<3>();
  const float amplitude = Amplitude(turns[0], turns[1]);
  return AmplitudeMm.Contains(amplitude) && Amplitude(turns[1], turns[2]) <= AmplitudeMm.highest &&
         IsHalfCycle(amplitude, ElapsedSeconds(turns[0].tEnd, turns[1].Middle()), MinOuterHalfCycleSeconds);
}

bool WaveGestureRecognizer::HasLeftExtremum() const {
  if (m_extrema.size() < 2) return false;
  const XnPoint3D position = m_analysis.LastPosition();
  const float distance = std::abs(position.X - m_extrema[m_extrema.size() - 2].position.X);
  return position != XnPoint3D{0, 0, 0} && AmplitudeMm.lowest < distance && distance < AmplitudeMm.highest;
}

std::optional<XnPoint3D> WaveGestureRecognizer::CheckProgress() const {
  if (m_extrema.size() < 4) return {};
  const auto turns = m_extrema.last<4>();
  const std::array<float, 3> amplitudes = {Amplitude(turns[0], turns[1]), Amplitude(turns[1], turns[2]),
                                           Amplitude(turns[2], turns[3])};
  if (!std::ranges::all_of(amplitudes, [](float a) { return AmplitudeMm.Contains(a); }) || !IsTurn(turns[2])) return {};

  const std::array<int64_t, 4> times = {turns[0].Middle(), turns[1].Middle(), turns[2].Middle(), turns[3].tStart};
  constexpr std::array<float, 3> MinSeconds = {MinOuterHalfCycleSeconds, MinHalfCycleSeconds, MinHalfCycleSeconds};
  for (std::size_t k = 0; k < 3; ++k)
    if (!IsHalfCycle(amplitudes[k], ElapsedSeconds(times[k], times[k + 1]), MinSeconds[k])) return {};
  if (!FindSidewaysMovement(times[1], times[3])) return {};
  return turns[3].position;
}

std::optional<XnPoint3D> WaveGestureRecognizer::Detect() const {
  const std::size_t count = m_extrema.size();
  if (count < 6) return {};
  const std::optional<XnPoint3D> newest = CheckWaveAt(count - 1);
  return newest ? newest : CheckWaveAt(count - 2);
}

std::optional<XnPoint3D> WaveGestureRecognizer::CheckWaveAt(std::size_t last) const {
  const auto turns = m_extrema.first(last + 1).last<5>();
  const std::array<int64_t, 5> times = {turns[0].tEnd, turns[1].Middle(), turns[2].Middle(), turns[3].Middle(),
                                        turns[4].tStart};
  constexpr float MaxOutlierShare = 0.4f;
  constexpr HalfCycles MinSeconds = {MinOuterHalfCycleSeconds, MinHalfCycleSeconds, MinHalfCycleSeconds,
                                     MinOuterHalfCycleSeconds};
  if (!IsTurn(turns[1]) + !IsTurn(turns[2]) + !IsTurn(turns[3]) > 1) return {};  // one may be missed

  HalfCycles amplitudes, seconds, speeds;
  for (std::size_t k = 0; k < 4; ++k) {
    amplitudes[k] = Amplitude(turns[k], turns[k + 1]);
    seconds[k] = ElapsedSeconds(times[k], times[k + 1]);
    speeds[k] = amplitudes[k] / seconds[k];
    if (!AmplitudeMm.Contains(amplitudes[k]) || !IsHalfCycle(amplitudes[k], seconds[k], MinSeconds[k])) return {};
  }
  if (!HaveRhythm(seconds, amplitudes, speeds) ||
      !AreTurnsAlike({turns[1].Duration(), turns[2].Duration(), turns[3].Duration(), turns[4].Duration()}))
    return {};

  const std::optional<MovementLine> movement = FindSidewaysMovement(times[1], times[4]);
  if (!movement || m_analysis.Motion().CountPoints(times[0], times[4]).OutlierShare() > MaxOutlierShare) return {};
  return movement->line.origin;
}

std::optional<MovementLine> WaveGestureRecognizer::FindSidewaysMovement(int64_t from, int64_t to) const {
  constexpr float MinSideways = 0.6f;  // of a unit vector along x
  constexpr float MinLengthToWidth = 1.75f;
  constexpr float MinLengthToThickness = 5.0f;
  const MovementLine movement = FitLine(m_analysis.Motion().Accumulate(from, to));
  if (std::abs(movement.line.direction.X) < MinSideways || !movement.IsStraight(MinLengthToWidth, MinLengthToThickness))
    return {};
  return movement;
}
