#include "HandAnalysis/Gestures/WaveGestureRecognizer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

namespace {

constexpr float MinAmplitude = 45.0f;  // mm
constexpr float MaxAmplitude = 650.0f;

// Half cycles of a wave, or the times they took, with weights that favour those in the middle.
using HalfCycles = std::array<float, 4>;
constexpr HalfCycles Weights = {0.2f, 1.0f, 1.0f, 0.5f};

bool IsWithin(float value, float lowest, float highest) {
  return lowest <= value && value <= highest;
}

float Amplitude(const TrajectoryExtremum& a, const TrajectoryExtremum& b) {
  return std::abs(b.position.X - a.position.X);
}

bool IsAmplitude(float value) {
  return IsWithin(value, MinAmplitude, MaxAmplitude);
}

// Neither too short nor too slow or too fast (mm per second).
bool IsHalfCycle(float amplitude, float seconds, float minSeconds) {
  return seconds >= minSeconds && IsWithin(amplitude / seconds, 100.0f, 2000.0f);
}

// How long the hand stays at a turning point.
bool IsTurn(const TrajectoryExtremum& extremum) {
  return IsWithin(extremum.Duration(), 0.035f, 0.5f);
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

}  // namespace

bool WaveGestureRecognizer::IsWaveCandidate() const {
  if (m_extrema.size() < 3) return false;
  const auto e = m_extrema.last<3>();
  const float amplitude = Amplitude(e[0], e[1]);
  return IsAmplitude(amplitude) && Amplitude(e[1], e[2]) <= MaxAmplitude &&
         IsHalfCycle(amplitude, ElapsedSeconds(e[0].tEnd, e[1].Middle()), 0.07f);
}

bool WaveGestureRecognizer::HasLeftExtremum() const {
  if (m_extrema.size() < 2) return false;
  const XnPoint3D position = m_analysis.LastPosition();
  const float distance = std::abs(position.X - m_extrema[m_extrema.size() - 2].position.X);
  return position != XnPoint3D{0, 0, 0} && MinAmplitude < distance && distance < MaxAmplitude;
}

std::optional<XnPoint3D> WaveGestureRecognizer::CheckProgress() const {
  if (m_extrema.size() < 4) return {};
  const auto e = m_extrema.last<4>();
  const std::array<float, 3> amplitudes = {Amplitude(e[0], e[1]), Amplitude(e[1], e[2]), Amplitude(e[2], e[3])};
  if (!std::ranges::all_of(amplitudes, IsAmplitude) || !IsTurn(e[2])) return {};

  const std::array<int64_t, 4> times = {e[0].Middle(), e[1].Middle(), e[2].Middle(), e[3].tStart};
  constexpr std::array<float, 3> MinSeconds = {0.07f, 0.1f, 0.1f};
  for (std::size_t k = 0; k < 3; ++k)
    if (!IsHalfCycle(amplitudes[k], ElapsedSeconds(times[k], times[k + 1]), MinSeconds[k])) return {};
  if (!FindSidewaysMovement(times[1], times[3])) return {};
  return e[3].position;
}

std::optional<XnPoint3D> WaveGestureRecognizer::Detect() const {
  const std::size_t count = m_extrema.size();
  if (count < 6) return {};
  const std::optional<XnPoint3D> newest = CheckWaveAt(count - 1);
  return newest ? newest : CheckWaveAt(count - 2);
}

std::optional<XnPoint3D> WaveGestureRecognizer::CheckWaveAt(std::size_t last) const {
  const auto e = m_extrema.first(last + 1).last<5>();
  const std::array<int64_t, 5> times = {e[0].tEnd, e[1].Middle(), e[2].Middle(), e[3].Middle(), e[4].tStart};
  constexpr HalfCycles MinSeconds = {0.07f, 0.1f, 0.1f, 0.07f};
  if (!IsTurn(e[1]) + !IsTurn(e[2]) + !IsTurn(e[3]) > 1) return {};

  HalfCycles amplitudes, seconds, speeds;
  for (std::size_t k = 0; k < 4; ++k) {
    amplitudes[k] = Amplitude(e[k], e[k + 1]);
    seconds[k] = ElapsedSeconds(times[k], times[k + 1]);
    speeds[k] = amplitudes[k] / seconds[k];
    if (!IsAmplitude(amplitudes[k]) || !IsHalfCycle(amplitudes[k], seconds[k], MinSeconds[k])) return {};
  }
  if (!IsSteady(seconds, 0.2f) && !IsSteady(amplitudes, 0.25f)) return {};
  if (!IsSteady(speeds, 0.25f)) return {};

  const std::array<float, 4> turns = {e[1].Duration(), e[2].Duration(), e[3].Duration(), e[4].Duration()};
  const float meanTurn = std::accumulate(turns.begin(), turns.end(), 0.0f) / 4;
  float squares = 0;
  for (const float turn : turns)
    squares += (turn - meanTurn) * (turn - meanTurn);
  if (std::sqrt(squares / 4) > 0.5f * meanTurn) return {};

  const std::optional<MovementLine> movement = FindSidewaysMovement(times[1], times[4]);
  if (!movement || m_analysis.Motion().CountPoints(times[0], times[4]).OutlierShare() > 0.4f) return {};
  return movement->line.origin;
}

std::optional<MovementLine> WaveGestureRecognizer::FindSidewaysMovement(int64_t from, int64_t to) const {
  constexpr float MinSideways = 0.6f;
  const MovementLine movement = FitLine(m_analysis.Motion().Accumulate(from, to));
  if (std::abs(movement.line.direction.X) < MinSideways || !movement.IsStraight(1.75f, 5.0f)) return {};
  return movement;
}
