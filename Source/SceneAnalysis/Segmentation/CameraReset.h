#pragma once

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Users/SceneUsers.h"

// After the camera moved or the view was blocked: keeps only the users who are seen where they were.
void HandleReset(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users);
