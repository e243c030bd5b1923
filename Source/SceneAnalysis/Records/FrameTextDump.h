#pragma once

#include <ostream>

#include "SceneAnalysis/Farfield.h"
#include "SceneAnalysis/Floor/FloorDetector.h"
#include "SceneAnalysis/Motion/MotionDetector.h"
#include "SceneAnalysis/Segmentation/UserSegmentation.h"
#include "SensorUtilities/Maps/MapView.h"

// Everything that the stages found out about a frame, as text: two runs over a recording can be compared line by line.
// The labels are user ids.
void DumpFrameText(std::ostream& out, int frameNumber, ConstMap labels, const Farfield& background,
                   const FloorDetector& floor, const MotionDetector& motion, const UserSegmentation& segmentation);
