#pragma once

#include "Research/NewFeatureExtraction/Model/BodyParameters.h"
#include "Research/NewFeatureExtraction/Model/TorsoModel.h"

struct FeatureExtractorSettings;

// A complete and valid model from the body's proportions alone: the same slice from the hips to the top of the neck.
// Its surface has cells of 10 mm, which takes some milliseconds.
void BuildDefaultTorsoModel(const BodyParameters& body, const FeatureExtractorSettings& settings, TorsoModel& model);
