#pragma once

#include <cstdint>

// Section "BodyPartDetector": the rays that tell heads, hands and feet. RW stands for millimetres in the world.
struct BodyPartDetectorSettings {
  int32_t depthEdgeThreshold = 80;                        // the step in depth (mm) that ends a ray
  float maxRayLengthRW = 200;                             // a longer ray has found no boundary
  float minValidBoundarySweepAngleDeg = 200;              // how far a boundary must reach round a point
  float minHandValidBoundarySweepAngleDeg = 200;          // the same for a hand
  float lowerLegMedialAxisSplitDistanceThresholdRW = 75;  // a lower leg's axis ends where it strays so far
  float neckDirectionMaxAngleFromVerticalDeg = 75;        // a head whose neck leans further is none
  int32_t depthEdgeSlopeDeltaPix = 4;                     // pixels over which the slope at an edge is measured
  int32_t depthEdgeMinRelSlope = 10;                      // the least relative slope of an edge
  int32_t strongEdgeThreshold = 150;                      // the step in depth (mm) of a strong edge
  bool headCheckMaskHeuristic = true;                     // check a head against the user's mask too
};
