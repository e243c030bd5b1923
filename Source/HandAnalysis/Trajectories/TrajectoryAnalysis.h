#pragma once

#include <ostream>
#include <vector>

#include "HandAnalysis/Trajectories/FittedMotion.h"
#include "HandAnalysis/Trajectories/MotionExtrema.h"

// Turns the positions of a hand, as they come in, into a smooth movement without outliers and its turning points.
class TrajectoryAnalysis {
public:
  // Takes its seed from a generator of the module: the n-th analysis always gets the same one.
  TrajectoryAnalysis();

  // Where a few frames are missing before the newest point, it puts points on the line between.
  void AddPoint(int64_t timestamp, const XnPoint3D& position);
  // Fits the newest points at once: there will be no more.
  void Finish();
  void Clear();

  int64_t LastTimestamp() const { return m_window.empty() ? 0 : m_window.back().timestamp; }
  XnPoint3D LastPosition() const { return m_window.empty() ? XnPoint3D{0, 0, 0} : m_window.back().position; }
  std::span<const TimedPoint> Window() const { return m_window; }
  const FittedMotion& Motion() const { return m_motion; }
  std::span<const TrajectoryExtremum> XExtrema() const { return m_xExtrema.List(); }
  std::span<const TrajectoryExtremum> ZExtrema() const { return m_zExtrema.List(); }

private:
  void AnalysePoint(const TimedPoint& newest);
  void InsertPoint(const TimedPoint& point);
  std::span<const TimedPoint> NextRangeToFit(const TimedPoint& newest);
  void UpdateExtrema();
  void DiscardBefore(int64_t t);

  std::vector<TimedPoint> m_window;
  int64_t m_nAnchorTime = 0;  // the point at which the last attempt to fit ended; 0: none yet
  FittedMotion m_motion;
  MotionExtrema m_xExtrema;
  MotionExtrema m_zExtrema;
  uint32_t m_nFitSeed;
};

// All that an analysis holds, for the log.
std::ostream& operator<<(std::ostream& stream, const TrajectoryAnalysis& analysis);
