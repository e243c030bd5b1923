#pragma once

#include "Users/ComponentTable.h"
#include "Users/SceneUsers.h"
#include "Users/SegmentationFrame.h"

// Arms, a head or a bag often are components of their own. Gives such loose foreground to the user it belongs to.
void LabelGluing(const SegmentationFrame& frame, ComponentTable& components, SceneUsers& users);
