#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/LearnedSearch/LbsResult.h"
#include "Research/NewFeatureExtraction/Model/BodyParameters.h"

// Sets a body's lengths from the best that is known: the usual proportions of a measured height, or else what the
// distances between the joints suggest. The shoulders' width always comes from the joints.
void EstimateBodyParametersFromLbs(const LbsBodySizes& sizes, std::optional<float> measuredHeightMm,
                                   BodyParameters& body);
