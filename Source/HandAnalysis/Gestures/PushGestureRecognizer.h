#pragma once

#include "HandAnalysis/Trajectories/TrajectoryAnalysis.h"

// The robust way to recognise a click: finds it and its stages in the turning points of a hand's movement along z.
class PushGestureRecognizer {
public:
  explicit PushGestureRecognizer(const TrajectoryAnalysis& analysis)
      : m_analysis(analysis), m_extrema(analysis.ZExtrema()) {}

  // The hand has just ended a push; where it did.
  std::optional<XnPoint3D> CheckPushStart() const;

  struct Progress {
    bool isMoving = false;
    bool isDeep = false;
  };
  // Whether a push is under way, or, after one, the way back. A reference depth of 0 is none.
  Progress TrackPush(bool isPush, float referenceZ) const;

  // The end of the newest click: push, rest and return.
  std::optional<XnPoint3D> Detect() const;

private:
  struct Interval {
    int64_t start;
    int64_t end;
  };
  std::optional<Interval> CheckClickAt(std::size_t last) const;

  const TrajectoryAnalysis& m_analysis;
  std::span<const TrajectoryExtremum> m_extrema;
};
