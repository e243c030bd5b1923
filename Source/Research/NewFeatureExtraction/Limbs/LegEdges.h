#pragma once

#include "Research/NewFeatureExtraction/Limbs/LegOutline.h"
#include "Research/NewFeatureExtraction/Model/EdgeDistances.h"
#include "Research/NewFeatureExtraction/Model/Joint.h"

// Scans the rows and columns around the legs' pixels for steps in depth, and gives each leg points on its middle line:
// half way between two of its edges, or one radius inside an edge that has no partner. A lost leg has no outline.
void CollectEdgeSamples(const LegInput& input, const EdgeDistances& distances, const Rect2D& legPixelBox,
                        const PerSide<const LegOutline*>& outlines, PerSide<LegEvidence>& legs);
