#pragma once

#include "SceneAnalysis/ScenePoint.h"
#include "SensorUtilities/Maps/MapView.h"

// One point on each of the users 1 to 9 of a label map, in order of their ids: the middle of his pixels, or near it
// when that is somebody else's. A user none of whose pixels lies straight beside, above or below his middle has no
// point.
ScenePoints FindUserPoints(ConstMap labels);
