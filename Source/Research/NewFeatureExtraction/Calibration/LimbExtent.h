#pragma once

#include "Research/NewFeatureExtraction/Calibration/LimbPair.h"
#include "Research/NewFeatureExtraction/Calibration/MeasurementInput.h"

// Follows the contour from both edges of a limb in both directions. Where it crosses the axis the limb ends: this sets
// the pair's extent and, if there is one, its tip.
void FindLimbExtent(const MeasurementInput& input, LimbPair& pair);
