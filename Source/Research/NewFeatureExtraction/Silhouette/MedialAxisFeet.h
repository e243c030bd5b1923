#pragma once

#include <optional>

#include "Research/NewFeatureExtraction/Model/BodyParameters.h"
#include "Research/NewFeatureExtraction/Model/MedialAxisResult.h"
#include "Research/NewFeatureExtraction/Silhouette/AxisLine.h"
#include "SensorUtilities/Frames/WorldPointConverter.h"

// The foot at this end of a line of the medial axis, if the end is not above the user's center of mass and the line
// leads to it like a lower leg.
std::optional<MedialAxisFootCandidate> DetectFoot(const AxisEnd& end, const WorldPointConverter& converter,
                                                  const BodyParameters& body, float centerOfMassY);
