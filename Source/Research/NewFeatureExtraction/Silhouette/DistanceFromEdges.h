#pragma once

#include "Research/NewFeatureExtraction/Model/EdgeDistances.h"
#include "Research/NewFeatureExtraction/Settings/DistanceFromEdgesSettings.h"
#include "SensorUtilities/Frames/MultiResContainer.h"

// The distances of all tracked users' pixels at one resolution, once for a frame. The box lies around them all.
void ComputeDistanceFromEdges(const MultiResContainer& levels, int resolution, const Rect2D& trackedBox,
                              const DistanceFromEdgesSettings& settings, EdgeDistances& distances);
