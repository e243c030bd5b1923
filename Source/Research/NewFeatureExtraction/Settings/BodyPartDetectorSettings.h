#pragma once

#include <cstdint>

// Section "BodyPartDetector": the rays that tell heads, hands and feet. RW stands for millimetres in the world.
struct BodyPartDetectorSettings {
  int32_t depthEdgeThreshold = 80;                  // the step in depth (mm) that ends a ray
  float maxRayLengthRW = 200;                       // a longer ray has found no boundary
  float minValidBoundarySweepAngleDeg = 200;        // how far a boundary must reach round a point
  float minHandValidBoundarySweepAngleDeg = 200;    // how far it must reach round a hand
  float neckDirectionMaxAngleFromVerticalDeg = 75;  // a head whose neck leans further is none
  int32_t strongEdgeThreshold = 150;                // the step in depth (mm) of a strong edge
  bool headCheckMaskHeuristic = true;               // a head must have a round top

  // Without effect.
  float lowerLegMedialAxisSplitDistanceThresholdRW = 75;
  int32_t depthEdgeSlopeDeltaPix = 4;
  int32_t depthEdgeMinRelSlope = 10;
};
