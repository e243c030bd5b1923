#pragma once

#include <cstdint>

// Section "MedialAxis": the middle lines of the silhouette and their ends. RW stands for millimetres in the world.
struct MedialAxisSettings {
  float lineGrowingMaxXYJumpRW = 100;       // the largest step sideways between two points of a line
  float lineGrowingMaxDepthJump = 100;      // a larger step in depth splits a line; 0: none does
  int32_t extremesDepthJumpThreshold = 80;  // the step in depth (mm) behind an extreme point
  int32_t extremesDepthJumpPixelSkip = 2;   // how far beyond the line's end that depth is probed
  float extremesMaxWidthRW = 200;           // a wider end is no extreme point
  int32_t extremesMinPixelCount = 4;        // shorter lines are not examined; always above the next one
  int32_t extremesPixelsFromEdge = 2;       // how far inside the line's end its width is measured
  float extremesMinSeparationRW = 100;      // nearer extreme points are merged
  bool runFootDetection = true;             // look for feet too

  // Without effect.
  float maxWidthRW = 0;
  float lineGrowingMaxWidthRW = 0;
  int32_t lineGrowingMaxGap = 2;
  float segmentSplitDistanceThresholdRW = 50;
  float segmentSplitMaxAngleDeg = 180;
  float segmentMinLengthRW = 100;
  float segmentMaxAvgWidthRW = 300;
  float segmentMaxWidthSlope = 1.5f;

  float ExtremesMinSeparationSquared() const { return extremesMinSeparationRW * extremesMinSeparationRW; }
};
