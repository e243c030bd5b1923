#pragma once

#include "Research/NewFeatureExtraction/LearnedSearch/LbsResult.h"
#include "Research/NewFeatureExtraction/Model/PoseWithOrientations.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"

// The search's joints as a pose with all its parts. A limb's joint is confident when the one above it is too.
SkeletonPose BuildLbsSkeleton(const PerJoint<LbsJoint>& joints);

// Whether the torso faces the camera, lies in the picture, and has no elbow or hand before it.
bool CanMeasureTorso(const TrackerFrame& frame, const PoseWithOrientations& skeleton);
