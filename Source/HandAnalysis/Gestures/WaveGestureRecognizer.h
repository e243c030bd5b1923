#pragma once

#include "HandAnalysis/Trajectories/MovementLine.h"
#include "HandAnalysis/Trajectories/TrajectoryAnalysis.h"

// The robust method to recognise a wave: finds it and its stages in the turning points of a hand's movement along x.
class WaveGestureRecognizer {
public:
  explicit WaveGestureRecognizer(const TrajectoryAnalysis& analysis)
      : m_analysis(analysis), m_extrema(analysis.XExtrema()) {}

  // The hand has swung once, and may be waving.
  bool IsWaveCandidate() const;
  // It has left the turning point before the newest one.
  bool HasLeftExtremum() const;
  // Three half cycles; where the last one ended.
  std::optional<XnPoint3D> CheckProgress() const;
  // Four half cycles at a steady rhythm; the middle of the wave.
  std::optional<XnPoint3D> Detect() const;

private:
  std::optional<XnPoint3D> CheckWaveAt(std::size_t last) const;
  // What the hand went through between the times, if it was a swing from side to side.
  std::optional<MovementLine> FindSidewaysMovement(int64_t from, int64_t to) const;

  const TrajectoryAnalysis& m_analysis;
  std::span<const TrajectoryExtremum> m_extrema;
};
