#pragma once

#include <cstdint>

// Section "MedialAxis": the middle lines of the silhouette and their ends. RW stands for millimetres in the world.
struct MedialAxisSettings {
  float maxWidthRW = 0;                        // of a run whose middle lies on the axis
  float lineGrowingMaxWidthRW = 0;             // of a run that continues a line
  float lineGrowingMaxXYJumpRW = 100;          // between two points of a line, across the picture
  float lineGrowingMaxDepthJump = 100;         // and in depth
  int32_t lineGrowingMaxGap = 2;               // pixels that a line may bridge
  float segmentSplitDistanceThresholdRW = 50;  // a line is split where it strays so far from straight
  float segmentSplitMaxAngleDeg = 180;         // the largest angle at a split
  float segmentMinLengthRW = 100;              // shorter segments are dropped
  float segmentMaxAvgWidthRW = 300;            // wider ones too
  float segmentMaxWidthSlope = 1.5f;           // and those whose width changes faster
  int32_t extremesDepthJumpThreshold = 80;     // the step in depth (mm) behind an extreme point
  int32_t extremesDepthJumpPixelSkip = 2;      // pixels skipped in that test
  float extremesMaxWidthRW = 200;              // of a limb at its extreme point
  int32_t extremesMinPixelCount = 4;           // of a line with an extreme point; always above the next one
  int32_t extremesPixelsFromEdge = 2;          // how far inside the line's end the extreme point lies
  float extremesMinSeparationRW = 100;         // between two extreme points
  bool runFootDetection = true;                // look for feet too

  float ExtremesMinSeparationSquared() const { return extremesMinSeparationRW * extremesMinSeparationRW; }
};
