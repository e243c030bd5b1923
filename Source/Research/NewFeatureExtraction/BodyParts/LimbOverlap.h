#pragma once

#include "Research/NewFeatureExtraction/Model/SkeletonPose.h"
#include "SensorUtilities/Frames/WorldPointConverter.h"

// How the two arms or the two legs of a pose lie to each other. All of it goes by the pose's whole millimetres.

// Seen from the torso's front the thighs intersect, and the feet have changed sides.
bool DoThighsCross(const SkeletonPose& pose);

// The knees have changed sides by three tenths of the hips' width, and the thighs come as close as that.
bool AreKneesExchanged(const SkeletonPose& pose, float hipWidth);

// Whether two forearms or shins could be one and the same: somewhere they come nearer than the threshold, and in the
// picture one of them stays that near to the other from end to end.
bool DoLowerLimbsOverlap(const WorldPointConverter& converter, const LimbPose& a, const LimbPose& b, int thresholdMm);
