/*
 * Recognizes a swipe once it is over, by working back from the newest frame. The closing rest
 * gives the slot at which the straight movement must end, the movement gives the line for finding
 * its turning point, and a second rest is looked for there. If one step fails, Run reports nothing
 * and leaves the trajectory as it is.
 */
#include "HandAnalysis/Gestures/ZorSwipeGestureRecognizer.h"

#include "SensorUtilities/Reports/Log.h"
#include "SensorUtilities/Settings/SettingsTable.h"

namespace {

constexpr Setting<SwipeSettings> SwipeSettingsTable[] = {{"MovementLength", &SwipeSettings::movementLength, 1}};

}  // namespace

GestureType ZorSwipeGestureRecognizer::GetGestureType() const {
  if (m_direction.X == 1) return GestureType::SwipePlusX;
  if (m_direction.X == -1) return GestureType::SwipeMinusX;
  return GestureType::Unknown;
}

void ZorSwipeGestureRecognizer::ReadConfig(const std::string& path) {
  ZorStraightLinesGestureRecognizer::ReadConfig(path);
  ReadSettings(path, ConfigSection, SwipeSettingsTable, m_settings);
}

// From the newest frame back: the hand rests, had moved along the direction, and had rested before that.
GestureReport ZorSwipeGestureRecognizer::Run(ZorFocusGestureTrajectory& trajectory, uint32_t, bool, bool) {
  constexpr float MaxVelocity = 800.0f;  // mm per second
  const int newest = trajectory.NewestSlot();
  // Keeps the position, which is still needed after the trajectory has been cleared.
  const GestureReport nothing = {GestureEventStatus::Nothing, trajectory[newest].position};

  const std::optional<Pause> end = DetectPause(trajectory, newest, MaxVelocity, {}, m_direction);
  if (!end) return nothing;
  const std::optional<Movement> swipe = FindStraightLine(trajectory, end->startSlot, Heading::Along(m_direction),
                                                         static_cast<float>(m_settings.movementLength));
  if (!swipe) return nothing;
  const TurningPoint start = FindPause(trajectory, end->startSlot, swipe->line);
  if (!start.IsSlow(m_lineSettings.restingVelocityRatio)) return nothing;
  // After the turning point only speed along the swipe counts; before it, movement in every
  // direction does.
  if (!DetectPause(trajectory, start.slot, start.maxVelocity, swipe->line.direction, {})) return nothing;

  trajectory.Print(GestureLogMask);
  LogLine(GestureLogMask, XN_LOG_VERBOSE) << "Detected swipe, direction " << m_direction << ". Reseting candidate\n";
  // Otherwise the next frame could find the same swipe again.
  trajectory.Clear();
  return {GestureEventStatus::Recognized, nothing.position};
}
