#pragma once

#include <span>
#include <vector>

#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"
#include "Research/NewFeatureExtraction/Settings/PoseChoiceSettings.h"
#include "SensorUtilities/Geometry/FixedPoint.h"

// The points of a user that a pose has to explain, in whole millimetres: the hand filter's tips and his pixels on a
// grid of 40x30, as far as the settings ask for them. They replace what "samples" held.
void BuildDepthMapPointSamples(const TrackerFrame& frame, std::span<const XnPoint3D> tips,
                               const PoseChoiceSettings& settings, std::vector<Vector3DFP>& samples);
