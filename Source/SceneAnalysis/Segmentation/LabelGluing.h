#pragma once

#include "SceneAnalysis/Components/ComponentTable.h"
#include "SceneAnalysis/Components/SegmentationFrame.h"
#include "SceneAnalysis/Users/SceneUsers.h"

// Arms, a head or a bag often are components of their own. Gives such loose foreground to the user it belongs to.
void LabelGluing(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users);
