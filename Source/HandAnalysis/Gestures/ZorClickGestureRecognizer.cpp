/*
 * Recognises a click, which is a push, a short rest and a return, by one of two methods that the
 * caller picks with each call. The direct method searches the stored points backwards from the
 * newest, so it finds a click once the hand is on its way back. The robust method reports stages
 * as the hand moves, but takes the click itself from a search that does not depend on them. Both
 * keep their progress in the trajectory and clear it after a click.
 */
#include "HandAnalysis/Gestures/ZorClickGestureRecognizer.h"

#include <algorithm>

#include "HandAnalysis/Gestures/PushGestureRecognizer.h"
#include "SensorUtilities/Reports/Log.h"
#include "SensorUtilities/Settings/SettingsTable.h"

namespace {

constexpr Setting<ClickSettings> ClickSettingsTable[] = {
    {"GesturePointingLocation", &ClickSettings::pointingLocation},
    {"MovementLength", &ClickSettings::movementLength, 1},
};

}  // namespace

void ZorClickGestureRecognizer::ReadConfig(const std::string& path) {
  ZorStraightLinesGestureRecognizer::ReadConfig(path);
  ReadSettings(path, ConfigSection, ClickSettingsTable, m_settings);
}

GestureReport ZorClickGestureRecognizer::Run(ZorFocusGestureTrajectory& trajectory, uint32_t frameId, bool,
                                             bool useRobust) {
  LogLine(GestureLogMask, XN_LOG_VERBOSE) << "ZorClickGestureRecognizer::Run, Frame ID " << frameId << "\n";
  return useRobust ? RunRobust(trajectory, frameId) : RunDirect(trajectory);
}

// From the newest movement back: the hand returned, had rested before, and had pushed before that.
GestureReport ZorClickGestureRecognizer::RunDirect(ZorFocusGestureTrajectory& trajectory) const {
  using enum GestureEventStatus;
  const int newest = trajectory.NewestSlot();
  const XnPoint3D position = trajectory[newest].position;
  const XnPoint3D& target = m_settings.pointingLocation;
  const float length = static_cast<float>(m_settings.movementLength);
  GestureEventStatus& status = trajectory.Progress(GestureType::Click).status;

  const std::optional<Movement> back = FindStraightLine(trajectory, newest, Heading::AwayFrom(target), length);
  if (!back) {
    if (trajectory[newest].IsEmpty()) return {Nothing, position};
    const bool isPushing = FindStraightLine(trajectory, newest, Heading::Towards(target), length).has_value();
    // The stored status lasts as long as the push, but only its first frame is reported: a push
    // seen in 5 frames on end gives one IntermediateStageCompleted and then Nothing 4 times.
    const bool isNew = isPushing && status != IntermediateStageCompleted;
    status = isPushing ? IntermediateStageCompleted : Nothing;
    return {isNew ? IntermediateStageCompleted : Nothing, position};
  }

  const TurningPoint turn = FindPause(trajectory, newest, back->line);
  if (!turn.IsSlow(m_lineSettings.restingVelocityRatio)) return {Nothing, position};
  const XnVector3D& direction = back->line.direction;
  const std::optional<Pause> pause = DetectPause(trajectory, turn.slot, turn.maxVelocity, direction, -direction);
  if (!pause) return {Nothing, position};
  const std::optional<Movement> push = FindStraightLine(trajectory, pause->startSlot, Heading::Towards(target), length);
  if (!push) {
    status = Nothing;
    return {Nothing, position};
  }
  if (!CheckPushOrientation(trajectory, push->startSlot)) return {Nothing, position};

  trajectory.Print(GestureLogMask);
  LogLine(GestureLogMask, XN_LOG_VERBOSE) << "Reseting candidate\n";
  // Keeps the next frames from finding the same movements again. The status is set afterwards, so
  // it holds whatever Clear does to it.
  trajectory.Clear();
  status = Recognized;
  return {Recognized, position};
}

// A hand that points forward is seen as high as it is wide. Not checked when the ring begins anew in between.
bool ZorClickGestureRecognizer::CheckPushOrientation(const ZoTrajectory& trajectory, int pushStart) {
  constexpr float MinHeightToWidth = 0.85f;
  constexpr int MaxBadFrames = 3;
  float maxVelocity = 0;
  int badFrames = 0;
  // If the push starts at a higher slot than the newest, the body never runs and the push passes.
  for (int slot = pushStart; slot <= trajectory.NewestSlot(); ++slot) {
    const TrajectoryPoint& point = trajectory[slot];
    if (point.HasVelocity()) maxVelocity = std::max(maxVelocity, Length(point.velocity));
    // A hand 150 wide and 100 high has a ratio of 0.67 and counts as flat. Three such frames are
    // let pass, the fourth rejects the push.
    badFrames += point.size.height / point.size.width < MinHeightToWidth;
  }
  if (badFrames > MaxBadFrames) {
    LogLine(GestureLogMask, XN_LOG_VERBOSE) << "Bad orientation during: " << badFrames << " frames.\n";
    trajectory.Print(GestureLogMask);
    return false;
  }
  LogLine(GestureLogMask, XN_LOG_VERBOSE) << "Gesture detected, fMaxVelocity = " << maxVelocity << "\n";
  return true;
}

GestureReport ZorClickGestureRecognizer::RunRobust(ZorFocusGestureTrajectory& trajectory, uint32_t frameId) const {
  using enum GestureEventStatus;
  constexpr float MaxTimeInProgress = 1.0f;  // seconds
  TrajectoryAnalysis& analysis = trajectory.Analysis();
  GestureProgress& progress = trajectory.Progress(GestureType::Click);
  // Over after one frame: only a change is reported, and another click may follow without a stage in between.
  if (progress.status == Recognized) progress.status = Nothing;
  const GestureEventStatus previous = progress.status;
  const int64_t now = analysis.LastTimestamp();
  GestureReport report = {previous, analysis.LastPosition()};
  const auto enter = [&](GestureEventStatus status) {
    progress.status = report.status = status;
    progress.time = now;
  };

  const PushGestureRecognizer push(analysis);
  // Follows the return while InProgress, otherwise a push. Each movement found moves pushZ to the
  // current depth, so the next one has to go on from there.
  const auto [isMoving, isDeep] = push.TrackPush(previous != InProgress, static_cast<float>(progress.pushZ));
  if (isMoving) {
    progress.pushZ = static_cast<int32_t>(analysis.LastPosition().Z);
    enter(IntermediateStageCompleted);
  }
  // Reported once per push, as "ready" stays set until the next push has ended. It needs the stage
  // of an earlier frame, so it cannot come in the frame that first sees the push.
  if (isDeep && !progress.ready && previous == IntermediateStageCompleted) {
    progress.ready = true;
    enter(ReadyForNextIntermediateStage);
  }

  // While InProgress no new push end is looked for, so the time of the first one stands and the
  // limit of one second can run out.
  if (progress.status == InProgress) {
    if (ElapsedSeconds(progress.time, now) > MaxTimeInProgress) {
      progress.status = Nothing;
      progress.time = 0;
    }
  } else if (const std::optional<XnPoint3D> start = push.CheckPushStart()) {
    enter(InProgress);
    progress.pushZ = static_cast<int32_t>(start->Z);
    progress.ready = false;
    report.position = *start;
  }

  if (trajectory.IsLost()) analysis.Finish();  // after which "push" is out of date
  // Built anew because the first recognizer took its view of the turning points before Finish. A
  // click counts whatever stage was reached, even none.
  const std::optional<XnPoint3D> click = PushGestureRecognizer(analysis).Detect();
  if (!click) return report;
  LogLine(GestureLogMask, XN_LOG_VERBOSE)
      << "ZorClickGestureRecognizer::Run, Frame ID " << frameId << " GestureDetected: Position: " << *click << "\n";
  trajectory.Clear();
  progress.status = Recognized;
  return {Recognized, *click};
}
