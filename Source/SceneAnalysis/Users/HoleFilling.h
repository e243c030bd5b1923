#pragma once

#include "Users/ComponentTable.h"
#include "Users/SceneUsers.h"
#include "Users/SegmentationFrame.h"

// Gives a user the small components that his own pixels enclose at the same depth.
void FillHoles(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users);
