#include "HandAnalysis/Detection/TorsoBelowHead.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "HandAnalysis/FrameLookup.h"
#include "SensorUtilities/Geometry/Vector3.h"
#include "SensorUtilities/Reports/Log.h"

namespace {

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

}  // namespace

// The torso is what is nearest on the arc. Its direction is the middle of the continuous surface there.
std::optional<TorsoDirection> FindTorsoDirection(const ZoDepthMapContainer& frame, const XnPoint3D& head) {
  constexpr float MaxDepthFromHeadMm = 300.0f;
  constexpr float StraightDown = (ArcSteps - 1) / 2;
  constexpr float MaxTilt = 12;  // steps: 60 degrees
  const ImagePoint center = ToImage(frame, head);
  const float radius = frame.converter->LengthToPixels(head.Z, HeadDistanceMm);
  const auto pointAt = [&](int k) { return center + ArcDirections()[k] * radius; };

  int nearest = frame.MaxDepth();
  int nearestStep = 0;
  for (int k = 0; k < ArcSteps; ++k) {
    const int depth = DepthAt(frame, pointAt(k));
    if (depth == 0 || depth >= nearest || std::abs(static_cast<float>(depth) - head.Z) >= MaxDepthFromHeadMm) continue;
    nearest = depth;
    nearestStep = k;
  }
  if (nearestStep == 0) return std::nullopt;

  // Answers the last step on the continuous surface, and notes where it breaks off.
  const auto walk = [&](int direction, std::optional<ImagePoint>& edge) {
    int last = nearestStep;
    int previous = nearest;
    for (int k = nearestStep; k >= 0 && k < ArcSteps; k += direction) {
      const int depth = DepthAt(frame, pointAt(k));
      if (depth == 0) continue;
      if (IsDepthJump(depth, previous)) {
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

namespace {

struct TorsoPoint {
  int column;
  int row;
  int depth;  // mm
};

// What is seen on the line from a head to its torso.
struct DepthProfile {
  int count = 0;  // pixels on one continuous surface
  int depth = 0;  // mm, of the last of them
  int jumps = 0;  // pixels that are not on it
  TorsoPoint deepest = {0, 0, 0};

  void Add(int x, int y, int here) {
    if (here == 0) return;
    if (count > 0 && IsDepthJump(here, depth)) {
      ++jumps;
    } else {
      ++count;
      depth = here;
    }
    if (here > deepest.depth) deepest = {x, y, here};
  }
};

// Takes one pixel in each row between the ends or, when the line is flat, in each column, until it leaves the map.
DepthProfile TakeProfile(const ZoDepthMapContainer& frame, ImagePoint start, ImagePoint end, bool isFlat) {
  DepthProfile profile;
  const auto add = [&](int x, int y) {
    if (!frame.Bounds().Contains(x, y)) return false;
    profile.Add(x, y, frame.depth(x, y));
    return true;
  };
  const float slope = (end.y - start.y) / (end.x - start.x);
  const float offset = start.y - slope * start.x;
  if (isFlat) {
    const auto [from, to] = std::minmax(start.x, end.x);
    const int lastColumn = std::min(static_cast<int>(to), frame.Width() - 1);
    for (int x = std::max(static_cast<int>(from), 0); x <= lastColumn; ++x)
      if (!add(x, static_cast<int>(slope * static_cast<float>(x) + offset))) break;
  } else {
    const bool isVertical = std::abs(start.x - end.x) <= 0.01f;
    const auto [from, to] = std::minmax(start.y, end.y);
    const int lastRow = std::min(static_cast<int>(to), frame.Height() - 1);
    for (int y = std::max(static_cast<int>(from), 0); y <= lastRow; ++y)
      if (!add(static_cast<int>(isVertical ? start.x : (static_cast<float>(y) - offset) / slope), y)) break;
  }
  return profile;
}

// Whether the surface leans away from the head or back to it.
bool IsTooSteep(const XnPoint3D& head, const XnPoint3D& deepest, const XnPoint3D& torso) {
  constexpr float MinDistanceMm = 30.0f;  // between the torso and the deepest point, for a slope to be measured
  constexpr float MaxSlope = 0.7f;        // sine of the angle with the image
  const auto slope = [](float depthStep, float height) {
    const float length = std::sqrt(depthStep * depthStep + height * height);
    return length <= 1e-8f ? 0 : depthStep / length;
  };
  return Distance3(torso, deepest) > MinDistanceMm && (slope(deepest.Z - torso.Z, torso.Y - deepest.Y) >= MaxSlope ||
                                                       slope(deepest.Z - head.Z, deepest.Y - head.Y) >= MaxSlope);
}

// Looks for the torso at a distance below the head, to which a continuous surface has to lead.
std::optional<TorsoPoint> CheckTorsoPoint(const ZoDepthMapContainer& frame, const XnPoint3D& head, float angle,
                                          float distanceMm) {
  constexpr float MinLengthMm = 100.0f;
  const float pixelMm = frame.converter->PixelSizeFactor() * head.Z;
  const ImagePoint center = ToImage(frame, head);
  const ImagePoint end = center + ImagePoint{std::cos(angle), std::sin(angle)} * (distanceMm / pixelMm);
  const int column = static_cast<int>(end.x);
  const int row = static_cast<int>(end.y);
  if (!frame.Bounds().Contains(column, row)) return std::nullopt;

  const DepthProfile profile = TakeProfile(frame, center, end, std::abs(std::tan(angle)) < 1);
  const float length = static_cast<float>(profile.count) * frame.converter->PixelSize(profile.depth);
  if (profile.jumps > 0 || length <= MinLengthMm) return std::nullopt;
  const TorsoPoint& deepest = profile.deepest;
  if (IsTooSteep(head, ToWorld(frame, deepest.column, deepest.row, deepest.depth),
                 ToWorld(frame, column, row, profile.depth)))
    return std::nullopt;
  return TorsoPoint{column, row, profile.depth};
}

// The column at which the torso is wide enough on one side (-1 is the left one). Nothing when its surface ends before.
std::optional<int> FindRowEnd(const ZoDepthMapContainer& frame, const TorsoPoint& torso, int side) {
  constexpr float MinDistanceMm = 125.0f;
  constexpr float MinLengthMm = 100.0f;
  const XnPoint3D middle = ToWorld(frame, torso.column, torso.row, frame.DepthAt(torso.column, torso.row));
  const int maxCount = static_cast<int>(TorsoReachMm * frame.converter->PixelsPerMm(torso.depth));
  int previous = torso.depth;
  int count = 0;
  for (int x = torso.column; count < maxCount; x += side) {
    const int next = x + side;
    if (next < 0 || next >= frame.Width()) return std::nullopt;
    const int depth = frame.depth(x, torso.row);
    if (depth == 0) continue;
    if (IsDepthJump(depth, previous)) return std::nullopt;
    previous = depth;
    ++count;
    if (static_cast<float>(count) * frame.converter->PixelSize(torso.depth) > MinLengthMm &&
        Distance3(ToWorld(frame, x, torso.row, depth), middle) > MinDistanceMm)
      return x;
  }
  return std::nullopt;
}

// The torso has to be continuous and wide enough on both sides.
std::optional<TorsoRow> CheckTorsoWidth(const ZoDepthMapContainer& frame, const TorsoPoint& torso) {
  const std::optional<int> left = FindRowEnd(frame, torso, -1);
  const std::optional<int> right = FindRowEnd(frame, torso, 1);
  if (!left || !right) return std::nullopt;
  return TorsoRow{torso.row, torso.column, torso.depth, *left, *right};
}

}  // namespace

std::optional<TorsoRow> FindTorsoRow(const ZoDepthMapContainer& frame, const XnPoint3D& head, float angle) {
  for (const float distanceMm : {400.0f, 350.0f, 300.0f, 250.0f, 200.0f, 150.0f}) {
    const std::optional<TorsoPoint> point = CheckTorsoPoint(frame, head, angle, distanceMm);
    LogLine("HeadDetector", XN_LOG_VERBOSE) << "torso point, ";
    if (point)
      if (const std::optional<TorsoRow> row = CheckTorsoWidth(frame, *point)) return row;
    LogLine("HeadDetector", XN_LOG_VERBOSE) << "torso width, ";
  }
  return std::nullopt;
}
