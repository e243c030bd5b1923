/*
 * Judges from the scatter of a hand's recent positions whether it has moved about. Run walks back
 * from the newest slot, gathers the filled positions and compares their standard deviation with
 * the configured minimum, so the path taken plays no part. A success is reported as a completed
 * intermediate stage, not as a recognized gesture.
 */
#include "HandAnalysis/Gestures/ZorMovingHandCandidateGestureRecognizer.h"

#include <cmath>

#include "SensorUtilities/Geometry/LineFit.h"
#include "SensorUtilities/Settings/SettingsTable.h"

namespace {

constexpr Setting<MovingHandSettings> MovingHandSettingsTable[] = {
    {"MinFrameForMotionGesture", &MovingHandSettings::minFrames},
    {"MaxFrameForMotionGesture", &MovingHandSettings::maxFrames},
    {"StdThresholdMotionGesture", &MovingHandSettings::minSpread},
};

}  // namespace

void ZorMovingHandCandidateGestureRecognizer::ReadConfig(const std::string& path) {
  ReadSettings(path, ConfigSection, MovingHandSettingsTable, m_settings);
}

GestureReport ZorMovingHandCandidateGestureRecognizer::Run(ZorFocusGestureTrajectory& trajectory, uint32_t frameId,
                                                           bool withForearm, bool) {
  if (!withForearm || frameId != trajectory.LastFrame()) return {};

  LineFitAccumulator positions;
  uint32_t lastFrameId = frameId;
  int slot = trajectory.NewestSlot();
  for (int i = 0; i < ZoTrajectory::Length && positions.count <= m_settings.maxFrames; ++i) {
    const TrajectoryPoint& point = trajectory[slot];
    slot = ZoTrajectory::Before(slot);
    if (point.IsEmpty()) continue;
    // Frame numbers may only fall on the way back; a rise voids the whole answer.
    if (point.frameId > lastFrameId) return {};
    lastFrameId = point.frameId;
    positions.AddPoint(point.position);
  }
  if (positions.count < m_settings.minFrames) return {};

  const auto [v1, v2, v3] = ZoPrincipalAxes::Compute(positions).variances;
  // Jumps between 0 and 170 mm spread by about 85 mm and pass the default of 80. The negated
  // comparison turns away NaN too.
  if (!(std::sqrt(v1 + v2 + v3) > m_settings.minSpread)) return {};
  return {GestureEventStatus::IntermediateStageCompleted, trajectory.Newest().position};
}
