/*
 * Follows rays over a depth map until the surface they started on ends, and measures how far that
 * edge reaches around a point. Both ways of walking a ray share one loop and differ in how a step
 * becomes a pixel. CastRays sends one ray in each table direction, and FanBoundary::Of reduces
 * their ends to a count of closed rays and their longest run.
 */
#include "Research/NewFeatureExtraction/BodyParts/RayWalks.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Where a ray comes out from behind something, its surface may have come this much nearer.
constexpr int MaxRiseWhileCoveredMm = 80;
// Counted from the last sample on the surface: if that is sample 1, sample 3 is probed.
constexpr int StrongEdgeProbeSteps = 2;

std::array<Pixel, RayCount> BuildDirectionTable() {
  std::array<Pixel, RayCount> table;
  for (int i = 0; i < RayCount; ++i) {
    const float angle = static_cast<float>(i) / RayCount * 2 * std::numbers::pi_v<float>;
    table[i] = ToFixedPoint(ImagePoint{std::cos(angle), std::sin(angle)}, RayFractionBits);
  }
  return table;
}

template <class PixelAtStep>
RayResult Walk(const RayWalker& walker, PixelAtStep pixelAt) {
  const auto depthAt = [&](int step) -> int {
    const Pixel pixel = pixelAt(step);
    return walker.depth.ValueOrZero(pixel.x, pixel.y);
  };
  const int edgeStep = walker.settings.depthEdgeThreshold;

  RayResult ray;
  ray.lastDepth = walker.startDepth;
  int previous = walker.startDepth;
  for (int i = 0; i < walker.steps && !ray.IsStopped(); ++i) {
    const int depth = depthAt(i);
    const int step = depth - ray.lastDepth;
    // A covered ray returns to the surface on a jump away from the sample before, if it lands at
    // most 80 nearer than the last surface depth. After 2000, 1700 a sample of 1920 comes out, but
    // 1919 stays covered.
    const bool comesOut = depth - previous > edgeStep && step >= -MaxRiseWhileCoveredMm;
    const bool staysCovered = ray.end == RayEnd::Covered && !comesOut;
    // Depth 0 stops a covered ray too. While it stays covered, the last values are kept, so later
    // samples are still compared with the surface.
    if (depth == 0 || depth > walker.depthLimit || (!staysCovered && step > edgeStep)) {
      ray.end = RayEnd::Stopped;
    } else if (staysCovered || -step > edgeStep) {
      ray.end = RayEnd::Covered;
    } else {
      ray.end = RayEnd::FullLength;
      ray.lastIndex = i;
      ray.lastDepth = depth;
    }
    previous = depth;
  }

  ray.lastPixel = pixelAt(ray.lastIndex);
  if (ray.IsStopped()) {
    const int beyond = depthAt(ray.lastIndex + StrongEdgeProbeSteps);
    ray.strongEdge = beyond == 0 || beyond - ray.lastDepth > walker.settings.strongEdgeThreshold;
  }
  return ray;
}

}  // namespace

Pixel RayDirectionQ12(int direction) {
  static const std::array<Pixel, RayCount> table = BuildDirectionTable();
  // The second modulo brings negative directions into range: -1 becomes 15.
  return table[(direction % RayCount + RayCount) % RayCount];
}

RayResult RayWalker::WalkRay(ImagePoint start, ImagePoint direction) const {
  return Walk(*this, [=](int step) { return Truncate(start + direction * static_cast<float>(step)); });
}

RayResult RayWalker::WalkRayFixedPoint(Pixel startQ12, Pixel directionQ12) const {
  return Walk(*this, [=](int step) { return PixelOnRay(startQ12, directionQ12, step); });
}

RayFan CastRays(const RayWalker& walker, ImagePoint center) {
  const Pixel centerQ12 = ToFixedPoint(center, RayFractionBits);
  RayFan fan;
  for (int i = 0; i < RayCount; ++i)
    fan[i] = walker.WalkRayFixedPoint(centerQ12, RayDirectionQ12(i));
  return fan;
}

FanBoundary FanBoundary::Of(const RayFan& fan, Gaps gaps) {
  FanBoundary boundary;
  std::array<bool, RayCount> closed;
  for (int i = 0; i < RayCount; ++i) {
    const RayResult &before = fan[(i + RayCount - 1) % RayCount], &after = fan[(i + 1) % RayCount];
    const bool isLimb = gaps == Gaps::OpenBetweenStrongEdges && before.strongEdge && after.strongEdge;
    // Looks at the neighbours' own ends, not at filled gaps, so two open rays side by side stay
    // open.
    closed[i] = fan[i].IsStopped() || (before.IsStopped() && after.IsStopped() && !isLimb);
    boundary.closedCount += closed[i];
  }

  // Twice round, for the run across the first ray.
  int run = 0;
  // The cap keeps a full circle at 16 instead of 32. With rays 0 to 3 and 11 to 15 closed, the run
  // is 9.
  for (int i = 0; i < 2 * RayCount; ++i) {
    run = closed[i % RayCount] ? std::min(run + 1, RayCount) : 0;
    boundary.longestRun = std::max(boundary.longestRun, run);
  }
  return boundary;
}
