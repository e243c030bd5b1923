#pragma once

#include <span>
#include <vector>

#include "HandAnalysis/Trajectories/FittedMotion.h"

// A while in which a coordinate of the hand stayed near a turning point, or near the end of what is known.
struct TrajectoryExtremum {
  // A boundary is the end of what is known, a valley the lowest value of the coordinate.
  enum Kind { Boundary, Valley, Peak };

  int64_t tStart = 0;  // microseconds
  int64_t tEnd = 0;
  XnPoint3D position = {0, 0, 0};
  Kind kind = Boundary;

  float Duration() const { return ElapsedSeconds(tStart, tEnd); }
  int64_t Middle() const { return (tStart + tEnd) / 2; }
};

// The turning points of a fitted movement along one axis, oldest first.
class MotionExtrema {
public:
  // Neighbours nearer than the smallest swing (mm) are one.
  MotionExtrema(Axis axis, float minSwing);

  std::span<const TrajectoryExtremum> List() const { return m_list; }
  void Clear() { m_list.clear(); }

  // Takes in the two newest spans.
  void Update(const FittedMotion& motion);
  // Forgets what ended before t, where the movement now begins.
  void DiscardBefore(int64_t t, const FittedMotion& motion);

private:
  float Coordinate(const TrajectoryExtremum& extremum) const { return extremum.position.*m_coordinate; }
  TrajectoryExtremum ComputeExtremum(const FittedTrajectory& span, int64_t t, TrajectoryExtremum::Kind kind) const;
  void AddExtremaOf(const FittedTrajectory& span, int64_t notBefore);
  void RemoveDuplicates(std::size_t first);
  void RemoveMonotonicExtrema(std::size_t first);
  void MergeCloseExtrema(std::size_t first, std::size_t end, const FittedMotion& motion);

  Axis m_nAxis;
  float XnPoint3D::*m_coordinate;
  float m_fMinSwing;
  std::vector<TrajectoryExtremum> m_list;
};
