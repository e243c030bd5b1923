/*
 * Follows one object from frame to frame: rays go out from its last position, an outline is fitted
 * to their ends, and the position moves to the outline's middle until a move is short enough.
 * Start sets the position and the search distance; each Update then repeats Step and hands the
 * result to the motion predictor. A fitted outline replaces the search distance, so it decides how
 * far the next rays go, also in the next frame. After a failed step Update does nothing until the
 * next Start.
 */
#include "HandAnalysis/Detection/ExtremePointTracker.h"

#include <algorithm>
#include <array>

#include "HandAnalysis/Detection/RayMarching.h"
#include "HandAnalysis/FrameLookup.h"
#include "HandAnalysis/HandRays.h"
#include "SensorUtilities/Geometry/Vector3.h"
#include "SensorUtilities/Settings/SettingsTable.h"

namespace {

constexpr const char* LogMask = "ExtremePointTracker";

constexpr Setting<ExtremePointSettings> HeadTrackerSettings[] = {
    {"M_nMaxIterations", &ExtremePointSettings::maxIterations, 0, 100},
    {"M_fDistanceThresholdRW", &ExtremePointSettings::convergenceDistance},
};

// How much farther than the object reaches the rays go: small pictures are coarse.
float RayLengthFactor(const ZoDepthMapContainer& frame) {
  return frame.Resolution() == QQVGA ? 1.8f : 1.3f;
}

// The box (mm) around an object with this outline, the middle of which lies at this depth.
Box3D<float> BoundsOf(const ZoDepthMapContainer& frame, const RayMarching::Outline& outline, float depth) {
  constexpr float HalfDepthMm = 75.0f;
  const WorldPointConverter& converter = *frame.converter;
  const float halfWidth = outline.radius / RayMarching::Outline::Height;
  const float halfHeight = outline.radius;
  const int left = static_cast<int>(outline.center.x - halfWidth);
  const int right = std::min(static_cast<int>(outline.center.x + halfWidth + 1), frame.Width() - 1);
  const int top = static_cast<int>(outline.center.y - halfHeight);
  const int bottom = std::min(static_cast<int>(outline.center.y + halfHeight + 1), frame.Height() - 1);
  // World Y points up while rows count down, so the bottom row gives the lowest Y.
  const XnPoint3D min = converter.PixelToWorld(left, bottom, static_cast<int>(depth - HalfDepthMm));
  const XnPoint3D max = converter.PixelToWorld(right, top, static_cast<int>(depth + HalfDepthMm));
  return {min.X, min.Y, min.Z, max.X, max.Y, max.Z};
}

}  // namespace

void ExtremePointTracker::ReadConfig(const std::string& configPath) {
  m_settings = {};
  ReadSettings(configPath, "HeadTracker", HeadTrackerSettings, m_settings);
}

void ExtremePointTracker::Start(const ZoDepthMapContainer& frame, const XnPoint3D& position, float searchDistance) {
  // A depth below 1 mm is no position: the tracker is then inactive and Update returns at once.
  m_bActive = position.Z >= 1;
  m_nStartFrame = frame.frameId;
  m_position = position;
  m_fSearchDistance = searchDistance;
  m_fExtraRayLength = 0;
  m_bounds = {};
  m_motion = {};
}

void ExtremePointTracker::Reset() {
  m_bActive = false;
  m_motion = {};
}

void ExtremePointTracker::Update(const ZoDepthMapContainer& frame) {
  if (!m_bActive) return;
  // Stays empty when maxIterations is 0: then the bounds stay as they are, while the motion still
  // gets the unchanged position.
  std::optional<RayMarching::Outline> outline;
  for (int step = 0; step < m_settings.maxIterations; ++step) {
    const XnPoint3D previous = m_position;
    outline = Step(frame, step == 0);
    if (!outline) {
      // Position, bounds and motion keep their last values; only this flag says that they no
      // longer hold.
      m_bActive = false;
      LogLine(LogMask, XN_LOG_VERBOSE) << "Head no longer found";
      return;
    }
    // With a limit of 10 mm, moves of 40, 12 and 6 mm end the loop after the third. A negative
    // limit is never met, so only the iteration count ends it then.
    if (Distance3(previous, m_position) <= m_settings.convergenceDistance) break;
  }
  m_motion.Update(m_position, frame.timestamp);
  if (outline) m_bounds = BoundsOf(frame, *outline, m_position.Z);
}

std::optional<RayMarching::Outline> ExtremePointTracker::Step(const ZoDepthMapContainer& frame, bool isFirst) {
  constexpr float MinRayLengthMm = 25.0f;
  constexpr float MinRadiusMm = 35.0f;  // objects of another size are let go of
  constexpr float MaxRadiusMm = 200.0f;
  const WorldPointConverter& converter = *frame.converter;
  const int depth = converter.ClampDepth(static_cast<int>(m_position.Z));
  const float pixelsPerMm = converter.PixelsPerMm(depth);
  const ImagePoint center = {m_position.X * pixelsPerMm + converter.CenterX(),
                             converter.CenterY() - m_position.Y * pixelsPerMm};
  const float pixelsPerDistance = pixelsPerMm * RayLengthFactor(frame);
  const int minLength = static_cast<int>(converter.LengthToPixels(m_position.Z, MinRayLengthMm));
  // At 0.25 pixels per mm and a factor of 1.3, a search distance of 100 mm gives rays of up to 32
  // pixels.
  int maxLength = static_cast<int>(m_fSearchDistance * pixelsPerDistance);

  LogLine log(LogMask, XN_LOG_VERBOSE);
  if (isFirst) {
    maxLength += static_cast<int>(m_fExtraRayLength);
    log << "First iter maxSearch added " << m_fExtraRayLength << ' ';
  }
  LogLine rayLog("RayMarching", XN_LOG_VERBOSE);
  std::array<std::optional<ImagePoint>, HandRayCount> ends;
  for (int i = 0; i < HandRayCount; ++i) {
    log << "Bdy " << i << ' ';
    ends[i] = RayMarching::MarchRay(frame, {center, depth, HandRayDirections()[i]}, minLength, maxLength, rayLog);
  }
  const std::optional<RayMarching::Outline> outline = RayMarching::CalcCenter(ends);
  // From pixels back to mm. The depth search below already uses the new value.
  if (outline) m_fSearchDistance = converter.PixelSize(depth) * outline->radius;
  // The radius is in pixels, so the limits must be too: where a pixel is 4 mm wide, 8.75 to 50
  // pixels pass.
  const float minRadius = converter.LengthToPixels(m_position.Z, MinRadiusMm);
  const float maxRadius = converter.LengthToPixels(m_position.Z, MaxRadiusMm);
  const bool hasRightSize = outline && minRadius <= outline->radius && outline->radius <= maxRadius;
  if (!hasRightSize) {
    log << "Calc center failed";
    return std::nullopt;
  }
  const std::optional<int> newDepth = RayMarching::CalcCenterDepth(
      frame, center, depth, outline->center, static_cast<int>(m_fSearchDistance * pixelsPerDistance), rayLog);
  if (!newDepth) {
    log << "Calc center depth failed";
    return std::nullopt;
  }
  // Nothing before this changes the position, so a failed step leaves it where it was.
  m_position =
      converter.PixelToWorld(static_cast<int>(outline->center.x), static_cast<int>(outline->center.y), *newDepth);
  return outline;
}
