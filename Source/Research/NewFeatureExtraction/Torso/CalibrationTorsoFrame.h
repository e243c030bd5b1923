#pragma once

#include "Research/NewFeatureExtraction/Model/BodyParameters.h"
#include "SensorUtilities/Geometry/Frame3D.h"
#include "SensorUtilities/Geometry/LineFit.h"

// The frame in which a torso is measured. It faces as the plane through the user's outline does once that is tilted to
// hold the head, stands upright in this plane and hangs below the head's center. "shiftMm" moves it backwards.
Frame3D ComputeCalibrationTorsoFrame(const LineFitAccumulator& outline, const XnPoint3D& headCenter,
                                     const BodyParameters& body, float shiftMm);
