#pragma once

#include <span>

#include "Research/NewFeatureExtraction/Torso/DepthSample.h"
#include "SensorUtilities/Frames/MultiResContainer.h"

// Gives each sample the normal of the surface within two pixels of it. There is none beside the user, at the
// picture's border and at an edge in depth.
void ComputeDepthMapNormals(const MultiResLevel& level, int userId, std::span<DepthSample> samples);
