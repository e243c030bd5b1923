#pragma once

#include "Research/NewFeatureExtraction/Model/PoseWithOrientations.h"

// How a limb lies, from its three joints.
LimbOrientation ComputeJointOrientation(const Frame3D& torso, const LimbPose& limb);

// Computes this for every limb that the skeleton's pose has. The others keep the orientation they had.
void ComputeJointOrientations(PoseWithOrientations& skeleton);
