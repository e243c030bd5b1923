#pragma once

#include <ostream>

#include "Farfield.h"
#include "Floor/FloorDetector.h"
#include "Maps/MapView.h"
#include "Motion/MotionDetector.h"
#include "Users/UserSegmentation.h"

// Everything that the stages found out about a frame, as text: two runs over a recording can be compared line by line.
// The labels are user ids.
void DumpFrameText(std::ostream& out, int frameNumber, ConstMap labels, const Farfield& background,
                   const FloorDetector& floor, const MotionDetector& motion, const UserSegmentation& segmentation);
