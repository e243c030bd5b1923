/*
 * Compares the speed at which areas change with limits that rise with the length of the change,
 * and lets Decide turn the outcome into quiet, suspected or detected. Entry 0 of a history is the
 * current frame, so a frame's areas and time are pushed before they are tested. FindGrowth and
 * FindRecession raise the alarm; their Confirm counterparts are asked only in a frame that follows
 * a suspicion.
 */
#include "SensorUtilities/Background/CameraMotion.h"

#include <algorithm>

namespace {

// mm2 per second, for a change that began this many frames ago.
constexpr int ForegroundLimit(int framesBack) {
  return 5'000'000 + 2'000'000 * framesBack;
}
constexpr int BackgroundLimit(int framesBack) {
  return 7'000'000 + 1'000'000 * framesBack;
}

// How much of an area that was learnt some frames ago still recedes.
constexpr float LearnedWeights[20] = {1.0f,    0.3369f, 0.1912f, 0.1318f, 0.0997f, 0.0792f, 0.0649f,
                                      0.0546f, 0.047f,  0.0414f, 0.0371f, 0.0339f, 0.0315f, 0.0296f,
                                      0.0282f, 0.027f,  0.0261f, 0.0253f, 0.0247f, 0.0241f};

}  // namespace

// Suspicion and detection survive this. AddLearnedArea needs a new entry from AddBackground first,
// as it adds to entry 0.
void CameraMotion::ForgetAreas() {
  m_learnedArea.Clear();
  m_recededArea.Clear();
  m_foregroundChange.Clear();
  m_timestamps.Clear();
}

void CameraMotion::AddBackground(int64_t receded, int64_t learned) {
  m_recededArea.Push(receded);
  m_learnedArea.Push(learned);
}

CameraMotion::Finding CameraMotion::Update(int64_t foregroundChange, XnUInt64 timestamp, bool foregroundRaisesAlarm) {
  m_foregroundChange.Push(foregroundChange);
  m_timestamps.Push(timestamp);

  const float expected = ExpectedRecession();
  const std::optional<int> growth = FindGrowth();
  const std::optional<int> recession = FindRecession(expected);
  const bool growthAlarm = growth && foregroundRaisesAlarm;
  const bool alarm = growthAlarm || recession;
  m_nFramesBack = std::max(growthAlarm ? *growth : 0, recession.value_or(0));
  // Growth that may not raise the alarm itself still counts here, when a recession alarm is to be
  // confirmed.
  return Decide(alarm, alarm && m_bSuspected && (growth || ConfirmGrowth() || ConfirmRecession(expected)));
}

CameraMotion::Finding CameraMotion::UpdateWithoutTest(XnUInt64 timestamp) {
  // Kept so that the next frame's growth has a time to be measured from: growth entry k needs time
  // entry k + 1.
  m_timestamps.Push(timestamp);
  return Decide(false, false);
}

CameraMotion::Finding CameraMotion::Decide(bool alarm, bool confirmed) {
  if (m_bSuspected) {
    m_bSuspected = false;
    m_bDetected = confirmed;
    return confirmed ? Finding::Nothing : Finding::FalseAlarm;
  }
  if (alarm) {
    // An alarm during a detected motion just keeps it going, so suspicion and detection are never
    // set together.
    m_bSuspected = !m_bDetected;
    return Finding::Nothing;
  }
  const bool ended = m_bDetected;
  m_bDetected = false;
  return ended ? Finding::Ended : Finding::Nothing;
}

std::optional<int> CameraMotion::FindGrowth() const {
  std::optional<int> start;
  int64_t growth = 0;
  for (int k = 0; k < m_foregroundChange.Count(); ++k) {
    growth += m_foregroundChange[k];
    // At a steady frame time the factor k + 1 cancels the longer interval: at 33,333 us the growth
    // must exceed 0.167 m2 for k = 0 and 0.233 m2 for k = 1. The last k that passes stays, which
    // is the earliest start.
    if (IsFaster(static_cast<float>((k + 1) * growth), k + 1, ForegroundLimit(k))) start = k;
  }
  return start;
}

std::optional<int> CameraMotion::FindRecession(float expected) const {
  std::optional<int> start;
  // An area of 0 ends the search, so nothing older than it is compared.
  for (int k = 1; k < m_recededArea.Count() && m_recededArea[k] != 0; ++k) {
    const float excess = static_cast<float>(m_recededArea[0] - m_recededArea[k]) - expected;
    if (IsFaster(static_cast<float>(k) * excess, k, BackgroundLimit(k - 1))) start = k - 1;
  }
  return start;
}

// Confirms an alarm by the growth of the whole history, in which what came before the alarm's two frames counts twice.
bool CameraMotion::ConfirmGrowth() const {
  const int count = m_foregroundChange.Count();
  int64_t growth = 0;
  for (int k = 0; k < count; ++k)
    growth += m_foregroundChange[k];
  for (int k = 2; k < count; ++k) {
    growth += m_foregroundChange[k];
    if (IsFaster(static_cast<float>((k + 1) * growth), k + 1, ForegroundLimit(k))) return true;
  }
  return false;
}

bool CameraMotion::ConfirmRecession(float expected) const {
  for (int k = 1; k < m_recededArea.Count() && m_recededArea[k] != 0; ++k) {
    const int64_t increase = m_recededArea[0] - m_recededArea[1];
    const float excess = static_cast<float>(increase - m_recededArea[k]) - expected;
    if (IsFaster(static_cast<float>(k) * excess, k, BackgroundLimit(k - 1))) return true;
  }
  return false;
}

float CameraMotion::ExpectedRecession() const {
  float area = 0;
  // Area learnt a frame ago excuses about a third of itself: 1 m2 then lowers the present excess
  // by 0.337 m2.
  for (int k = 0; k < m_learnedArea.Count(); ++k)
    area += static_cast<float>(m_learnedArea[k]) * LearnedWeights[k];
  return area;
}

// A clock that stands still or goes back says nothing about speed.
bool CameraMotion::IsFaster(float area, int framesBack, int limit) const {
  // The unsigned difference wraps when the clock goes back; as a signed number it is negative and
  // fails the test below.
  const auto microseconds = static_cast<int64_t>(m_timestamps[0] - m_timestamps[framesBack]);
  return microseconds > 0 && area / (static_cast<float>(microseconds) * 1e-6f) > static_cast<float>(limit);
}
