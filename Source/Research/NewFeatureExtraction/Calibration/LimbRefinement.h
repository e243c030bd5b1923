#pragma once

#include "Research/NewFeatureExtraction/Calibration/LimbPair.h"
#include "Research/NewFeatureExtraction/Calibration/MeasurementInput.h"

// A forearm's edge may have been cut into several segments, of which only one was paired. This lengthens both edges of
// a limb that has a tip by the segments that go on in about their direction, and fits the pair to all their points.
void RefineLimbFromContour(const MeasurementInput& input, LimbPair& pair);
