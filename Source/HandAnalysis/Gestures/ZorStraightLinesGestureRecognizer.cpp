/*
 * Finds straight movements, turning points and rests by walking back through a trajectory, whose
 * slots form a ring. FindStraightLine gathers a few well separated points, fits a line to them,
 * checks its direction and spread, and then follows the older positions until the movement is long
 * enough. A derived recognizer can pass the line it gets to FindPause, and the slot and top speed
 * found there to DetectPause. The searches change neither the trajectory nor the recognizer; they
 * hand results on as slot numbers, which hold only as long as the trajectory keeps its contents.
 */
#include "HandAnalysis/Gestures/ZorStraightLinesGestureRecognizer.h"

#include <algorithm>
#include <cmath>

#include "HandAnalysis/Trajectories/MovementLine.h"
#include "SensorUtilities/Reports/Log.h"
#include "SensorUtilities/Settings/SettingsTable.h"

namespace {

// Five points with four gaps of at least 30 mm make a stretch of 120 mm or more along the heading.
constexpr int MinPoints = 5;               // of a straight movement
constexpr float MinPointDistance = 30.0f;  // mm between them
constexpr float MaxPauseSize = 100.0f;     // mm

// MaxAllowedAngleCos sets a lower bound: CheckLine rejects cosines below it, since a smaller
// cosine means a wider angle.
constexpr Setting<StraightLineSettings> StraightLineSettingsTable[] = {
    {"MaxAllowedSTDForLine", &StraightLineSettings::maxSpread},
    {"MaxAllowedDeviationFromLine", &StraightLineSettings::maxDeviation},
    {"MaxAllowedAngleCos", &StraightLineSettings::minAngleCos},
    {"MinDistForBackwardsMovement", &StraightLineSettings::minBackwardStep},
    {"MinThresholdOnVelocity", &StraightLineSettings::restingVelocityRatio},
};

// The cosine between two directions as seen along an axis; 1 when the expected one has no extent in that view.
float ViewCos(float expectedU, float expectedV, float u, float v) {
  constexpr float Epsilon = 1e-8f;
  const float expectedLength = std::hypot(expectedU, expectedV);
  // A heading straight along X has no extent in the side view, Y against Z, so that view sets no
  // limit.
  if (expectedLength <= Epsilon) return 1;
  const float length = std::hypot(u, v);
  if (length <= Epsilon) return expectedU / expectedLength;
  return (expectedU * u + expectedV * v) / (expectedLength * length);
}

}  // namespace

// With a target the direction depends on the position: from x = 100 to a target at x = 300 it is
// +X, and away from it -X. A fixed direction is returned unchanged, so it must have unit length
// for distances along it to come out in mm.
XnVector3D Heading::From(const XnPoint3D& position) const {
  return m_fSign == 0 ? m_vector : Normalize3((m_vector - position) * m_fSign);
}

void ZorStraightLinesGestureRecognizer::ReadConfig(const std::string& path) {
  ReadSettings(path, ConfigSection, StraightLineSettingsTable, m_lineSettings);
}

std::optional<ZorStraightLinesGestureRecognizer::Movement> ZorStraightLinesGestureRecognizer::FindStraightLine(
    const ZoTrajectory& trajectory, int endSlot, const Heading& heading, float length) const {
  if (trajectory[endSlot].IsEmpty()) return {};
  const std::optional<Stretch> stretch = CollectStretch(trajectory, endSlot, heading);
  if (!stretch) return {};

  MovementLine fit = FitLine(stretch->points);
  // A fitted line has no inherent sense, so it is turned to run from the oldest point to the
  // newest; the angle check relies on that.
  if (Dot(stretch->newest - stretch->oldest, fit.line.direction) < 0) fit.line.direction = -fit.line.direction;
  // Progress is measured along this expected line, sideways deviation from the fitted one. Both
  // pass through the same origin.
  const Line3D<float> expected = {fit.line.origin, heading.From(fit.line.origin)};
  const std::optional<LineQuality> quality = CheckLine(trajectory, fit, expected.direction);
  if (!quality) return {};

  const std::optional<int> start =
      FindStartOfMovement(trajectory, endSlot, *stretch, fit.line, expected, length, *quality);
  if (!start) return {};
  return Movement{*start, fit.line};
}

std::optional<ZorStraightLinesGestureRecognizer::Stretch> ZorStraightLinesGestureRecognizer::CollectStretch(
    const ZoTrajectory& trajectory, int endSlot, const Heading& heading) const {
  Stretch stretch;
  XnVector3D expected;
  // Makes a slot the end of the movement and drops the points gathered so far. The heading is
  // taken anew, as the direction to a target changes with the position.
  const auto startAt = [&](int slot) {
    const XnPoint3D& position = trajectory[slot].position;
    stretch.points.Reset();
    stretch.points.AddPoint(position);
    stretch.oldest = stretch.newest = position;
    stretch.measureFrom = slot;
    expected = heading.From(position);
  };
  startAt(endSlot);

  int slot = endSlot;
  for (int i = 1; i < m_nFramesToScan; ++i) {
    slot = ZoTrajectory::Before(slot);
    const TrajectoryPoint& point = trajectory[slot];
    if (point.IsEmpty()) continue;
    // Going back from the end slot, frame numbers are lower until the walk has gone round the ring
    // and meets frames newer than the end. Those are no part of the past.
    if (point.frameId > trajectory[endSlot].frameId) {
      LogLine(GestureLogMask, XN_LOG_VERBOSE)
          << "Reached end of trajectory, no MIN_NUM_FRAMES_FOR_STRAIGHT_LINE frames along line\n";
      return {};
    }
    // Positive when the older point lies behind, as in a forward movement. With heading +X and the
    // oldest point at x = 200, a point at 165 gives 35 and is taken, one at 180 gives 20 and is
    // passed over, and one at 210 gives -10, a step back.
    const float step = Dot(expected, stretch.oldest - point.position);
    if (step >= MinPointDistance) {
      stretch.points.AddPoint(point.position);
      stretch.oldest = point.position;
      if (stretch.points.count == MinPoints) return stretch;
    } else if (-step > static_cast<float>(m_lineSettings.minBackwardStep)) {
      // The hand has come back since: the movement ended here, or at least is to be measured from here.
      if (stretch.points.count == 1) startAt(slot);
      stretch.measureFrom = slot;
    }
  }
  LogLine(GestureLogMask, XN_LOG_VERBOSE) << "No MIN_NUM_FRAMES_FOR_STRAIGHT_LINE frames along line\n";
  trajectory.Print(GestureLogMask);
  return {};
}

std::optional<ZorStraightLinesGestureRecognizer::LineQuality> ZorStraightLinesGestureRecognizer::CheckLine(
    const ZoTrajectory& trajectory, const MovementLine& fit, const XnVector3D& expected) const {
  const XnVector3D& direction = fit.line.direction;
  const auto [w1, w2, w3] = fit.variances;
  // The first variance lies along the line, so only the other two count as spread: 200 and 80 give
  // about 16.7 mm, just within the default of 17.
  const LineQuality quality = {std::sqrt(w2 + w3), ViewCos(expected.X, expected.Z, direction.X, direction.Z),
                               ViewCos(expected.Y, expected.Z, direction.Y, direction.Z)};

  // Both views must agree, so the worse one decides. The default of 0.85 allows about 32 degrees
  // in each.
  if (std::min(quality.cosTopView, quality.cosSideView) < m_lineSettings.minAngleCos) {
    trajectory.Print(GestureLogMask);
    LogLine(GestureLogMask, XN_LOG_VERBOSE)
        << "Direction too far than expected. Cos alpha top: " << quality.cosTopView
        << "Cos alpha side: " << quality.cosSideView << " tCurrentDirection: " << direction
        << " tExpectedDirection: " << expected << "\n";
    LogLine(GestureLogMask, XN_LOG_VERBOSE)
        << "Point intersection with sensor plane at: " << IntersectSensorPlane(fit.line).value_or(XnPoint3D{0, 0, 0})
        << "\n";
    return {};
  }
  if (quality.spread > m_lineSettings.maxSpread) {
    trajectory.Print(GestureLogMask);
    LogLine(GestureLogMask, XN_LOG_VERBOSE) << "Straight line STD too large: " << w1 << ' ' << w2 << ' ' << w3 << "\n";
    return {};
  }
  return quality;
}

// Walks back along the movement until it is long enough, over at most two outliers in a row and two steps back.
std::optional<int> ZorStraightLinesGestureRecognizer::FindStartOfMovement(const ZoTrajectory& trajectory, int endSlot,
                                                                          const Stretch& stretch,
                                                                          const Line3D<float>& line,
                                                                          const Line3D<float>& expected, float length,
                                                                          const LineQuality& quality) const {
  constexpr int MaxOutliers = 2;
  constexpr int MaxReversals = 2;
  // Length counts from the newest point of the stretch, even when the walk below starts at an
  // older slot.
  const float end = expected.Project(stretch.newest);
  float previous = end;
  int outliers = 0;
  int reversals = 0;
  int lastSlot = stretch.measureFrom;

  int slot = lastSlot;
  for (int i = 0; i < m_nFramesToScan; ++i, slot = ZoTrajectory::Before(slot)) {
    const TrajectoryPoint& point = trajectory[slot];
    if (point.IsEmpty()) continue;
    // Compared with the last accepted slot, not the end slot, so frame numbers must keep falling
    // from one accepted position to the next.
    if (point.frameId > trajectory[lastSlot].frameId) {
      trajectory.Print(GestureLogMask);
      LogLine(GestureLogMask, XN_LOG_VERBOSE) << "Reached end of trajectory\n";
      return {};
    }
    const float along = expected.Project(point.position);
    const float deviation = Distance3(point.position, line.ClosestPoint(point.position));
    const auto report = [&](const char* text, bool withOutliers = false) {
      trajectory.Print(GestureLogMask);
      LogLine log(GestureLogMask, XN_LOG_VERBOSE);
      log << text << deviation << " Point=" << point.position << " Line direction=" << line.direction
          << "InverseMovementCounter: " << reversals << " Start index: " << endSlot
          << " Start frame: " << trajectory[endSlot].frameId << " Current index: " << slot
          << " Current frame: " << point.frameId
          << " Current velocity along line: " << Dot(point.velocity, line.direction)
          << " Dist along line: " << end - along << " STD: " << quality.spread
          << " fCosAngleTopView: " << quality.cosTopView << " fCosAngleSideView: " << quality.cosSideView;
      if (withOutliers) log << " Num outliers: " << outliers;
      log << "\n";
    };

    // An outlier changes neither the previous position nor the last slot, so the next good
    // position is compared with the one before the gap. The third outlier in a row ends the
    // search.
    if (deviation > static_cast<float>(m_lineSettings.maxDeviation)) {
      if (++outliers > MaxOutliers) {
        report("No straight line: too far from line. Distance= ", true);
        return {};
      }
      report("Too far from straight line. Distance= ", true);
      continue;
    }
    outliers = 0;
    // An older position farther along than the newer one means that the hand went back in between.
    // Unlike outliers, these steps add up over the whole walk, and the third ends it. The count
    // rises only when the distance test holds, so the order of the two conditions matters.
    if (along - previous > static_cast<float>(m_lineSettings.minBackwardStep) && ++reversals > MaxReversals) {
      report("Too many inverse movements. Distance= ");
      return {};
    }
    // With the end at 500 and a length of 300, positions at 400, 420 and 190 cost one step back,
    // and the slot at 190 is returned, as 310 is more than 300.
    if (end - along > length) {
      report("Reached required distance along straight line. Distance= ");
      return slot;
    }
    previous = along;
    lastSlot = slot;
  }
  // The frames to scan ran out before the length was reached.
  return {};
}

ZorStraightLinesGestureRecognizer::TurningPoint ZorStraightLinesGestureRecognizer::FindPause(
    const ZoTrajectory& trajectory, int endSlot, const Line3D<float>& line) const {
  constexpr int MaxBadSlots = 2;
  constexpr int MaxEmptySlots = 5;
  // Until a slot fails the velocity test, the turning point is the end slot itself, with velocity
  // 0.
  TurningPoint turn{endSlot};
  float maxPerpendicular = 0;
  int badSlots = 0;
  int emptySlots = 0;
  int lastGoodSlot = endSlot;

  int next = ZoTrajectory::Before(endSlot);
  for (int i = 0; i < m_nFramesToScan && badSlots <= MaxBadSlots; ++i) {
    const int slot = next;
    next = ZoTrajectory::Before(slot);
    const TrajectoryPoint& point = trajectory[slot];
    if (point.IsEmpty()) {
      ++emptySlots;
      continue;
    }
    if (point.frameId > trajectory[lastGoodSlot].frameId) {
      LogLine(GestureLogMask, XN_LOG_VERBOSE) << "Reached end of trajectory\n";
      break;
    }
    emptySlots = 0;
    // A position without a velocity says nothing about the direction, but it still breaks a run of
    // empty slots.
    if (!point.HasVelocity()) continue;

    const float parallel = Dot(point.velocity, line.direction);
    // This is the speed beyond the part along the line, not the sideways component. At 500 mm per
    // second with 400 along the line it is 100, a ratio of 0.25, which passes the default of 0.5;
    // with 300 along the line the ratio is 0.67 and the slot fails.
    const float perpendicular = Length(point.velocity) - parallel;
    const bool opposite = parallel < 0;
    // A hand at perfect rest, 0 / 0, does not move along the line either.
    if (opposite || !(std::abs(perpendicular / parallel) <= m_lineSettings.restingVelocityRatio)) {
      LogLine(GestureLogMask, XN_LOG_VERBOSE)
          << (opposite ? "Parallel velocity at opposite direction. V_parallel = "
                       : "Perp. velocity too high. V_parallel = ")
          << parallel << " V_perp = " << perpendicular << " Point: " << point.position << " Line direction: "
          << "pt = " << line.origin << ", dir = " << line.direction << " Start index: " << endSlot
          << " Start frame: " << trajectory[endSlot].frameId << " current index: " << slot
          << " Current frame: " << point.frameId << " dMaxParallelVelocity: " << turn.maxVelocity
          << " dMaxPerpVelocity: " << maxPerpendicular << "\n";
      // Only the first slot of a failing run is kept, the one nearest to the movement. A good slot
      // ends the run, and a later run then overwrites the turning point.
      if (++badSlots == 1) {
        turn.slot = slot;
        turn.velocity = parallel;
      }
      // One slot against the line is enough, if the walk still has the steps to count it three times.
      if (opposite) next = slot;
    } else {
      badSlots = 0;
      turn.maxVelocity = std::max(turn.maxVelocity, parallel);
      maxPerpendicular = std::max(maxPerpendicular, perpendicular);
      lastGoodSlot = slot;
    }
  }
  // Three failures in a row prove that the hand came from elsewhere. More than five empty slots at
  // the end of the walk count as well, since nothing is known before them.
  turn.leftLine = badSlots > MaxBadSlots || emptySlots > MaxEmptySlots;

  LogLine(GestureLogMask, XN_LOG_VERBOSE)
      << "Pause: Reached furthermost point. Line direction: " << line.direction << " Start index: " << endSlot
      << " Start frame: " << trajectory[endSlot].frameId << " bDeviationFromLine: " << turn.leftLine
      << " iFurthestPointIndex: " << turn.slot << " Furthest point frame: " << trajectory[turn.slot].frameId
      << " Velocity ratio: " << turn.velocity / turn.maxVelocity << "\n";
  return turn;
}

std::optional<ZorStraightLinesGestureRecognizer::Pause> ZorStraightLinesGestureRecognizer::DetectPause(
    const ZoTrajectory& trajectory, int slot, float maxVelocity, const std::optional<XnVector3D>& forwardDirection,
    const std::optional<XnVector3D>& backwardDirection) const {
  constexpr float MinPauseTime = 0.03f;  // seconds, not itself enough
  const uint32_t frameId = trajectory[slot].frameId;
  Pause pause = {slot, slot};

  // Whether the hand rests between two slots, of which the first belongs to the pause.
  const auto isResting = [&](int inside, int next, int otherEnd, const std::optional<XnVector3D>& direction) {
    const TrajectoryPoint& from = trajectory[inside];
    const TrajectoryPoint& to = trajectory[next];
    if (Distance3(to.position, trajectory[otherEnd].position) > MaxPauseSize) return false;
    const XnVector3D velocity = (to.position - from.position) / ElapsedSeconds(from.timestamp, to.timestamp);
    // With a direction, drifting across it does not count as speed, though the size limit above
    // still holds. At a top speed of 800 mm per second and the default ratio, the hand rests below
    // 400.
    const float speed = direction ? std::abs(Dot(velocity, *direction)) : Length(velocity);
    return speed / maxVelocity < m_lineSettings.restingVelocityRatio;
  };

  // Both ends grow in turns, since each limits how far the other may lie away.
  int before = ZoTrajectory::Before(slot);
  int after = ZoTrajectory::After(slot);
  bool growsBack = true;
  bool growsForward = true;
  while (growsBack || growsForward) {
    // An end that has stopped never grows again. The frame tests also end the loop: once a walk
    // passes the newest or oldest slot and goes round the ring, the frame numbers lie on the wrong
    // side of the starting frame.
    growsBack = growsBack && trajectory[before].frameId < frameId;
    growsForward = growsForward && trajectory[after].frameId > frameId;
    // An empty slot does not end the rest; the next filled one is measured across the gap, over
    // the longer time.
    if (growsBack && !trajectory[before].IsEmpty()) {
      growsBack = isResting(pause.startSlot, before, pause.endSlot, backwardDirection);
      if (growsBack) pause.startSlot = before;
    }
    if (growsForward) {
      growsForward = isResting(pause.endSlot, after, pause.startSlot, forwardDirection);
      if (growsForward) pause.endSlot = after;
    }
    before = ZoTrajectory::Before(before);
    after = ZoTrajectory::After(after);
  }

  const TrajectoryPoint& start = trajectory[pause.startSlot];
  const TrajectoryPoint& end = trajectory[pause.endSlot];
  const auto report = [&](const char* text, float value) {
    LogLine(GestureLogMask, XN_LOG_VERBOSE)
        << text << value << " iStartOfPauseIndex = " << pause.startSlot << " iEndOfPauseIndex= " << pause.endSlot
        << " Line direction: " << forwardDirection.value_or(XnVector3D{0, 0, 0}) << "\n";
  };
  // A slot with no resting neighbour lasts 0 seconds and is no pause.
  const float duration = ElapsedSeconds(start.timestamp, end.timestamp);
  const float distance = Distance3(start.position, end.position);
  if (duration <= MinPauseTime || distance > MaxPauseSize) {
    if (duration <= MinPauseTime)
      report("Pause not detected. Time too short between start and end. Delta T = ", duration);
    else
      report("Pause not detected. Dist too long between start and end. Dist = ", distance);
    trajectory.Print(GestureLogMask);
    return {};
  }
  report("Pause detected. Dist = ", distance);
  return pause;
}
