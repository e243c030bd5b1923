#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/BodyParts/ExtremePoints.h"
#include "Research/NewFeatureExtraction/Model/BodyPartCandidates.h"

// A blob is a head when it is round on top and an unbroken neck leads down from it to a chest of the shoulders' width.
std::optional<HeadCandidate> DetectHead(const BodyPartDetectorSettings& settings, const DetectorView& view,
                                        const BodyParameters& body, const ExtremePointInfo& blob);
