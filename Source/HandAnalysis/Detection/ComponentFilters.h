#pragma once

#include <cstdint>

#include "HandAnalysis/Detection/ZoPointBox.h"
#include "HandAnalysis/ZoDepthMapContainer.h"

// What the regions of a frame's label map are, and which of them cannot be a hand. Each filter tests a label, removes
// its component when it fails, says why in the log, and answers whether the component stays.

// Measures the components of all labels inside a region of the map. The components must be fresh.
void ComputeComponentProperties(const ZoDepthMapContainer& frame, const ConstMap& labels, const Rect2D& region,
                                ZoPointBox& components);

// Rejects what is too small for a hand.
bool FilterTooSmall(ZoPointBox& components, int label);

// Rejects what has too much matter above it.
bool FilterByImageBounds(const ZoDepthMapContainer& frame, ZoPointBox& components, int label);

// Rejects what is not isolated in depth. Where there is no depth, the background is this much farther (mm).
bool ConstJumpFilter(const ZoDepthMapContainer& frame, const ConstMap& labels, int stepWithoutDepth,
                     ZoPointBox& components, int label);

// Rejects what hardly moves: too few of its pixels have a motion value of at least the threshold.
bool HandsMovementFilter(const ZoDepthMapContainer& frame, const ConstMap& labels, const ConstMap& motion,
                         uint16_t threshold, ZoPointBox& components, int label);
