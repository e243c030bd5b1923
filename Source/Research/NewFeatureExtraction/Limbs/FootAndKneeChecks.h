#pragma once

#include "Research/NewFeatureExtraction/Limbs/LegInput.h"
#include "Research/NewFeatureExtraction/Model/SkeletonPose.h"
#include "Research/NewFeatureExtraction/Model/TorsoModel.h"
#include "Research/NewFeatureExtraction/Model/TrackedLeg.h"

// Whether the place where a leg's pixels end is its foot, and not where something hides it or the picture ends.
bool ValidateTrackedFoot(const LegInput& input, const TrackedLeg& leg, const LegEvidence& evidence,
                         const XnPoint3D& foot);

// Whether a knee, given with the direction in which it points, is in plain view and stands out from all around it.
bool ValidateTrackedKnee(const LegInput& input, const TrackedLeg& leg, int side, const Line3D<float>& knee,
                         const SkeletonPose& previous, const TorsoModel& torsoModel);
