#include "HandAnalysis/Tracking/HandBoundaryCheck.h"

#include <algorithm>
#include <array>

#include "HandAnalysis/HandRays.h"

namespace {

constexpr float RayLengthMm = 200.0f;
constexpr int DepthMarginMm = 100;  // what is farther behind the hand is no part of it
constexpr int DepthJumpMm = 50;     // nor is what lies behind such a step
constexpr int StepsToReachHand = 3;
constexpr int MinClosedRays = 27;  // side by side: more than 300 degrees

using Rays = std::array<bool, HandRayCount>;

// The ray leaves the hand at its outline, or at another hand, before it ends.
bool IsClosed(const ZoDepthMapContainer& frame, const ZorHandPartition& partition, const XnPoint3D& position,
              uint32_t handId, ImagePoint direction) {
  const XnPoint3D start = frame.converter->RealWorldToProjective(position);
  const int steps = static_cast<int>(frame.converter->LengthToPixels(position.Z, RayLengthMm));
  const int farthest = static_cast<int>(position.Z + DepthMarginMm);
  int previous = static_cast<int>(position.Z);
  bool onHand = false;
  for (int s = 0; s < steps; ++s) {
    const int x = static_cast<int>(start.X + direction.x * static_cast<float>(s));
    const int y = static_cast<int>(start.Y + direction.y * static_cast<float>(s));
    const int depth = frame.DepthAt(x, y);
    const bool isBackground = depth == 0 || depth > farthest;
    if (!onHand && isBackground) {
      if (s >= StepsToReachHand) return false;
      continue;
    }
    if (isBackground || partition.BelongsToOtherThan(handId, x, y) || depth - previous > DepthJumpMm) return true;
    onHand = true;
    previous = depth;
  }
  return false;
}

// A single open ray between closed ones is noise.
Rays Smoothed(const Rays& closed) {
  Rays smoothed;
  for (int i = 0; i < HandRayCount; ++i)
    smoothed[i] = closed[i] || (closed[(i + HandRayCount - 1) % HandRayCount] && closed[(i + 1) % HandRayCount]);
  return smoothed;
}

// The most rays side by side, all around.
int LongestRun(const Rays& closed) {
  int run = 0;
  int longest = 0;
  for (int i = 0; i < 2 * HandRayCount; ++i) {
    run = closed[i % HandRayCount] ? run + 1 : 0;
    longest = std::max(longest, run);
  }
  return std::min(longest, HandRayCount);
}

}  // namespace

bool IsHandEnclosed(const ZoDepthMapContainer& frame, const ZorHandPartition& partition, const XnPoint3D& position,
                    uint32_t handId) {
  if (!(position.Z > 0)) return false;
  Rays closed;
  for (int i = 0; i < HandRayCount; ++i)
    closed[i] = IsClosed(frame, partition, position, handId, HandRayDirections()[i]);
  return LongestRun(Smoothed(closed)) >= MinClosedRays;
}
