#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/BodyParts/ExtremePoints.h"
#include "Research/NewFeatureExtraction/Model/BodyPartCandidates.h"

// A blob is a hand when it stands free, with strong edges ahead and beside it, and opens only into a thin forearm. Many
// a head passes too.
std::optional<HandCandidate> DetectHand(const BodyPartDetectorSettings& settings, const DetectorView& view,
                                        const BodyParameters& body, const ExtremePointInfo& blob);
