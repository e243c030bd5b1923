/*
 * Turns timed hand positions into a chain of overlapping curve fits and derives from it the
 * turning points along x and z. Each point enters the window, and the anchor, the time at which
 * the last attempt to fit ended, decides whether enough points have gathered for the next one. A
 * successful fit joins the motion, and from the second on the motion is passed to both lists of
 * extrema. When the past is dropped, the window is cut first, then the motion, then the extrema.
 */
#include "HandAnalysis/Trajectories/TrajectoryAnalysis.h"

#include <algorithm>
#include <cmath>
#include <iomanip>

#include "HandAnalysis/Trajectories/FitTrajectory.h"
#include "SensorUtilities/Geometry/MultiplyWithCarry.h"
#include "SensorUtilities/Geometry/Vector3.h"

namespace {

constexpr int FirstFitPoints = 4;
constexpr int FitPoints = 6;
constexpr int FitOverlap = 2;           // points before the anchor that the next fit uses again
constexpr float MaxSpanOverlap = 0.5f;  // seconds
// A point one frame later still extends a fit when it is a fifth of a frame late; after a missed
// frame none does.
constexpr double MaxExtensionTime = FittedTrajectory::FramePeriod * 1.2;  // seconds by which a point extends a fit
constexpr float MinSwingX = 25.0f;                                        // mm
constexpr float MinSwingZ = 20.0f;                                        // mm
constexpr std::size_t MaxWindow = 3600;  // points; of more, the older half is forgotten

// Every new analysis advances this shared generator, so the order of construction decides the
// seed. Clear leaves an analysis its seed.
MultiplyWithCarry SeedGenerator;

double Seconds(int64_t t) {
  return static_cast<double>(t) * 1e-6;
}

void WriteExtrema(std::ostream& stream, const char* title, std::span<const TrajectoryExtremum> extrema) {
  if (extrema.empty()) return;
  stream << title;
  for (const TrajectoryExtremum& e : extrema)
    stream << " T0: " << Seconds(e.tStart) << " T1: " << Seconds(e.tEnd) << " X: " << e.position.X
           << " Y: " << e.position.Y << " Z: " << e.position.Z << " ExtremaType: " << e.kind;
  stream << '\n';
}

}  // namespace

TrajectoryAnalysis::TrajectoryAnalysis()
    : m_xExtrema(AxisX, MinSwingX), m_zExtrema(AxisZ, MinSwingZ), m_nFitSeed(SeedGenerator.Next()) {}

void TrajectoryAnalysis::Clear() {
  m_window.clear();
  m_nAnchorTime = 0;
  m_motion.Clear();
  m_xExtrema.Clear();
  m_zExtrema.Clear();
}

// Fits and recognizers count points and expect one in every frame, but an application that is busy misses some.
void TrajectoryAnalysis::AddPoint(int64_t timestamp, const XnPoint3D& position) {
  const TimedPoint last = m_window.empty() ? TimedPoint{timestamp, position} : m_window.back();
  const auto frames = std::lround(ElapsedSeconds(last.timestamp, timestamp) / FittedTrajectory::FramePeriod);
  // Three frames on, the points at 1/3 and 2/3 of the way go in first and the real one last. Over
  // a longer gap nothing is filled in, and a point older than the last gives a negative count, for
  // which the loop does not run.
  if (frames <= FittedTrajectory::MaxMissingFrames + 1)
    for (long i = 1; i < frames; ++i)
      AnalysePoint({last.timestamp + (timestamp - last.timestamp) * i / frames,
                    last.position + (position - last.position) * (static_cast<float>(i) / static_cast<float>(frames))});
  AnalysePoint({timestamp, position});
}

void TrajectoryAnalysis::AnalysePoint(const TimedPoint& newest) {
  InsertPoint(newest);
  // While points arrive from new to old, the anchor moves along with the oldest, so that the first
  // fit begins there.
  if (m_nAnchorTime == 0 || newest.timestamp < m_nAnchorTime) m_nAnchorTime = newest.timestamp;
  if (newest.timestamp == m_window.front().timestamp) return;

  const std::span<const TimedPoint> range = NextRangeToFit(newest);
  if (range.empty()) {
    // Done only where there is no range to fit, since erasing moves the points that a range looks
    // at.
    if (m_window.size() > MaxWindow) DiscardBefore(m_window[MaxWindow / 2].timestamp);
    return;
  }
  // The anchor moves on even if the fit then fails, so that the next attempt waits for newer
  // points instead of repeating this one.
  m_nAnchorTime = range.back().timestamp;
  const std::optional<FittedTrajectory> fit = FitTrajectory(range, m_nFitSeed);
  if (!fit) return;
  m_motion.Add(*fit);

  if (m_motion.Count() == 1) {
    // The first one reaches back to the oldest point that lies on it.
    FittedTrajectory& first = m_motion.Newest();
    for (auto point = m_window.begin(); point != m_window.end() && point->timestamp < first.t0; ++point)
      first.Extend(*point);
    return;
  }
  const FittedTrajectory& previous = m_motion.Spans()[m_motion.Spans().size() - 2];
  // If the previous span ends more than half a second after the new one starts, the points before
  // the new start are dropped.
  if (ElapsedSeconds(fit->t0, previous.t1) > MaxSpanOverlap) DiscardBefore(fit->t0);
  UpdateExtrema();
}

void TrajectoryAnalysis::InsertPoint(const TimedPoint& point) {
  if (m_window.empty() || point.timestamp > m_window.front().timestamp)
    m_window.push_back(point);
  else if (point.timestamp == m_window.front().timestamp)
    m_window.back().position = point.position;
  else
    m_window.insert(m_window.begin(), point);
}

// The newest points, from a little before the anchor on; none while there are too few.
std::span<const TimedPoint> TrajectoryAnalysis::NextRangeToFit(const TimedPoint& newest) {
  const int size = static_cast<int>(m_window.size());
  const int count = size > FirstFitPoints ? FitPoints : FirstFitPoints;
  if (size < count) return {};

  int anchor = size - 1;
  while (anchor > 0 && m_window[anchor].timestamp != m_nAnchorTime)
    --anchor;
  if (anchor > size - FitOverlap && m_motion.Count() > 0) {
    FittedTrajectory& last = m_motion.Newest();
    if (MaxExtensionTime >= ElapsedSeconds(last.t1, newest.timestamp)) last.Extend(newest);
    return {};
  }
  // With the anchor at index 3 the overlap is 2, and a fit needs 6 - 2 + 3 = 7 points: it takes
  // indices 1 to 6, and 6 becomes the anchor. With the anchor at 0 nothing is used again, and four
  // points are enough for the first fit.
  const int overlap = std::clamp(anchor - FitOverlap + 1, 0, FitOverlap);
  if (size < count - overlap + anchor) return {};
  return std::span(m_window).subspan(anchor - overlap, count);
}

void TrajectoryAnalysis::UpdateExtrema() {
  m_motion.Prune();
  if (m_motion.Count() < 2) return;
  m_xExtrema.Update(m_motion);
  m_zExtrema.Update(m_motion);
}

void TrajectoryAnalysis::DiscardBefore(int64_t t) {
  const auto first = std::ranges::find_if(m_window, [t](const TimedPoint& point) { return point.timestamp >= t; });
  if (first == m_window.begin()) return;
  m_window.erase(m_window.begin(), first);
  if (!m_motion.DiscardBefore(t)) return;
  // The extrema get the motion as it is after the cut, so the motion has to be cut before them.
  m_xExtrema.DiscardBefore(t, m_motion);
  m_zExtrema.DiscardBefore(t, m_motion);
}

void TrajectoryAnalysis::Finish() {
  if (m_window.size() < FitPoints) return;
  // Takes the last six points wherever the anchor is, because a point or two may have come in
  // since the last regular fit.
  const std::optional<FittedTrajectory> fit = FitTrajectory(std::span(m_window).last(FitPoints), m_nFitSeed);
  m_nAnchorTime = m_window.front().timestamp;
  if (!fit) return;
  m_motion.Add(*fit);
  UpdateExtrema();
}

std::ostream& operator<<(std::ostream& stream, const TrajectoryAnalysis& analysis) {
  stream << "TrajectoryPoints :\n";
  for (const TimedPoint& point : analysis.Window())
    stream << Seconds(point.timestamp) << ' ' << point.position << '\n';
  stream << '\n';

  // The stream is the caller's, so its format is kept here and set back at the end. Window points
  // are written in the caller's own format, spans and extrema with ten decimals.
  const std::ios_base::fmtflags flags = stream.flags();
  const std::streamsize precision = stream.precision();
  stream << std::fixed << std::setprecision(10);
  if (analysis.Motion().Count() > 0) stream << "FittedTrajectory :\n";
  for (const FittedTrajectory& span : analysis.Motion().Spans()) {
    stream << " TBase: " << Seconds(span.tBase) << " T0: " << Seconds(span.t0) << " T1: " << Seconds(span.t1);
    for (const Axis axis : {AxisX, AxisY, AxisZ}) {
      const auto [a, b, c] = span.axes[axis];
      stream << ' ' << "XYZ"[axis] << ": " << a << ' ' << b << ' ' << c << ' ';
    }
    stream << '\n';
  }
  WriteExtrema(stream, "X Extrema: ", analysis.XExtrema());
  WriteExtrema(stream, "Z Extrema: ", analysis.ZExtrema());
  stream.flags(flags);
  stream.precision(precision);
  return stream;
}
