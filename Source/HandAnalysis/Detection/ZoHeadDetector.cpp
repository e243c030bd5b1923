#include "HandAnalysis/Detection/ZoHeadDetector.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "HandAnalysis/Detection/DepthIsolation.h"
#include "HandAnalysis/FrameLookup.h"
#include "SensorUtilities/Geometry/Vector3.h"
#include "SensorUtilities/Reports/Log.h"

namespace {

constexpr float HeadDistanceMm = 150.0f;  // from the middle of a head to what is beside it, above it or below it
constexpr int JumpMm = 100;               // a depth step on no continuous surface

bool IsJump(int from, int to) {
  return std::abs(from - to) >= JumpMm;
}

bool CanBeSeen(const ZoDepthMapContainer& frame, const XnPoint3D& p) {
  return !frame.depth.Empty() && std::isfinite(p.X) && std::isfinite(p.Y) && p.Z >= 1 &&
         p.Z <= static_cast<float>(frame.MaxDepth());
}

void Trace(const char* text) {
  LogLine("HeadDetector", XN_LOG_VERBOSE) << text;
}

// The arc below a head, from the right over the bottom to the left in steps of 5 degrees.
constexpr int ArcSteps = 37;
constexpr float RadiansPerStep = std::numbers::pi_v<float> / 36;
const std::array<ImagePoint, ArcSteps>& ArcDirections() {
  static const std::array<ImagePoint, ArcSteps> directions = [] {
    std::array<ImagePoint, ArcSteps> result;
    for (int k = 0; k < ArcSteps; ++k)
      result[k] = {std::cos(static_cast<float>(k) * RadiansPerStep), std::sin(static_cast<float>(k) * RadiansPerStep)};
    return result;
  }();
  return directions;
}

struct TorsoDirection {
  float angle = 0;                                // radians in the image; a quarter turn is straight down
  std::optional<ImagePoint> leftEdge, rightEdge;  // where the torso ends on the arc, if it does
};

struct TorsoPoint {
  ImagePoint point;
  int depth = 0;

  int Column() const { return static_cast<int>(point.x); }
  int Row() const { return static_cast<int>(point.y); }
};

// How far the torso reaches in the row of its point.
struct TorsoRow {
  int left = 0;
  int right = 0;
};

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
  std::optional<TorsoDirection> FindTorsoDirection(const XnPoint3D& center) const;
  std::optional<TorsoPoint> CheckTorsoPoint(float angle, float distanceMm) const;
  std::optional<TorsoRow> CheckTorsoWidth(const TorsoPoint& torso) const;
  bool HasNearbyHead(const TorsoPoint& torso, const TorsoRow& row) const;
  bool IsNotHand(const TorsoDirection& direction, const TorsoPoint& torso, const TorsoRow& row) const;

private:
  std::optional<int> FindRowEnd(const TorsoPoint& torso, int step) const;
  TorsoRow ExtendTorsoRow(const TorsoPoint& torso, const TorsoRow& row) const;
  bool HasHeadBeside(const TorsoPoint& torso, int headTop, int from, int to) const;
  bool IsPathContinuous(ImagePoint from, ImagePoint to) const;

  const ZoDepthMapContainer& m_frame;
  const WorldPointConverter& m_converter;
  XnPoint3D m_head;
  float m_fPixelMm;  // size of a pixel at the head
  ImagePoint m_center;
};

bool HeadTest::IsDepthIsolated(const ZoHeadDetector::Blob& blob) const {
  constexpr int MinStepMm = 400;
  constexpr int StepWithoutDepthMm = 4200;
  constexpr float MinShare = 0.35f;
  const int distance = static_cast<int>(HeadDistanceMm / m_fPixelMm);
  const Rect2D window = blob.pixelBox.ClippedTo(m_frame.Bounds());
  int area = 0;
  int jumps = 0;
  for (int y = window.minY; y <= window.maxY; ++y)
    for (int x = window.minX; x <= window.maxX; ++x) {
      if (!blob.labels.Empty() && blob.labels(x, y) != blob.label) continue;
      if (!blob.mask.Empty() && blob.mask(x, y) == 0) continue;
      if (blob.depths && !blob.depths->Contains(m_frame.depth(x, y))) continue;
      ++area;
      if (IsolationAt(m_frame.depth, x, y, distance, StepWithoutDepthMm) > MinStepMm) ++jumps;
    }
  LogLine("HeadDetector", XN_LOG_VERBOSE)
      << " jump ratio: " << jumps << '/' << area
      << ", area of head with depth jump = " << m_fPixelMm * m_fPixelMm * static_cast<float>(jumps);
  return area > 0 && static_cast<float>(jumps) / static_cast<float>(area) > MinShare;
}

// The torso is what is nearest on an arc below the head. Its direction is the middle of the continuous surface there.
std::optional<TorsoDirection> HeadTest::FindTorsoDirection(const XnPoint3D& center) const {
  constexpr float MaxDepthFromHeadMm = 300.0f;
  constexpr float StraightDown = (ArcSteps - 1) / 2;
  constexpr float MaxTilt = 12;  // steps: 60 degrees
  const ImagePoint middle = ToImage(m_frame, center);
  const float radius = m_converter.LengthToPixels(center.Z, HeadDistanceMm);
  const auto pointAt = [&](int k) { return middle + ArcDirections()[k] * radius; };

  int nearest = m_frame.MaxDepth();
  int nearestStep = 0;
  for (int k = 0; k < ArcSteps; ++k) {
    const int depth = DepthAt(m_frame, pointAt(k));
    if (depth == 0 || depth >= nearest || std::abs(static_cast<float>(depth) - center.Z) >= MaxDepthFromHeadMm)
      continue;
    nearest = depth;
    nearestStep = k;
  }
  if (nearestStep == 0) return std::nullopt;

  // Answers the last step on the continuous surface, and notes where it breaks off.
  const auto walk = [&](int direction, std::optional<ImagePoint>& edge) {
    int last = nearestStep;
    int previous = nearest;
    for (int k = nearestStep; k >= 0 && k < ArcSteps; k += direction) {
      const int depth = DepthAt(m_frame, pointAt(k));
      if (depth == 0) continue;
      if (IsJump(depth, previous)) {
        edge = pointAt(k);
        break;
      }
      previous = depth;
      last = k;
    }
    return last;
  };
  TorsoDirection torso;
  const int low = walk(-1, torso.rightEdge);
  const int high = walk(1, torso.leftEdge);
  const float direction = static_cast<float>(low + high) * 0.5f;
  if (std::abs(direction - StraightDown) > MaxTilt) return std::nullopt;
  torso.angle = direction * RadiansPerStep;
  return torso;
}

// Looks for the torso at a distance below the head. There has to be a continuous surface that leans neither away from
// the head nor back to it.
std::optional<TorsoPoint> HeadTest::CheckTorsoPoint(float angle, float distanceMm) const {
  constexpr float MinLengthMm = 100.0f;
  constexpr float MinDistanceMm = 30.0f;  // of the deepest point, for a slope to be measured
  constexpr float MaxSlope = 0.7f;
  const ImagePoint end = m_center + ImagePoint{std::cos(angle), std::sin(angle)} * (distanceMm / m_fPixelMm);
  const TorsoPoint last = {end};
  if (!m_frame.Bounds().Contains(last.Column(), last.Row())) return std::nullopt;

  int depth = 0;
  int count = 0;
  int jumps = 0;
  int deepest = 0;
  XnPoint3D deepestPoint = {0, 0, 0};
  const auto sample = [&](int x, int y) {
    if (!m_frame.Bounds().Contains(x, y)) return false;
    const int here = m_frame.depth(x, y);
    if (here == 0) return true;
    if (count > 0 && IsJump(here, depth)) {
      ++jumps;
    } else {
      ++count;
      depth = here;
    }
    if (here > deepest) {
      deepest = here;
      deepestPoint = ToWorld(m_frame, x, y, here);
    }
    return true;
  };
  // One sample for each row or, when the way is flat, for each column.
  const float slope = (end.y - m_center.y) / (end.x - m_center.x);
  const float offset = m_center.y - slope * m_center.x;
  if (std::abs(std::tan(angle)) >= 1) {
    const bool isVertical = std::abs(m_center.x - end.x) <= 0.01f;
    const auto [from, to] = std::minmax(m_center.y, end.y);
    const int lastRow = std::min(static_cast<int>(to), m_frame.Height() - 1);
    for (int y = std::max(static_cast<int>(from), 0); y <= lastRow; ++y)
      if (!sample(static_cast<int>(isVertical ? m_center.x : (static_cast<float>(y) - offset) / slope), y)) break;
  } else {
    const auto [from, to] = std::minmax(m_center.x, end.x);
    const int lastColumn = std::min(static_cast<int>(to), m_frame.Width() - 1);
    for (int x = std::max(static_cast<int>(from), 0); x <= lastColumn; ++x)
      if (!sample(x, static_cast<int>(slope * static_cast<float>(x) + offset))) break;
  }
  if (jumps > 0 || static_cast<float>(count) * m_converter.PixelSize(depth) <= MinLengthMm) return std::nullopt;

  const auto cosine = [](float depthStep, float height) {
    const float length = std::sqrt(depthStep * depthStep + height * height);
    return length <= 1e-8f ? 0 : depthStep / length;
  };
  const XnPoint3D torso = ToWorld(m_frame, last.Column(), last.Row(), depth);
  if (Distance3(torso, deepestPoint) > MinDistanceMm &&
      (cosine(deepestPoint.Z - torso.Z, torso.Y - deepestPoint.Y) >= MaxSlope ||
       cosine(deepestPoint.Z - m_head.Z, deepestPoint.Y - m_head.Y) >= MaxSlope))
    return std::nullopt;
  return TorsoPoint{end, depth};
}

// The torso has to be continuous and wide enough on both sides.
std::optional<TorsoRow> HeadTest::CheckTorsoWidth(const TorsoPoint& torso) const {
  const std::optional<int> left = FindRowEnd(torso, -1);
  const std::optional<int> right = FindRowEnd(torso, 1);
  if (!left || !right) return std::nullopt;
  return TorsoRow{*left, *right};
}

std::optional<int> HeadTest::FindRowEnd(const TorsoPoint& torso, int step) const {
  constexpr float MinDistanceMm = 125.0f;
  constexpr float MinLengthMm = 100.0f;
  constexpr float MaxLengthMm = 350.0f;
  const int row = torso.Row();
  const XnPoint3D middle = ToWorld(m_frame, torso.Column(), row, m_frame.DepthAt(torso.Column(), row));
  const int maxCount = static_cast<int>(MaxLengthMm * m_converter.PixelsPerMm(torso.depth));
  int previous = torso.depth;
  int count = 0;
  for (int x = torso.Column(); count < maxCount; x += step) {
    const int next = x + step;
    if (next < 0 || next >= m_frame.Width()) return std::nullopt;
    const int depth = m_frame.depth(x, row);
    if (depth == 0) continue;
    if (IsJump(depth, previous)) return std::nullopt;
    previous = depth;
    ++count;
    if (static_cast<float>(count) * m_converter.PixelSize(torso.depth) > MinLengthMm &&
        Distance3(ToWorld(m_frame, x, row, depth), middle) > MinDistanceMm)
      return x;
  }
  return std::nullopt;
}

// Moves the ends on as long as the depth stays continuous. A gap without depth ends the way.
TorsoRow HeadTest::ExtendTorsoRow(const TorsoPoint& torso, const TorsoRow& row) const {
  constexpr float MaxLengthMm = 350.0f;
  const int span = static_cast<int>(MaxLengthMm * m_converter.PixelsPerMm(torso.depth));
  const auto extend = [&](int end, int limit, int step) {
    int previous = m_frame.depth(end, torso.Row());
    for (int x = end + step; (limit - x) * step >= 0; x += step) {
      const int depth = m_frame.depth(x, torso.Row());
      if (depth != 0 && IsJump(depth, previous)) break;
      if (depth != 0) end = x;
      previous = depth;
    }
    return end;
  };
  return {extend(row.left, std::max(torso.Column() - span, 0), -1),
          extend(row.right, std::min(torso.Column() + span, m_frame.Width() - 1), 1)};
}

// Whether something else sits on the same torso, beside the head.
bool HeadTest::HasNearbyHead(const TorsoPoint& torso, const TorsoRow& row) const {
  const TorsoRow wholeRow = ExtendTorsoRow(torso, row);
  const int column = static_cast<int>(m_center.x);
  int top = static_cast<int>(m_center.y);
  while (top > 0 && !IsJump(m_frame.DepthAt(column, top - 1), m_frame.DepthAt(column, top)))
    --top;
  const int distance = static_cast<int>(HeadDistanceMm / m_fPixelMm);
  return HasHeadBeside(torso, top, wholeRow.left, column - distance) ||
         HasHeadBeside(torso, top, column + distance, wholeRow.right);
}

// Among these columns.
bool HeadTest::HasHeadBeside(const TorsoPoint& torso, int headTop, int from, int to) const {
  constexpr int MaxDepthFromTorsoMm = 300;
  constexpr float MaxBehindHeadMm = 600.0f;
  int count = 0;
  int columns = 0;
  int depths = 0;
  for (int x = from; x <= to; ++x) {
    const int depth = m_frame.DepthAt(x, headTop);
    const int below = m_frame.DepthAt(x, torso.Row());
    if (depth == 0 || below == 0 || std::abs(depth - below) >= MaxDepthFromTorsoMm) continue;
    if (static_cast<float>(depth) - m_head.Z >= MaxBehindHeadMm) continue;
    ++count;
    columns += x;
    depths += depth;
  }
  if (count == 0) return false;
  const auto mean = [count](int sum) { return static_cast<float>(sum) / static_cast<float>(count); };
  const ImagePoint other = {mean(columns), static_cast<float>(headTop)};
  const std::optional<TorsoDirection> direction =
      FindTorsoDirection(m_converter.ProjectiveToRealWorld(other.x, other.y, mean(depths)));
  if (!direction) return false;

  const ImagePoint middle = {static_cast<float>(torso.Column()), static_cast<float>(torso.Row())};
  const ImagePoint foot = {other.x + (middle.y - other.y) / std::tan(direction->angle), middle.y};
  return IsPathContinuous(other, foot) && IsPathContinuous(foot, middle);
}

bool HeadTest::IsPathContinuous(ImagePoint from, ImagePoint to) const {
  const int steps = static_cast<int>(Length(to - from));
  const ImagePoint direction = Normalized(to - from);
  int previous = DepthAt(m_frame, from);
  for (int k = 0; k < steps; ++k) {
    const int depth = DepthAt(m_frame, from + direction * static_cast<float>(k));
    if (depth == 0) continue;
    if (previous != 0 && IsJump(depth, previous)) return false;
    previous = depth;
  }
  return previous != 0 && !IsJump(DepthAt(m_frame, to), previous);
}

// A hand hangs together with the shoulder of its side: it is no edge of the torso where the surface goes on to the end
// of the torso's row.
bool HeadTest::IsNotHand(const TorsoDirection& direction, const TorsoPoint& torso, const TorsoRow& row) const {
  const auto leadsTo = [&](const std::optional<ImagePoint>& edge, int end) {
    return edge && IsPathContinuous(*edge, {static_cast<float>(end), static_cast<float>(torso.Row())});
  };
  return !leadsTo(direction.leftEdge, row.left) && !leadsTo(direction.rightEdge, row.right);
}

}  // namespace

bool ZoHeadDetector::Detect(const ZoDepthMapContainer& frame, const Blob& blob) {
  if (!CanBeSeen(frame, blob.position)) return false;
  const HeadTest test(frame, blob.position);
  const bool isIsolated = test.IsDepthIsolated(blob);
  Trace("depth isolation, ");

  const auto direction = isIsolated ? test.FindTorsoDirection(blob.position) : std::nullopt;
  std::optional<TorsoPoint> torso;
  std::optional<TorsoRow> row;
  if (direction)
    for (const float distance : {400.0f, 350.0f, 300.0f, 250.0f, 200.0f, 150.0f}) {
      torso = test.CheckTorsoPoint(direction->angle, distance);
      Trace("torso point, ");
      if (torso) row = test.CheckTorsoWidth(*torso);
      if (row) break;
      Trace("torso width, ");
    }
  const bool isAlone = row && !test.HasNearbyHead(*torso, *row);
  Trace("no nearby, ");
  const bool isHead = isAlone && test.IsNotHand(*direction, *torso, *row);
  Trace("not hand, ");
  return isHead;
}

bool ZoHeadDetector::DetectAtPosition(const ZoDepthMapContainer& frame, const XnPoint3D& position, bool recentre) {
  constexpr float HalfSizeMm = 100.0f;
  constexpr int StepMm = 50;  // on the way to the sides
  if (!CanBeSeen(frame, position)) return false;
  ImagePoint center = ToImage(frame, position);
  const int row = static_cast<int>(center.y);
  Blob blob;
  blob.position = position;
  if (recentre && DepthAt(frame, center) != 0) {
    int left = static_cast<int>(center.x);
    int right = left;
    while (left > 0 && std::abs(frame.depth(left, row) - frame.depth(left - 1, row)) < StepMm)
      --left;
    while (right < frame.Width() - 1 && std::abs(frame.depth(right, row) - frame.depth(right + 1, row)) < StepMm)
      ++right;
    center = {static_cast<float>(left + right) * 0.5f, static_cast<float>(row)};
    blob.position = frame.converter->ProjectiveToRealWorld(center.x, center.y, position.Z);
  }
  const float half = frame.converter->LengthToPixels(position.Z, HalfSizeMm);
  blob.pixelBox = SquareAround(center, half).ClippedTo(frame.Bounds());
  const int depth = static_cast<int>(position.Z);
  blob.depths = DepthRange{depth - 100, depth + 100};
  return Detect(frame, blob);
}
