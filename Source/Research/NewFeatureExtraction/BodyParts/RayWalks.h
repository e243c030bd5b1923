#pragma once

#include <array>

#include "Research/NewFeatureExtraction/Settings/BodyPartDetectorSettings.h"
#include "SensorUtilities/Geometry/Vector2.h"
#include "SensorUtilities/Maps/MapView.h"

// Rays that walk over a depth map from a point on a surface to where that surface ends.

inline constexpr int RayCount = 16;
inline constexpr int RayFractionBits = 12;

// Unit steps in Q12, clockwise in the picture: direction 0 is to the right, direction 4 down. Counts go round.
Pixel RayDirectionQ12(int direction);

constexpr Pixel PixelOnRay(Pixel startQ12, Pixel directionQ12, int step) {
  return {RoundShift(startQ12.x + int64_t{step} * directionQ12.x, RayFractionBits),
          RoundShift(startQ12.y + int64_t{step} * directionQ12.y, RayFractionBits)};
}

// How a ray ends.
enum class RayEnd {
  Stopped,     // at an edge
  FullLength,  // still on the surface
  Covered,     // still behind something nearer
};

// What a ray has met. The "last" values are those of its last sample on the surface.
struct RayResult {
  RayEnd end = RayEnd::FullLength;
  int lastIndex = 0;  // 0 is the start
  Pixel lastPixel;
  int lastDepth = 0;
  bool strongEdge = false;  // stopped with nothing close behind

  bool IsStopped() const { return end == RayEnd::Stopped; }
};

// Rays of one length from one depth, which need not be that of the map at their start.
struct RayWalker {
  const BodyPartDetectorSettings& settings;
  ConstMap depth;
  int steps;
  int startDepth;
  int depthLimit = UINT16_MAX;  // what is farther stops a ray

  // Samples the pixels that the steps fall into.
  RayResult WalkRay(ImagePoint start, ImagePoint direction) const;
  // Samples the pixels nearest to the steps.
  RayResult WalkRayFixedPoint(Pixel startQ12, Pixel directionQ12) const;
};

// A ray in every direction from one point.
using RayFan = std::array<RayResult, RayCount>;

RayFan CastRays(const RayWalker& walker, ImagePoint center);

// How far the edge of a surface goes round the center of a fan.
struct FanBoundary {
  // A single ray that runs on between two stopped ones is taken for a flaw in the edge. Between two strong edges it may
  // also be a thin limb.
  enum class Gaps { AllClosed, OpenBetweenStrongEdges };

  static FanBoundary Of(const RayFan& fan, Gaps gaps);

  float SweepDeg() const { return static_cast<float>(longestRun) * (360.0f / RayCount); }
  bool IsOnePiece() const { return closedCount == longestRun; }

  int closedCount = 0;
  int longestRun = 0;  // of closed rays next to each other
};
