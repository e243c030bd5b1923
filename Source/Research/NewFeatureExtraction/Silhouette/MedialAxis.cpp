/*
 * Follows the middles of a user's pixel runs from row to row and from column to column, and
 * reports where the resulting lines end. Update makes one pass for each course: GrowLines links
 * middles into m_line, ProcessLine drops short lines, and ProcessEnd judges both ends of the rest.
 * Feet go straight into the result, but the downward extremes wait in a list of their own until
 * MergeExtremePoints pairs them with the others. m_line is shared by all lines, so each has to be
 * processed before the next begins.
 */
#include "Research/NewFeatureExtraction/Silhouette/MedialAxis.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "Research/NewFeatureExtraction/Silhouette/MedialAxisFeet.h"

namespace {

constexpr int MaxSidewaysJumpPixels = 100;

// The runs of a user's pixels across one course, and how their middles are linked into chains.
class SilhouetteRuns {
public:
  // Keeps a reference to the frame's level, so the frame has to outlive this object.
  SilhouetteRuns(const TrackerFrame& frame, AxisCourse course, float maxJumpMm)
      : m_nCourse(course),
        m_level(frame.levels[frame.edges.resolution]),
        m_before(course == AxisCourse::Down ? frame.edges.leftDistance : frame.edges.upDistance),
        m_after(course == AxisCourse::Down ? frame.edges.rightDistance : frame.edges.downDistance),
        m_box(frame.user.boundsPix[frame.edges.resolution]),
        m_nUserId(frame.user.id) {
    const WorldPointConverter& converter = *m_level.converter;
    // One limit in pixels serves the whole user, scaled at the depth of the center of mass.
    const float pixelsPerMm = converter.PixelsPerMm(converter.ClampDepth(Truncate(frame.user.com.Z)));
    m_nMaxJump = std::min(Truncate(maxJumpMm * pixelsPerMm), MaxSidewaysJumpPixels);
  }

  // Visits the first middle of each chain, in the order of the picture's rows.
  template <class Visit>
  void ForEachChainStart(Visit visit) const {
    for (int y = m_box.minY; y <= m_box.maxY; ++y) {
      const int32_t *before = m_before.Row(y), *after = m_after.Row(y);
      // The distances alone pick the candidates cheaply; Next then checks the label as well. A
      // middle with none behind it starts a chain, and one with no next is passed over, so a chain
      // has at least two points.
      for (int x = m_box.minX; x <= m_box.maxX; ++x)
        if (AreAroundMiddle(before[x], after[x]) && !Neighbour({x, y}, -1) && Next({x, y})) visit(Pixel{x, y});
    }
  }

  std::optional<Pixel> Next(Pixel pixel) const { return IsMiddle(pixel) ? Neighbour(pixel, 1) : std::nullopt; }

  AxisPoint At(Pixel pixel) const { return {pixel, m_level.depth(pixel.x, pixel.y), Before(pixel) + After(pixel)}; }

private:
  // A run of an even number of pixels has its middle on the earlier of the two.
  static bool AreAroundMiddle(int32_t before, int32_t after) {
    // The cast makes a negative difference huge, so one comparison admits just 0 and 1. Across a
    // run of four the differences are 3, 1, -1 and -3, which picks the second pixel. Two unknown
    // distances also differ by 0, hence the second test.
    return (static_cast<uint32_t>(after - before) <= 1) & (before != EdgeDistances::Unknown);
  }

  int32_t Before(Pixel pixel) const { return m_before(pixel.x, pixel.y); }
  int32_t After(Pixel pixel) const { return m_after(pixel.x, pixel.y); }

  bool IsInWholeRun(Pixel pixel) const {
    return m_box.Contains(pixel.x, pixel.y) && m_level.labels(pixel.x, pixel.y) == m_nUserId &&
           Before(pixel) != EdgeDistances::Unknown && After(pixel) != EdgeDistances::Unknown;
  }
  bool IsMiddle(Pixel pixel) const { return IsInWholeRun(pixel) && AreAroundMiddle(Before(pixel), After(pixel)); }

  // The middle of the run one step on or back, if it is near and lies beside this middle's own run.
  std::optional<Pixel> Neighbour(Pixel middle, int step) const {
    const Pixel straightOn = middle + StepOn(m_nCourse, step, 0);
    if (!IsInWholeRun(straightOn)) return {};
    // The shift rounds downwards, which lands on the earlier of two middle pixels. With 6 before
    // and 1 after, -5 >> 1 is -3 and leads to 3 and 4, a middle; a division would give -2 and stop
    // at 4 and 3, which is none.
    const int offset = (After(straightOn) - Before(straightOn)) >> 1;
    if (std::abs(offset) > m_nMaxJump || -offset > Before(middle) || offset > After(middle)) return {};
    return middle + StepOn(m_nCourse, step, offset);
  }

  AxisCourse m_nCourse;
  const MultiResLevel& m_level;
  MapView<const int32_t> m_before, m_after;  // the distances to a run's two ends
  Rect2D m_box;
  int m_nUserId;
  int m_nMaxJump;
};

}  // namespace

const MedialAxisResult& MedialAxis::Update(const TrackerFrame& frame) {
  m_downwardExtremes.clear();
  m_result.extremePoints.clear();
  m_result.feet.clear();

  GrowLines(frame, AxisCourse::Down, m_downwardExtremes);
  GrowLines(frame, AxisCourse::Right, m_result.extremePoints);
  MergeExtremePoints();
  return m_result;
}

// A chain of middles falls into lines at its steps in depth.
void MedialAxis::GrowLines(const TrackerFrame& frame, AxisCourse course, std::vector<XnPoint3D>& extremes) {
  const SilhouetteRuns runs(frame, course, m_settings.lineGrowingMaxXYJumpRW);
  const float maxDepthStep = m_settings.lineGrowingMaxDepthJump;
  runs.ForEachChainStart([&](Pixel start) {
    m_line.assign(1, runs.At(start));
    // m_line holds at least one point whenever back() is read: it starts with one, and a split is
    // followed at once by a push. Every step goes one row or column on, so the chain ends at the
    // user's box at the latest.
    while (const std::optional<Pixel> next = runs.Next(m_line.back().pixel)) {
      const AxisPoint point = runs.At(*next);
      // A limit of 0 turns splitting off. Otherwise the point beyond the step becomes the first of
      // a new line.
      if (maxDepthStep != 0 && static_cast<float>(std::abs(point.depth - m_line.back().depth)) > maxDepthStep) {
        ProcessLine(frame, course, extremes);
        m_line.clear();
      }
      m_line.push_back(point);
    }
    ProcessLine(frame, course, extremes);
  });
}

void MedialAxis::ProcessLine(const TrackerFrame& frame, AxisCourse course, std::vector<XnPoint3D>& extremes) {
  if (std::ssize(m_line) < m_settings.extremesMinPixelCount) return;

  const size_t first = extremes.size();
  for (const bool isLast : {false, true})
    ProcessEnd(frame, {m_line, course, isLast}, extremes);
  // Holds when both ends gave an extreme point and the two lie close together, as on a small blob.
  // Their midpoint then stands for both.
  if (extremes.size() == first + 2 && AreOnePoint(extremes[first], extremes.back())) {
    extremes[first] = Midpoint(extremes[first], extremes.back());
    extremes.pop_back();
  }
}

void MedialAxis::ProcessEnd(const TrackerFrame& frame, const AxisEnd& end, std::vector<XnPoint3D>& extremes) {
  const MultiResLevel& level = frame.levels[frame.edges.resolution];
  const AxisPoint& tip = end[0];
  const Pixel probe = tip.pixel + StepOn(end.course, end.Outwards() * m_settings.extremesDepthJumpPixelSkip, 0);
  const Pixel border =
      end.isLast ? Pixel{level.region.maxX, level.region.maxY} : Pixel{level.region.minX, level.region.minY};
  // Beyond the picture nothing tells whether the user ends there. With the last row at 239, a tip
  // at 236 and a skip of 5, the probe is at 241, and the end is given up.
  if (Along(end.course, probe - border) * end.Outwards() > 0) return;

  const int depthBeyond = level.depth.ValueOrZero(probe.x, probe.y);
  // The difference is signed: something nearer beyond the tip hides the user rather than leaving
  // the end open.
  const bool endsInTheOpen = depthBeyond == 0 || depthBeyond - tip.depth > m_settings.extremesDepthJumpThreshold;
  // A foot stands on the floor: there the user ends, but the depth goes on.
  if (!endsInTheOpen && level.labels.ValueOrZero(probe.x, probe.y) == frame.user.id) return;

  const WorldPointConverter& converter = *level.converter;
  const float maxWidth = m_settings.extremesMaxWidthRW * converter.PixelsPerMm(converter.ClampDepth(tip.depth));
  // The width is taken some points in from the tip. An end too wide for an extreme point is still
  // tried as a foot below.
  if (endsInTheOpen && static_cast<float>(end[m_settings.extremesPixelsFromEdge].width) < maxWidth)
    extremes.push_back(converter.PixelToWorld(tip.pixel.x, tip.pixel.y, tip.depth));

  if (!m_settings.runFootDetection) return;
  if (const auto foot = DetectFoot(end, converter, frame.body, frame.user.com.Y)) m_result.feet.push_back(*foot);
}

// A slanting limb is found on both courses.
void MedialAxis::MergeExtremePoints() {
  for (XnPoint3D& point : m_result.extremePoints) {
    for (auto other = m_downwardExtremes.begin(); other != m_downwardExtremes.end();) {
      if (AreOnePoint(point, *other)) {
        // The point moves with each merge, so later candidates are compared with the midpoint and
        // not with where it began. Erasing keeps a downward point from being merged twice or
        // appended afterwards.
        point = Midpoint(point, *other);
        other = m_downwardExtremes.erase(other);
      } else {
        ++other;
      }
    }
  }
  m_result.extremePoints.insert(m_result.extremePoints.end(), m_downwardExtremes.begin(), m_downwardExtremes.end());
}

bool MedialAxis::AreOnePoint(const XnPoint3D& a, const XnPoint3D& b) const {
  return SquaredDistance3(a, b) < m_settings.ExtremesMinSeparationSquared();
}
