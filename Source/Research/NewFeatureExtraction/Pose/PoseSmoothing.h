#pragma once

#include "Research/NewFeatureExtraction/Model/PoseWithOrientations.h"

// Moves the smoothed skeleton towards a frame's output. The weight is that of the past: 0 follows at once, 1 never.
// A part that appears is taken as it is; a limb that the output has lost goes along with the torso. Confidences are
// not smoothed, and the twins in whole millimetres are not kept up.
void SmoothOutputPose(PoseWithOrientations& smoothed, const SkeletonPose& output, float weight);
