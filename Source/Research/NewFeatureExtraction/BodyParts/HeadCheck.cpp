#include "Research/NewFeatureExtraction/BodyParts/HeadCheck.h"

#include <algorithm>
#include <cmath>

#include "SensorUtilities/Frames/Projection.h"
#include "SensorUtilities/Geometry/Angles.h"
#include "SensorUtilities/Maps/RayStep.h"

namespace {

constexpr int SurfaceStepMm = 80;      // a greater step in depth leaves the neck or the chest
constexpr int ChestToleranceMm = 200;  // from the head's depth
constexpr float ChestWidthAllowanceMm = 50;
constexpr int MinNeckSteps = 2;

// Shares of the torso's height.
constexpr float ChestBelowNeck = 0.2f;
constexpr float ChestProbeSpacing = 0.1f;

// A head is round when a fifth of a fan's rays have more than four tenths of the longest one's squared length.
constexpr int MinLongRays = RayCount / 5;
constexpr int LongRayTenths = 4;

// The direction to the blob's center from where the open rays of the tip end, on the mean.
std::optional<XnVector3D> FindNeckDirection(const DetectorView& view, const ExtremePointInfo& blob) {
  XnVector3D sum{0, 0, 0};
  int count = 0;
  for (const RayResult& ray : blob.tipFan)
    if (!ray.IsStopped()) {
      sum += view.WorldAt(ray.lastPixel);
      ++count;
    }
  if (count == 0) return {};
  return Normalize3(blob.ellipseCenter - sum / static_cast<float>(count));
}

// The last pixel before the surface falls away. What is nearer does not end the walk.
Pixel WalkDepthContinuity(const DetectorView& view, Pixel start, ImagePoint direction, int steps) {
  Pixel last = start;
  for (int i = 1; i < steps; ++i) {
    const Pixel next = Truncate(ToImagePoint(start) + direction * static_cast<float>(i));
    const int depth = view.DepthAt(next);
    if (depth == 0 || depth - view.DepthAt(last) > SurfaceStepMm) break;
    last = next;
  }
  return last;
}

// The first pixel that is not the user's, unless the picture or the steps end before.
std::optional<Pixel> WalkToLabelBoundary(const DetectorView& view, Pixel startQ12, Pixel directionQ12, int steps) {
  for (int i = 0; i < steps; ++i) {
    const Pixel pixel = PixelOnRay(startQ12, directionQ12, i);
    if (!view.depth.Contains(pixel.x, pixel.y)) break;
    if (!view.user.Contains(pixel)) return pixel;
  }
  return {};
}

// What has to be below a head that stands on this neck.
class BodyBelowHead {
public:
  BodyBelowHead(const DetectorView& view, const BodyParameters& body, const XnPoint3D& head, const XnVector3D& up)
      : m_view(view),
        m_body(body),
        m_head(head),
        m_up(up),
        m_fHeadToChest(0.5f * body.headHeight + body.neckHeight + ChestBelowNeck * body.torsoHeight),
        m_fMinChestWidth(body.shoulderWidth - ChestWidthAllowanceMm) {}

  bool IsThere() const {
    const XnPoint3D expected = m_head - m_up * m_fHeadToChest;
    Pixel chest = m_view.converter.ProjectTruncated(expected);
    if (!CheckChestDepth(chest, expected)) return false;

    const ChestSpan row = SpanThrough(chest, {1, 0});
    chest.x = row.start.x + (row.end.x - row.start.x) / 2;
    const XnPoint3D centered = m_view.WorldAt(chest);
    if (!IsWide(row) || !CheckChestDepth(chest, centered)) return false;

    const ImagePoint up = ProjectSegmentToImage(m_view.converter, {centered, m_head}).GetDirection();
    return IsNeckUnbroken(-up, m_view.DepthAt(chest)) && IsWide(SpanThrough(chest, {-up.y, up.x}));
  }

private:
  struct ChestSpan {
    Pixel start, end;
  };

  ChestSpan SpanThrough(Pixel chest, ImagePoint direction) const {
    const int steps = Truncate(m_view.ToPixels(m_fMinChestWidth, m_head.Z));
    return {WalkDepthContinuity(m_view, chest, -direction, steps),
            WalkDepthContinuity(m_view, chest, direction, steps)};
  }

  bool IsWide(const ChestSpan& span) const {
    return SquaredDistance3(m_view.WorldAt(span.start), m_view.WorldAt(span.end)) > m_fMinChestWidth * m_fMinChestWidth;
  }

  // Where something of the user covers the chest, it may be seen a little higher or lower.
  bool CheckChestDepth(Pixel pixel, const XnPoint3D& point) const {
    const float spacing = ChestProbeSpacing * m_body.torsoHeight;
    for (const float below : {0.0f, -spacing, spacing, 2 * spacing, 3 * spacing}) {
      const Pixel probe = below == 0 ? pixel : m_view.converter.ProjectTruncated(point - m_up * below);
      const int depth = m_view.DepthAt(probe);
      const int behindHead = depth - Truncate(m_head.Z);
      if (depth == 0 || behindHead > ChestToleranceMm || !m_view.user.Contains(probe)) return false;
      if (behindHead >= -ChestToleranceMm) return true;
    }
    return false;
  }

  // A walk that ends at once, or at the picture's border, has seen no break.
  bool IsNeckUnbroken(ImagePoint down, int chestDepth) const {
    const ImagePoint start = m_view.converter.Project(m_head);
    const int depth = m_view.DepthAt(Truncate(start));
    if (depth == 0) return false;

    const RayPhase phase = m_view.user.Contains(Truncate(start)) ? RayPhase::OnSurface : RayPhase::OffSurface;
    RayStepState ray{phase, depth, depth, start};
    const int steps = Truncate(m_view.ToPixels(m_fHeadToChest, static_cast<float>(chestDepth)));
    bool leftTheStart = false;
    for (int i = 0; i < steps && !ray.HasEnded(); ++i) {
      const ImagePoint point = start + down * static_cast<float>(i);
      if (IsAtBorder(point)) break;
      ClassifyRayStep({SurfaceStepMm, SurfaceStepMm}, ray, m_view.DepthAt(Truncate(point)), point, &m_view.user);
      leftTheStart |= ray.phase == RayPhase::OnSurface && i >= MinNeckSteps;
    }
    return !(ray.HasEnded() && leftTheStart);
  }

  bool IsAtBorder(ImagePoint point) const {
    const ImagePoint first = ToImagePoint({1, m_view.topRow});
    const ImagePoint last = ToImagePoint({m_view.depth.Width() - 1, m_view.depth.Height() - 1});
    return point.x < first.x || point.x > last.x || point.y < first.y || point.y > last.y;
  }

  const DetectorView& m_view;
  const BodyParameters& m_body;
  XnPoint3D m_head;
  XnVector3D m_up;
  float m_fHeadToChest;    // mm
  float m_fMinChestWidth;  // mm
};

// In the upper half of a fan the user ends within a head's radius everywhere, and not much later in one direction than
// in all others.
bool IsRoundOnTop(const DetectorView& view, const XnPoint3D& head, float maxRadiusMm) {
  const ImagePoint center = view.converter.Project(head);
  const Pixel centerQ12 = ToFixedPoint(center, RayFractionBits);
  const int steps = Truncate(view.ToPixels(maxRadiusMm, head.Z));

  std::array<int, RayCount / 2> squaredLengths;
  for (int i = 0; i < RayCount / 2; ++i) {
    const std::optional<Pixel> edge = WalkToLabelBoundary(view, centerQ12, RayDirectionQ12(RayCount / 2 + i), steps);
    if (!edge) return false;
    const Pixel ray = *edge - Truncate(center);
    squaredLengths[i] = ray.x * ray.x + ray.y * ray.y;
  }
  const int limit = LongRayTenths * std::ranges::max(squaredLengths) / 10;
  return std::ranges::count_if(squaredLengths, [&](int squared) { return squared > limit; }) >= MinLongRays;
}

}  // namespace

std::optional<HeadCandidate> DetectHead(const BodyPartDetectorSettings& settings, const DetectorView& view,
                                        const BodyParameters& body, const ExtremePointInfo& blob) {
  const std::optional<XnVector3D> up = FindNeckDirection(view, blob);
  if (!up || up->Y < std::cos(ToRadians(settings.neckDirectionMaxAngleFromVerticalDeg))) return {};
  if (!BodyBelowHead(view, body, blob.ellipseCenter, *up).IsThere()) return {};
  if (settings.headCheckMaskHeuristic && !IsRoundOnTop(view, blob.ellipseCenter, body.maxHeadRadius)) return {};

  HeadCandidate head;
  head.m_nSource = CandidateSource::ExtremePoint;
  head.m_fConfidence = 1;
  head.m_position = blob.ellipseCenter;
  head.m_ellipse = blob.ellipse;
  head.m_fRadius = blob.ellipse.majorRadius;
  return head;
}
