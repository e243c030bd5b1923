/*
 * Decides whether a place in a depth map is a head, by a chain of tests that can each reject it.
 * Detect first asks whether enough of the blob stands out in depth, then has the torso's direction
 * and row found below it, and last rules out another head on the same torso and a hand joined to a
 * shoulder. A HeadTest holds the frame, the position and the pixel size there, which its tests
 * share. DetectAtPosition builds a blob around a bare point and passes it to Detect.
 */
#include "HandAnalysis/Detection/ZoHeadDetector.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "HandAnalysis/Detection/DepthIsolation.h"
#include "HandAnalysis/Detection/TorsoBelowHead.h"
#include "HandAnalysis/FrameLookup.h"
#include "SensorUtilities/Reports/Log.h"

namespace {

// A NaN in Z fails the comparisons and is rejected too. The lower bound keeps the pixel size, by
// which the tests divide, away from 0.
bool CanBeSeen(const ZoDepthMapContainer& frame, const XnPoint3D& p) {
  return !frame.depth.Empty() && std::isfinite(p.X) && std::isfinite(p.Y) && p.Z >= 1 &&
         p.Z <= static_cast<float>(frame.MaxDepth());
}

void Trace(const char* text) {
  LogLine("HeadDetector", XN_LOG_VERBOSE) << text;
}

// Whether the depth goes on without a jump on the straight line between two places.
bool IsPathContinuous(const ZoDepthMapContainer& frame, ImagePoint from, ImagePoint to) {
  const int steps = static_cast<int>(Length(to - from));
  const ImagePoint direction = Normalized(to - from);
  int previous = DepthAt(frame, from);
  for (int k = 0; k < steps; ++k) {
    const int depth = DepthAt(frame, from + direction * static_cast<float>(k));
    // Pixels without depth are bridged: the next depth is compared with the last one seen before
    // the gap.
    if (depth == 0) continue;
    if (previous != 0 && IsDepthJump(depth, previous)) return false;
    previous = depth;
  }
  // The loop stops short of the end, so the end is compared here. A path on which no depth was
  // seen does not count as continuous.
  return previous != 0 && !IsDepthJump(DepthAt(frame, to), previous);
}

// Tests whether one blob is a head.
class HeadTest {
public:
  HeadTest(const ZoDepthMapContainer& frame, const XnPoint3D& head)
      : m_frame(frame),
        m_converter(*frame.converter),
        m_head(head),
        m_fPixelMm(m_converter.PixelSizeFactor() * head.Z),
        m_center(ToImage(frame, head)) {}

  bool IsDepthIsolated(const ZoHeadDetector::Blob& blob) const;
  bool HasNearbyHead(const TorsoRow& torso) const;
  bool IsNotHand(const TorsoDirection& direction, const TorsoRow& torso) const;

private:
  TorsoRow ExtendTorsoRow(const TorsoRow& torso) const;
  bool HasHeadBeside(const TorsoRow& torso, int headTop, int from, int to) const;

  // Held by reference, so the frame and its converter have to outlive the test. The converter is
  // declared before the pixel size, which is computed from it.
  const ZoDepthMapContainer& m_frame;
  const WorldPointConverter& m_converter;
  XnPoint3D m_head;     // mm
  float m_fPixelMm;     // size of a pixel at the head
  ImagePoint m_center;  // of the head
};

bool HeadTest::IsDepthIsolated(const ZoHeadDetector::Blob& blob) const {
  constexpr int MinStepMm = 400;
  constexpr int StepWithoutDepthMm = 4200;
  constexpr float MinShare = 0.35f;
  // The 150 mm in pixels at the head's depth: 21 where a pixel covers 6.95 mm.
  const int distance = static_cast<int>(HeadDistanceMm / m_fPixelMm);
  const Rect2D window = blob.pixelBox.ClippedTo(m_frame.Bounds());
  int area = 0;
  int jumps = 0;
  for (int y = window.minY; y <= window.maxY; ++y)
    for (int x = window.minX; x <= window.maxX; ++x) {
      // Labels, mask and depth range each narrow the blob down only if they are given. Labels and
      // mask are read at the frame's coordinates, so they have to cover the window.
      if (!blob.labels.Empty() && blob.labels(x, y) != blob.label) continue;
      if (!blob.mask.Empty() && blob.mask(x, y) == 0) continue;
      if (blob.depths && !blob.depths->Contains(m_frame.depth(x, y))) continue;
      ++area;
      if (IsolationAt(m_frame.depth, x, y, distance, StepWithoutDepthMm) > MinStepMm) ++jumps;
    }
  LogLine("HeadDetector", XN_LOG_VERBOSE)
      << " jump ratio: " << jumps << '/' << area
      << ", area of head with depth jump = " << m_fPixelMm * m_fPixelMm * static_cast<float>(jumps);
  // Of 200 pixels, 71 have to stand out; 70 are exactly the share and not enough. A blob without
  // pixels is rejected before the division.
  return area > 0 && static_cast<float>(jumps) / static_cast<float>(area) > MinShare;
}

// Whether something else sits on the same torso, beside the head.
bool HeadTest::HasNearbyHead(const TorsoRow& torso) const {
  const TorsoRow wholeRow = ExtendTorsoRow(torso);
  const int column = static_cast<int>(m_center.x);
  int top = static_cast<int>(m_center.y);
  // Climbs from the center to the last row before a depth jump, which is the height at which
  // another head is looked for.
  while (top > 0 && !IsDepthJump(m_frame.DepthAt(column, top - 1), m_frame.DepthAt(column, top)))
    --top;
  const int distance = static_cast<int>(HeadDistanceMm / m_fPixelMm);
  // The columns within 150 mm of the center belong to the head itself and are left out. If the
  // torso's row ends within them, the range is empty and nothing is found on that side.
  return HasHeadBeside(torso, top, wholeRow.left, column - distance) ||
         HasHeadBeside(torso, top, column + distance, wholeRow.right);
}

// Moves the ends on as long as the depth stays continuous. A gap without depth is an end too.
TorsoRow HeadTest::ExtendTorsoRow(const TorsoRow& torso) const {
  const int span = static_cast<int>(TorsoReachMm * m_converter.PixelsPerMm(torso.depth));
  const auto extend = [&](int end, int limit, int step) {
    int previous = m_frame.depth(end, torso.row);
    // The product makes one condition serve both directions: with step -1 and limit 10, column 12
    // gives 2 and goes on, column 9 gives -1 and stops.
    for (int x = end + step; (limit - x) * step >= 0; x += step) {
      const int depth = m_frame.depth(x, torso.row);
      if (depth != 0 && IsDepthJump(depth, previous)) break;
      if (depth != 0) end = x;
      previous = depth;
    }
    return end;
  };
  TorsoRow whole = torso;
  // The reach counts from the torso's middle, not from the old end, and is cut off at the border
  // of the map.
  whole.left = extend(torso.left, std::max(torso.middle - span, 0), -1);
  whole.right = extend(torso.right, std::min(torso.middle + span, m_frame.Width() - 1), 1);
  return whole;
}

// Whether there is a head among these columns: something at the height of the head's top from which a continuous
// surface leads to the torso.
bool HeadTest::HasHeadBeside(const TorsoRow& torso, int headTop, int from, int to) const {
  constexpr int MaxDepthFromTorsoMm = 300;
  constexpr float MaxBehindHeadMm = 600.0f;
  int count = 0;
  int columns = 0;
  int depths = 0;
  for (int x = from; x <= to; ++x) {
    const int depth = m_frame.DepthAt(x, headTop);
    const int below = m_frame.DepthAt(x, torso.row);
    if (depth == 0 || below == 0 || std::abs(depth - below) >= MaxDepthFromTorsoMm) continue;
    // Bounds only how far behind the head the other may be; one in front is limited just by its
    // distance from the torso.
    if (static_cast<float>(depth) - m_head.Z >= MaxBehindHeadMm) continue;
    ++count;
    columns += x;
    depths += depth;
  }
  if (count == 0) return false;
  const auto mean = [count](int sum) { return static_cast<float>(sum) / static_cast<float>(count); };
  // All matching columns are merged into one candidate at their mean column and depth, which then
  // has to have a torso below it like a head.
  const ImagePoint other = {mean(columns), static_cast<float>(headTop)};
  const std::optional<TorsoDirection> direction =
      FindTorsoDirection(m_frame, m_converter.ProjectiveToRealWorld(other.x, other.y, mean(depths)));
  if (!direction) return false;

  const ImagePoint middle = {static_cast<float>(torso.middle), static_cast<float>(torso.row)};
  // Where the line from the candidate along its torso's direction meets the torso's row. With 40
  // rows between them, 45 degrees lead 40 columns to the right, and straight down leaves the
  // column as it is. The angle is within 60 degrees of straight down, so the tangent stays clear
  // of 0.
  const ImagePoint foot = {other.x + (middle.y - other.y) / std::tan(direction->angle), middle.y};
  return IsPathContinuous(m_frame, other, foot) && IsPathContinuous(m_frame, foot, middle);
}

// A hand hangs together with the shoulder of its side: it is no edge of the torso where the surface goes on to the end
// of the torso's row.
bool HeadTest::IsNotHand(const TorsoDirection& direction, const TorsoRow& torso) const {
  const auto leadsTo = [&](const std::optional<ImagePoint>& edge, int end) {
    return edge && IsPathContinuous(m_frame, *edge, {static_cast<float>(end), static_cast<float>(torso.row)});
  };
  // A side without an edge cannot speak for a hand, but one side that leads to its end of the row
  // is enough to reject the blob.
  return !leadsTo(direction.leftEdge, torso.left) && !leadsTo(direction.rightEdge, torso.right);
}

// The middle of what is seen in the row of a point, as far as the depth goes on.
ImagePoint FindRowMiddle(const ZoDepthMapContainer& frame, ImagePoint point) {
  constexpr int MaxStepMm = 50;
  const int row = static_cast<int>(point.y);
  const auto goesOn = [&](int x, int next) {
    // Neighbors are compared, not the start, so a slanted or round surface is followed as a whole.
    // Missing depth ends the run beside anything 50 mm or farther away.
    return std::abs(frame.depth(x, row) - frame.depth(next, row)) < MaxStepMm;
  };
  int left = static_cast<int>(point.x);
  int right = left;
  while (left > 0 && goesOn(left, left - 1))
    --left;
  while (right < frame.Width() - 1 && goesOn(right, right + 1))
    ++right;
  return {static_cast<float>(left + right) * 0.5f, static_cast<float>(row)};
}

}  // namespace

bool ZoHeadDetector::Detect(const ZoDepthMapContainer& frame, const Blob& blob) {
  if (!CanBeSeen(frame, blob.position)) return false;
  const HeadTest test(frame, blob.position);
  const bool isIsolated = test.IsDepthIsolated(blob);
  Trace("depth isolation, ");

  // Each result is empty once an earlier test has failed, so the costlier searches are skipped.
  // The traces are written all the same and do not tell that a test was passed.
  const auto direction = isIsolated ? FindTorsoDirection(frame, blob.position) : std::nullopt;
  const auto torso = direction ? FindTorsoRow(frame, blob.position, direction->angle) : std::nullopt;
  const bool isAlone = torso && !test.HasNearbyHead(*torso);
  Trace("no nearby, ");
  // A torso is found only with a direction, so both can be dereferenced here.
  const bool isHead = isAlone && test.IsNotHand(*direction, *torso);
  Trace("not hand, ");
  return isHead;
}

bool ZoHeadDetector::DetectAtPosition(const ZoDepthMapContainer& frame, const XnPoint3D& position, bool moveToMiddle) {
  constexpr float HalfSizeMm = 100.0f;
  constexpr int HalfDepthMm = 100;
  // Detect checks this again, but the projection and the size in pixels below already need a
  // usable depth.
  if (!CanBeSeen(frame, position)) return false;
  ImagePoint center = ToImage(frame, position);
  Blob blob;
  blob.position = position;
  // Started on a pixel without depth, the search would run along the gap, as its zeros do not
  // differ. The position then stays as given.
  if (moveToMiddle && DepthAt(frame, center) != 0) {
    center = FindRowMiddle(frame, center);
    // Moves the position sideways and keeps its depth.
    blob.position = frame.converter->ProjectiveToRealWorld(center.x, center.y, position.Z);
  }
  const float halfSize = frame.converter->LengthToPixels(position.Z, HalfSizeMm);
  blob.pixelBox = SquareAround(center, halfSize).ClippedTo(frame.Bounds());
  const int depth = static_cast<int>(position.Z);
  // With neither labels nor mask, this range alone separates the head from the background in the
  // box: a position at 1500 mm takes depths around 1400 to 1600.
  blob.depths = DepthRange{depth - HalfDepthMm, depth + HalfDepthMm};
  return Detect(frame, blob);
}
