/*
 * Keeps a hand's positions in a ring by frame number and derives velocities from neighbouring
 * points. For each frame AddPoint fills the slot, and UpdateVelocity then works from it and also
 * corrects the velocity of the point before. AddPoint leaves the slot's former velocity in place,
 * so the second call has to come before that velocity is read.
 */
#include "HandAnalysis/Trajectories/ZoTrajectory.h"

#include <algorithm>

#include "HandAnalysis/Trajectories/FittedTrajectory.h"
#include "SensorUtilities/Geometry/Vector3.h"
#include "SensorUtilities/Reports/Log.h"

void ZoTrajectory::AddPoint(const XnPoint3D& position, uint32_t frameId, int64_t timestamp) {
  // Frames may be missing. What their slots still hold is older than the ring is long.
  for (TrajectoryPoint& point : m_points)
    if (point.frameId + Length <= frameId) point.frameId = 0;

  TrajectoryPoint& point = m_points[SlotOf(frameId)];
  point.position = position;
  point.frameId = frameId;
  point.timestamp = timestamp;
  m_nLastFrame = frameId;
  if (m_nStartFrame == NoFrame) m_nStartFrame = frameId;
}

void ZoTrajectory::UpdateVelocity(uint32_t frameId) {
  const int slot = SlotOf(frameId);
  // With four frames missed, frame 15 steps back over 14 to 11 and finds 10. With five missed the
  // search ends on an empty slot, and the velocity stays unknown.
  int previous = Before(slot);
  for (int missing = 0; m_points[previous].IsEmpty() && missing < FittedTrajectory::MaxMissingFrames; ++missing)
    previous = Before(previous);

  TrajectoryPoint& to = m_points[slot];
  TrajectoryPoint& from = m_points[previous];
  // Two frames may carry the same time.
  if (from.IsEmpty() || from.timestamp == to.timestamp) {
    to.velocity = TrajectoryPoint().velocity;
    return;
  }
  to.velocity = (to.position - from.position) / ElapsedSeconds(from.timestamp, to.timestamp);
  // The earlier point now has a neighbour on both sides and gets the mean: 1000 and then 0 mm/s
  // give 500. A second call for the same frame would average once more.
  if (from.velocity.X != TrajectoryPoint::UnknownSpeed) from.velocity = (from.velocity + to.velocity) * 0.5f;
}

void ZoTrajectory::Clear() {
  m_points.fill({});
  m_nStartFrame = m_nLastFrame = NoFrame;
}

void ZoTrajectory::Print(const char* mask) const {
  if (!xnLogIsEnabled(mask, XN_LOG_VERBOSE)) return;
  LogLine(mask, XN_LOG_VERBOSE) << "Trajectory printout: ";
  // After Clear this is NoFrame; no point lowers it, and the loop over the frames does not run.
  uint32_t first = m_nLastFrame;
  for (const TrajectoryPoint& point : m_points)
    if (!point.IsEmpty()) first = std::min(first, point.frameId);
  for (uint32_t frameId = first; frameId < m_nLastFrame; ++frameId) {
    const TrajectoryPoint& point = m_points[SlotOf(frameId)];
    LogLine(mask, XN_LOG_VERBOSE) << "I: " << SlotOf(frameId) << " F: " << point.frameId << " Pos: " << point.position
                                  << ", Velocity: " << point.velocity << "\t";
  }
  LogLine(mask, XN_LOG_VERBOSE) << "\n";
}
