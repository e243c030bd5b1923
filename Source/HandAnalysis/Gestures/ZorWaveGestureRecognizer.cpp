/*
 * Recognizes waves in one of two ways, chosen at each call. The direct method walks back through
 * the trajectory, collects the slots where the hand turned round in x, and then demands that the
 * path since the oldest turn follows one parabola and that the half cycles between the turns are
 * alike. The robust method follows the extrema of the trajectory's analysis and reports stages on
 * the way. Both keep their stage in the trajectory's progress entry for waves, so it outlasts the
 * call, and both clear the trajectory once a wave is recognized.
 */
#include "HandAnalysis/Gestures/ZorWaveGestureRecognizer.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "HandAnalysis/Gestures/WaveGestureRecognizer.h"
#include "SensorUtilities/Reports/Log.h"
#include "SensorUtilities/Settings/SettingsTable.h"

namespace {

constexpr Setting<WaveSettings> WaveSettingsTable[] = {
    {"WaveMinNumberOfFlips", &WaveSettings::minFlips, 0},
    {"WaveMinLength", &WaveSettings::minLength},
    {"WaveMaxDeviationFromMeanCycleLength", &WaveSettings::maxLengthDeviation},
};

// A search that reaches this many flips is given up before their number is compared with minFlips,
// so minFlips has an effect only below it.
constexpr int MaxFlips = 10;
constexpr const char* TooShort = "Reached end of trajectory, less than MIN_NUM_FRAMES_FOR_WAVE_GESTURE frames\n";

// Whether the newest slots hold one history, and not an older one behind its start.
bool HasHistory(const ZoTrajectory& trajectory) {
  // Going back in time the frame ids must fall; a higher one belongs to older data. Ids 50, 49, 47
  // pass, while 50, 49, 80 fail at 80. Empty slots are skipped and do not count against the
  // history.
  constexpr int MinSlots = 19;
  uint32_t lastFrameId = ZoTrajectory::NoFrame;
  int slot = trajectory.NewestSlot();
  for (int i = 0; i < MinSlots; ++i, slot = ZoTrajectory::Before(slot)) {
    if (trajectory[slot].IsEmpty()) continue;
    if (trajectory[slot].frameId > lastFrameId) return false;
    lastFrameId = trajectory[slot].frameId;
  }
  return true;
}

// The slots at which the hand changed its direction along x, newest first.
struct Flips {
  BoundedList<int, MaxFlips> slots;
  XnPoint3D center = {0, 0, 0};  // of the hand since
};

// Between two flips the hand must have been fast, and have gone on in one direction for a moment.
std::optional<Flips> FindFlips(const ZoTrajectory& trajectory, int wanted) {
  // Nothing is returned for a broken history or for too many flips. Too few flips are still
  // returned, and the caller judges them.
  constexpr int MaxSlots = 59;
  constexpr float MinSpeed = 350.0f;  // mm per second
  Flips flips;
  int points = 0;
  // Cleared by a flip and set again once two points agree in direction. Speed counts only while it
  // is set, so jitter around a turning point can't add a second flip. It starts out set because no
  // flip precedes the newest points.
  bool isArmed = true;
  bool wasFast = false;
  int newer = trajectory.NewestSlot();  // the two points that were looked at before
  int newest = newer;

  int slot = newer;
  for (int i = 0; i < MaxSlots; ++i, slot = ZoTrajectory::Before(slot)) {
    const TrajectoryPoint& point = trajectory[slot];
    if (point.IsEmpty()) continue;
    if (point.frameId > trajectory[newer].frameId) {
      LogLine(GestureLogMask, XN_LOG_VERBOSE) << TooShort;
      return {};
    }
    if (isArmed && Length(point.velocity) > MinSpeed) wasFast = true;
    // The point is compared with the one two places newer, and a flip is put at the point between
    // them. A velocity of zero in x counts as a change of direction too, but only after a fast
    // stretch.
    if (trajectory[newest].velocity.X * point.velocity.X > 0) {
      isArmed = true;
    } else if (wasFast) {
      flips.slots.Add(newer);
      wasFast = isArmed = false;
      if (flips.slots.Count() == MaxFlips) {
        trajectory.Print(GestureLogMask);
        LogLine(GestureLogMask, XN_LOG_VERBOSE) << "Wave detector failre: Too many velocity changes\n";
        return {};
      }
      if (flips.slots.Count() >= wanted) break;
    }
    // The break above comes first, so the point that revealed the last wanted flip stays out of
    // the mean. With fewer flips the loop goes on, and the mean covers all points looked at.
    flips.center += point.position;
    ++points;
    newest = newer;
    newer = slot;
  }
  if (points > 0) flips.center /= static_cast<float>(points);
  return flips;
}

// How far the hand was from one parabola y(x) since a slot. The largest distance is left out.
struct ArcError {
  float sum = 0;
  int points = 0;
  float maxVelocity = 0;
};

// Walks forward from the slot to the newest one, so the slot must lie in the history that ends
// there. Distances are taken along y at the point's x, not at right angles to the curve.
ArcError MeasureArc(const ZoTrajectory& trajectory, int from) {
  constexpr float Scale = 0.01f;
  std::array<float, ZoTrajectory::Length> x, y;
  ArcError error;
  for (int slot = from;; slot = ZoTrajectory::After(slot)) {
    const TrajectoryPoint& point = trajectory[slot];
    if (!point.IsEmpty()) {
      x[error.points] = point.position.X;
      y[error.points++] = point.position.Y;
      if (point.HasVelocity()) error.maxVelocity = std::max(error.maxVelocity, Length(point.velocity));
    }
    if (slot == trajectory.NewestSlot()) break;
  }
  const AxisParabola arc = AxisParabola::Fit(std::span(x).first(error.points), std::span(y).first(error.points), Scale);
  float largest = 0;
  for (int i = 0; i < error.points; ++i) {
    const float distance = std::abs(arc.At(x[i]) - y[i]);
    error.sum += distance;
    largest = std::max(largest, distance);
  }
  // One stray point must not spoil a good fit: distances of 2, 3 and 40 mm give a sum of 5.
  error.sum -= largest;
  return error;
}

}  // namespace

void ZorWaveGestureRecognizer::ReadConfig(const std::string& path) {
  ReadSettings(path, ConfigSection, WaveSettingsTable, m_settings);
}

GestureReport ZorWaveGestureRecognizer::Run(ZorFocusGestureTrajectory& trajectory, uint32_t frameId, bool,
                                            bool useRobust) {
  LogLine(GestureLogMask, XN_LOG_VERBOSE) << "ZorWaveGestureRecognizer::Run, Frame ID " << frameId << "\n";
  return useRobust ? RunRobust(trajectory, frameId) : RunDirect(trajectory);
}

// The report starts with the stage kept from the last call, and each later step may replace it, so
// the last one to enter a stage wins. Detect is asked in any case; a wave needn't have passed
// through the stages to be recognized.
GestureReport ZorWaveGestureRecognizer::RunRobust(ZorFocusGestureTrajectory& trajectory, uint32_t frameId) const {
  using enum GestureEventStatus;
  constexpr float MaxTimeInProgress = 1.0f;  // seconds
  const TrajectoryAnalysis& analysis = trajectory.Analysis();
  const std::span<const TrajectoryExtremum> extrema = analysis.XExtrema();
  const int extremaCount = static_cast<int>(extrema.size());
  const int64_t now = analysis.LastTimestamp();
  const WaveGestureRecognizer wave(analysis);

  GestureProgress& progress = trajectory.Progress(GestureType::Wave);
  GestureReport report = {progress.status, analysis.LastPosition()};
  const auto enter = [&](GestureEventStatus status, int64_t time, bool ready) {
    progress.status = report.status = status;
    progress.time = time;
    progress.ready = ready;
  };

  if (extremaCount > 2 && extremaCount > progress.turns) {
    if (wave.IsWaveCandidate()) {
      enter(IntermediateStageCompleted, now, false);
      report.position = extrema.back().position;
    } else {
      enter(Nothing, 0, false);
    }
  } else if (!progress.ready && (report.status == InProgress || report.status == IntermediateStageCompleted) &&
             wave.HasLeftExtremum()) {
    // Entering with ready set keeps this stage from being entered again until another stage resets
    // it.
    enter(ReadyForNextIntermediateStage, now, true);
  }
  // Kept even when the count falls, so that the next turn is noticed: after a drop from 5 to 3, a
  // fourth extremum counts as new.
  progress.turns = extremaCount;

  if (progress.status == InProgress) {
    if (ElapsedSeconds(progress.time, now) > MaxTimeInProgress) enter(Nothing, 0, false);
  } else if (const std::optional<XnPoint3D> position = wave.CheckProgress()) {
    enter(InProgress, now, false);
    report.position = *position;
  }

  const std::optional<XnPoint3D> center = wave.Detect();
  if (!center) return report;
  // Logged before the trajectory is cleared, as the analysis describes its points.
  LogLine(GestureLogMask, XN_LOG_VERBOSE)
      << "ZorWaveGestureRecognizer::Run, Frame ID " << frameId << "\nFittedTrajectory " << analysis;
  trajectory.Clear();
  progress.status = Recognized;
  return {Recognized, *center};
}

std::optional<ZorWaveGestureRecognizer::MeanCycle> ZorWaveGestureRecognizer::CheckHalfCycles(
    const ZoTrajectory& trajectory, std::span<const int> flips) const {
  constexpr float MaxTimeDeviation = 0.07f;  // seconds
  constexpr float MaxShortShare = 0.4f;
  struct HalfCycle {
    float time;
    XnVector3D step;
  };
  BoundedList<HalfCycle, MaxFlips> halfCycles;
  MeanCycle mean;
  // The flips come newest first, so k is the earlier end of a half cycle and k - 1 the later. Two
  // flips at least are needed for the means below; RunDirect ensures that when minFlips is 2 or
  // more.
  for (std::size_t k = 1; k < flips.size(); ++k) {
    const TrajectoryPoint& from = trajectory[flips[k]];
    const TrajectoryPoint& to = trajectory[flips[k - 1]];
    const HalfCycle halfCycle = {ElapsedSeconds(from.timestamp, to.timestamp), to.position - from.position};
    halfCycles.Add(halfCycle);
    mean.time += halfCycle.time;
    mean.length += Length(halfCycle.step);
  }
  mean.time /= static_cast<float>(halfCycles.Count());
  mean.length /= static_cast<float>(halfCycles.Count());

  const auto reject = [&](const auto&... text) {
    trajectory.Print(GestureLogMask);
    (LogLine(GestureLogMask, XN_LOG_VERBOSE) << ... << text) << "\n";
    return std::nullopt;
  };
  // Long swings may vary more: a mean of 250 mm allows 125 mm, while a mean of 80 mm gives only
  // 40, so the setting's 50 mm applies.
  const float maxLengthDeviation =
      std::max(static_cast<float>(m_settings.maxLengthDeviation), std::trunc(mean.length / 2));
  int shortOnes = 0;
  for (const auto& [time, step] : halfCycles) {
    const float length = Length(step);
    if (std::abs(mean.time - time) > MaxTimeDeviation)
      return reject("Found ", flips.size(), " velocity flips, but they do not have a constant frequency");
    // Neither y nor z may change by more than x does. A step without any x but with some height
    // divides to infinity and is rejected too.
    if (std::abs(step.Y / step.X) > 1 || std::abs(step.Z / step.X) > 1)
      return reject("Movement is not mainly in X, vCurrentCycle=", step);
    if (std::abs(mean.length - length) > maxLengthDeviation)
      return reject("Found ", flips.size(), " velocity flips, but they deviate from mean cycle length");
    // The share is taken of the flips, one more than the half cycles. With 4 flips one short half
    // cycle gives 0.25 and passes, two give 0.5 and fail. The count only grows, so rejecting early
    // changes no result.
    shortOnes += static_cast<float>(m_settings.minLength) > length;
    if (static_cast<float>(shortOnes) / static_cast<float>(flips.size()) > MaxShortShare)
      return reject("Found ", flips.size(), " velocity flips, but the min cycle length was not reached");
  }
  return mean;
}

GestureReport ZorWaveGestureRecognizer::RunDirect(ZorFocusGestureTrajectory& trajectory) const {
  using enum GestureEventStatus;
  constexpr float MaxArcError = 15.0f;  // mm
  GestureEventStatus& status = trajectory.Progress(GestureType::Wave).status;
  // Resetting the stage first means that each early return below leaves it at Nothing.
  const GestureEventStatus previous = std::exchange(status, Nothing);

  if (!HasHistory(trajectory)) {
    LogLine(GestureLogMask, XN_LOG_VERBOSE) << TooShort;
    return {};
  }
  const std::optional<Flips> flips = FindFlips(trajectory, m_settings.minFlips);
  // With minFlips at 4, two flips are dropped here, three make the intermediate stage and four a
  // wave.
  if (!flips || flips->slots.Count() <= m_settings.minFlips / 2) return {};
  const int flipCount = flips->slots.Count();

  const ArcError arc = MeasureArc(trajectory, flips->slots[flipCount - 1]);
  if (arc.sum / static_cast<float>(arc.points) > MaxArcError) {
    trajectory.Print(GestureLogMask);
    LogLine(GestureLogMask, XN_LOG_VERBOSE)
        << "Fit to parabola not good enough, fSumAbsDiffs=" << arc.sum / static_cast<float>(arc.points) << "\n";
    return {};
  }
  const std::optional<MeanCycle> mean =
      CheckHalfCycles(trajectory, std::span(flips->slots.begin(), flips->slots.end()));
  if (!mean) return {};

  trajectory.Print(GestureLogMask);
  if (flipCount < m_settings.minFlips) {
    status = IntermediateStageCompleted;
    // The stage is kept while it lasts but reported only when it is entered; a call that fails in
    // between lets it be reported again.
    return {previous == IntermediateStageCompleted ? Nothing : IntermediateStageCompleted, flips->center};
  }
  LogLine(GestureLogMask, XN_LOG_VERBOSE)
      << "Gesture detected. Mean AbsDiff from parabola=" << arc.sum / static_cast<float>(arc.points - 1)
      << ", Mean cycle length = " << mean->length << ", Mean cycle time = " << mean->time
      << ", fMaxVelocity = " << arc.maxVelocity << "\n";
  LogLine(GestureLogMask, XN_LOG_VERBOSE) << "Reseting candidate\n";
  trajectory.Clear();
  status = Recognized;
  return {Recognized, flips->center};
}
