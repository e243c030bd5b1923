#pragma once

#include <XnCppWrapper.h>

#include <cstdint>

#include "HandAnalysis/SearchRegion.h"
#include "HandAnalysis/ZoDepthMapContainer.h"
#include "SensorUtilities/Geometry/Box3D.h"
#include "SensorUtilities/Maps/Array2D.h"
#include "SensorUtilities/Maps/Rect2D.h"

// How a mean shift searches. A hand tracker makes them from its own settings.
struct MeanShiftSettings {
  int maxIterations = 5;              // it stops after so many, wherever it is
  float convergenceDistance = 10.0f;  // mm; a step of this length or less is the last one
  SearchSize search;                  // what counts for the center, around each position
  bool adjustDepths = false;          // cut off what is behind the hand by the histogram of its depths

  // These settings with a search that is so many times larger.
  MeanShiftSettings Scaled(float scale) const;
};

// Where a hand is and where it is looked for, as the mean shift moves it.
struct HandSearch {
  XnPoint3D position = {0, 0, 0};  // mm
  SearchRegion region;             // its pixels are those at the start of the frame
  Rect2D mapBox;                   // where the probability map is valid
  Box3D<float> handBounds;         // mm
};

// The mean shift: moves the position to the weighted center of the probable pixels around it, until it rests. The
// center is drawn to the tip of the hand: the end in its pointing direction. Answers the number of iterations, or -1
// when the hand is lost meanwhile.
int Converge(const ZoDepthMapContainer& frame, const Array2D<int32_t>& probability, const MeanShiftSettings& settings,
             float uncertainty, const XnPoint3D& lastSeen, const XnVector3D& direction, HandSearch& hand);
