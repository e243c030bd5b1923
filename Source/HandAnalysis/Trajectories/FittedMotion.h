#pragma once

#include <optional>
#include <vector>

#include "HandAnalysis/Trajectories/FittedTrajectory.h"
#include "SensorUtilities/Geometry/LineFit.h"

// A hand's movement as a chain of fitted stretches in the order of time. Neighbours that overlapped share the time at
// which they were cut. Times are in microseconds.
class FittedMotion {
public:
  const std::vector<FittedTrajectory>& Spans() const { return m_spans; }
  int Count() const { return static_cast<int>(m_spans.size()); }
  void Clear() { m_spans.clear(); }

  void Add(const FittedTrajectory& span) { m_spans.push_back(span); }
  FittedTrajectory& Newest() { return m_spans.back(); }
  // Cuts the newest span and those before it where they agree best, and removes what is left without support.
  void Prune();
  // Removes the spans that end before t and lets the first of the others start there; false when there are none to
  // remove.
  bool DiscardBefore(int64_t t);

  // The fitted position; none where no span reaches.
  std::optional<XnPoint3D> PositionAt(int64_t t) const;
  XnVector3D Integral(int64_t from, int64_t to) const;  // mm * seconds

  // Positions at the rate of the frames. The last span that begins before the end is sampled to its own end.
  LineFitAccumulator Accumulate(int64_t from, int64_t to) const;
  // When the hand was first nearer than z; "from" when it never was.
  int64_t FindDepthBelow(int64_t from, int64_t to, float z) const;

  // How many points the fits had, and how many of them they left out.
  struct PointCount {
    int total = 0;
    int outliers = 0;
    float OutlierShare() const { return static_cast<float>(outliers) / static_cast<float>(total); }
  };
  PointCount CountPoints(int64_t from, int64_t to) const;

  // The share of steps from point to point that went in a direction along z, or against it by less than the jitter of
  // a hand: -1 is towards the sensor, +1 away from it.
  float ZStepFraction(int64_t from, int64_t to, float direction) const;

private:
  std::vector<FittedTrajectory> m_spans;
};
