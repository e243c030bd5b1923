#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "Research/NewFeatureExtraction/Model/CalibrationData.h"

// A calibration as the bytes in which applications store it: the body, the torso's slices and points, and its distance
// grid, in little-endian words of 32 bits.

// Returns none unless the calibration and its torso model are valid.
std::optional<std::string> WriteCalibrationBlob(const CalibrationData& calibration);

// A valid calibration, or none when the bytes are too few or hold something that no body has. What follows the blob is
// ignored. The default sizes of the torso, which are settings and not stored, are those of the given body.
std::optional<CalibrationData> ReadCalibrationBlob(std::string_view bytes, const BodyParameters& configured);
