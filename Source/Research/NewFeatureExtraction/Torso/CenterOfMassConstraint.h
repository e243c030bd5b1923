#pragma once

#include "Research/NewFeatureExtraction/Model/BodyParameters.h"
#include "Research/NewFeatureExtraction/Model/TorsoModel.h"
#include "SensorUtilities/Geometry/Frame3D.h"

// The torso of this orientation below a head's center.
Frame3D HangBelowHead(const XnMatrix3X3& orientation, const XnPoint3D& head, const BodyParameters& body);

// Swings the torso about the head until its model contains the point, or gives up where that cannot be done.
[[nodiscard]] Frame3D ConstrainToContainCenterOfMass(const TorsoModel& model, const BodyParameters& body, Frame3D torso,
                                                     const XnPoint3D& head, const XnPoint3D& centerOfMass);
