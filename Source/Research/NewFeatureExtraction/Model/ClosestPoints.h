#pragma once

#include "Research/NewFeatureExtraction/Model/TorsoModel.h"

// Gives each cell outside the torso the closest point of the model's slices, in place of the one that ComputeNormals
// estimated from the grid's distances.
//
// The cells are too coarse to stand for the shape here. They cut the rounded sides of a slim chest into flat walls, and
// shoulders and upper arms, which pull at those walls from far out, turn the model by 20 degrees to either side.
void RefineClosestPoints(TorsoModel& model);
