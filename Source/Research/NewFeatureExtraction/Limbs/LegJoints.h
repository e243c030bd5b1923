#pragma once

#include "Research/NewFeatureExtraction/Limbs/LegInput.h"
#include "Research/NewFeatureExtraction/Model/TrackedLeg.h"
#include "SensorUtilities/Geometry/Segment3D.h"

// Sets a leg's hip, knee and foot from what was found of it: a joint that was followed goes before one that the fitted
// lines suggest. The knee's path leads from where it was last seen to where it is expected now.
void DecideJoints(const BodyParameters& body, const LegEvidence& evidence, const Segment3D& kneePath, TrackedLeg& leg);
