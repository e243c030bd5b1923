#pragma once

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Users/SceneUsers.h"

// Gives a user the small components that his own pixels enclose at the same depth.
void FillHoles(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users);
