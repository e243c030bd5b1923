#pragma once

#include <cstdlib>

#include "SensorUtilities/Geometry/Vector2.h"
#include "SensorUtilities/Maps/LabelLookup.h"

// A walk across a depth map that follows a surface to its edge, also behind something that covers it for a while.

// What ends the surface or covers it.
struct RayStepParams {
  int edgeThresholdMm = 0;   // a greater step away from the camera leaves the surface
  int frontThresholdMm = 0;  // a greater step towards it is something in front
};

// Where the walk is.
enum class RayPhase {
  OffSurface,  // has not reached it yet
  OnSurface,
  Covered,
  EndedAtEdge,
  LostWhileCovered,
};

// What the walk remembers from sample to sample.
struct RayStepState {
  RayPhase phase = RayPhase::OnSurface;
  int currentDepth = 0;       // of the last sample
  int referenceDepth = 0;     // of the last sample on the surface
  ImagePoint referencePoint;  // where that sample was

  bool HasEnded() const { return phase == RayPhase::EndedAtEdge || phase == RayPhase::LostWhileCovered; }
};

// Takes the next sample, whose depth is 0 when it has none. With a user given, only he may cover the surface.
inline void ClassifyRayStep(const RayStepParams& params, RayStepState& ray, int depth, ImagePoint point,
                            const UserPixelTest* user = nullptr) {
  const int step = depth - ray.referenceDepth;
  const bool fallsAway = depth == 0 || step > params.edgeThresholdMm;
  const bool isInFront = step < -params.frontThresholdMm;

  if (ray.phase == RayPhase::OffSurface) {
    if (depth != 0 && std::abs(step) < params.frontThresholdMm) ray.phase = RayPhase::OnSurface;
    if (depth != 0 && isInFront) ray.phase = RayPhase::Covered;
  } else if (ray.phase == RayPhase::OnSurface) {
    if (fallsAway) {
      ray.phase = RayPhase::EndedAtEdge;
    } else if (isInFront) {
      ray.phase = RayPhase::Covered;
    }
  } else if (fallsAway || (user && !user->Contains(Truncate(point)))) {
    ray.phase = RayPhase::LostWhileCovered;
  } else if (depth > ray.currentDepth + params.edgeThresholdMm && std::abs(step) < 2 * params.frontThresholdMm) {
    ray.phase = RayPhase::OnSurface;
  }

  ray.currentDepth = depth;
  if (ray.phase == RayPhase::OnSurface) {
    ray.referenceDepth = depth;
    ray.referencePoint = point;
  }
}
