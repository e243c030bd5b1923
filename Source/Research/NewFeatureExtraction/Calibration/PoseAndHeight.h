#pragma once

#include "Research/NewFeatureExtraction/Calibration/BodyEstimate.h"
#include "Research/NewFeatureExtraction/Calibration/ShoulderWidth.h"
#include "Research/NewFeatureExtraction/Model/CalibrationState.h"
#include "Research/NewFeatureExtraction/Model/TrackerFrame.h"

// Whether the upper body is in the calibration pose. One that was found by its arms alone gets its head's top here.
CalibrationPose JudgePose(const MeasurementInput& input, uint32_t frameId, UpperBody& body);

// The height is that of the head's top or, when that is above the picture, comes from that of the shoulders.
CalibrationFrameRecord MeasureBody(const UpperBody& body, const CalibrationPose& pose, const Contours& contours,
                                   const TrackerFloor& floor);
