#pragma once

#include "Research/NewFeatureExtraction/Model/BodyLabels.h"
#include "Research/NewFeatureExtraction/Model/FittedTorso.h"
#include "Research/NewFeatureExtraction/Model/TrackedArm.h"
#include "Research/NewFeatureExtraction/Model/TrackedLeg.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "Research/NewFeatureExtraction/Settings/LegTrackerSettings.h"

// Lets the picture vote on whether each tracked leg belongs to its own hip or to the other one, and moves the leg's
// "sideConfidence" a step that way. Both fall to 0 when the legs are crossed or one is not tracked. Without a torso
// they stay.
void UpdateLegSideConfidence(const LegTrackerSettings& settings, const TrackerFrame& frame, const FittedTorso& torso,
                             const BodyLabels& labels, const TrackedArms& arms, TrackedLegs& legs);
