#pragma once

#include <span>

#include "Research/NewFeatureExtraction/Model/Contours.h"
#include "SensorUtilities/Frames/ShiftTables.h"
#include "SensorUtilities/Frames/WorldPointConverter.h"

// Gives the points of one contour their smoothed positions, normals and corner marks, from parabolas through the
// columns, rows and shifts of the 2 * halfWindow + 1 points around each (a Savitzky-Golay filter). False, and nothing
// is changed, when the contour has fewer points than that.
bool SmoothContour(std::span<ContourPoint> points, int halfWindow, const WorldPointConverter& converter,
                   const ShiftTables& tables);
