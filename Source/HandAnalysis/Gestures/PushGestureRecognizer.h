#pragma once

#include "HandAnalysis/Trajectories/TrajectoryAnalysis.h"

// The robust method to recognise a click: finds it and its stages in the turning points of a hand's movement along z.
class PushGestureRecognizer {
public:
  explicit PushGestureRecognizer(const TrajectoryAnalysis& analysis)
      : m_analysis(analysis), m_extrema(analysis.ZExtrema()) {}

  // The hand has just ended a push; where it did.
  std::optional<XnPoint3D> CheckPushStart() const;

  // How far a push, or the return from one, has come.
  struct Progress {
    bool isMoving = false;  // the hand has gone a good part
    bool isDeep = false;    // a push is as long as one of a click
  };
  // Follows a push, or, after one, the return. The hand must also have moved on from the reference depth (mm), unless
  // that is 0.
  Progress TrackPush(bool isPush, float referenceZ) const;

  // The end of the newest click: push, rest and return.
  std::optional<XnPoint3D> Detect() const;

private:
  // The end of the click (microseconds) that ends with this turning point, if there is one.
  std::optional<int64_t> CheckClickAt(std::size_t last) const;
  // What a click's movement must be like from its start over the rest to its end.
  bool IsClickLine(const TrajectoryExtremum& start, const TrajectoryExtremum& rest,
                   const TrajectoryExtremum& end) const;
  bool IsClickSupported(const TrajectoryExtremum& start, const TrajectoryExtremum& rest,
                        const TrajectoryExtremum& end) const;

  const TrajectoryAnalysis& m_analysis;
  std::span<const TrajectoryExtremum> m_extrema;
};
